/*
 * Answers the calendar's channels: it lists events for a range, moves an item to another place and
 * takes an item off the schedule. Both changes read the row before they write through `changeOne`,
 * so what they decide or hand back rests on the state before the change.
 */
import type { calendarChannels } from '../../shared/channels/calendar'
import { scheduleAtNewPlace } from '../../shared/schedule/calendar-slots'
import { buildClearSchedulePatch, hasSchedule } from '../../shared/schedule/schedule'
import type { HandlersOf } from '../basis'
import { beginAnew } from '../items/begin-anew'
import { changeOne } from '../items/changes'
import { requireItem } from '../items/rows'
import { calendarEvents } from './events'

export const calendarHandlers: HandlersOf<typeof calendarChannels> = {
  'calendar:events': (range, context) => calendarEvents(context, range),

  'calendar:reschedule': (payload, context) => {
    const item = requireItem(context.store, payload.id)
    // The row holds `all_day` as a number, the schedule functions get a boolean.
    const schedule = { ...item, all_day: item.all_day === 1 }
    // The later spread wins where both name a field. A false condition spreads to nothing, so an
    // item on the board keeps its progress.
    return changeOne(context, payload.id, {
      ...scheduleAtNewPlace(schedule, payload),
      // It has come back from the board to the tree, where nobody can say that it isn't done.
      ...(!item.on_board && !hasSchedule(schedule) && beginAnew(context, item)),
    })
  },

  // A whole series goes.
  'calendar:unschedule': ({ id }, context) => {
    const { due_date, due_end_date, scheduled_at, scheduled_end_at, all_day, recurrence } =
      requireItem(context.store, id)
    const item = changeOne(context, id, { ...buildClearSchedulePatch(), recurrence: null })
    const prior = {
      due_date: due_date ?? null,
      due_end_date: due_end_date ?? null,
      scheduled_at: scheduled_at ?? null,
      scheduled_end_at: scheduled_end_at ?? null,
      all_day: all_day === 1,
      recurrence: recurrence ?? null,
    }
    return { item, prior }
  },
}
