import { ARCHIVED_STATUS } from '../../shared/board/columns'
import type { calendarChannels } from '../../shared/channels/calendar'
import type { ItemChange } from '../../shared/records'
import { scheduleAtNewPlace } from '../../shared/schedule/calendar-slots'
import { buildClearSchedulePatch, hasSchedule } from '../../shared/schedule/schedule'
import type { Basis, HandlersOf } from '../basis'
import { changeOne } from '../items/changes'
import { type ItemRow, requireItem } from '../items/rows'
import { boardsOf } from '../kanban/boards'
import { calendarEvents } from './events'

export const calendarHandlers: HandlersOf<typeof calendarChannels> = {
  'calendar:events': (range, context) => calendarEvents(context, range),

  'calendar:reschedule': (payload, context) => {
    const item = requireItem(context.store, payload.id)
    const schedule = { ...item, all_day: item.all_day === 1 }
    return changeOne(context, payload.id, {
      ...scheduleAtNewPlace(schedule, payload),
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

// A page that has come back from the board to the tree is still done there, or archived, and nobody
// can change it. What is planned after that is to be done: it looks so, and is reminded of.
function beginAnew(context: Basis, { project_id, status }: ItemRow): ItemChange {
  const boards = boardsOf(context)
  const isOver = status === ARCHIVED_STATUS || status === boards.doneColumn(project_id)
  return isOver ? { status: boards.firstColumn(project_id) } : {}
}
