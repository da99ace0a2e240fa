import type { calendarChannels } from '../../shared/channels/calendar'
import type { ParsedPayloadOf } from '../../shared/channels/channel'
import {
  buildClearSchedulePatch,
  type SchedulePatch,
  timedSlot,
  wholeDays,
} from '../../shared/schedule/schedule'
import { shiftDayByDelta } from '../../shared/schedule/schedule-range'
import type { HandlersOf } from '../context'
import { changeOne } from '../items/changes'
import { type ItemRow, requireItem } from '../items/rows'
import { calendarEvents } from './events'

export const calendarHandlers: HandlersOf<typeof calendarChannels> = {
  'calendar:events': (range, context) => calendarEvents(context, range),

  'calendar:reschedule': (payload, context) => {
    const item = requireItem(context.store, payload.id)
    return changeOne(context, payload.id, newPlace(item, payload))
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

type Target = ParsedPayloadOf<(typeof calendarChannels)['calendar:reschedule']>

// What lasts several days keeps them.
function newPlace(item: ItemRow, target: Target): SchedulePatch {
  if (!('due' in target)) return timedSlot(target.scheduled_at, target.scheduled_end_at)
  const { due_date, due_end_date } = item
  const isSpan = item.all_day === 1 && due_date && due_end_date && due_end_date > due_date
  return wholeDays(target.due, isSpan ? shiftDayByDelta(due_end_date, due_date, target.due) : null)
}
