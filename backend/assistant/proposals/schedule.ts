import type { UpdateItemFields } from '../../../shared/assistant/schemas'
import type { ItemChange } from '../../../shared/records'
import {
  addClockMs,
  clockMsBetween,
  localDateString,
  parseDay,
  safeParseISO,
} from '../../../shared/schedule/days'
import { type MovedItem, scheduleAfterChange } from '../../../shared/schedule/event-move'
import { resolveOccurrenceSchedule } from '../../../shared/schedule/occurrence-schedule'
import {
  getTimedSlot,
  hasSchedule,
  isAllDay,
  type ScheduleFields,
  scheduleSnapshotOf,
  timedSlot,
  wholeDays,
} from '../../../shared/schedule/schedule'
import { noSchedule } from '../../items/moves'

type ProposedDates = Pick<
  UpdateItemFields,
  'due_date' | 'due_end_date' | 'scheduled_at' | 'scheduled_end_at' | 'all_day'
>

// What an item becomes by a proposal. Undefined: its schedule stays. Null: the dates make no sense.
// Of a series the model was told its current event: that one moves, and all others with it.
export function scheduleByProposal(
  dates: ProposedDates,
  item: MovedItem,
  now: Date,
): ItemChange | null | undefined {
  const { schedule: shown } = resolveOccurrenceSchedule(item, now)
  const wanted = proposedSchedule(dates, shown)
  if (!wanted || !hasSchedule(wanted)) return wanted
  return scheduleAfterChange(item, scheduleSnapshotOf(wanted), now)
}

// Models write dates as they like. Undefined: there are none. Null: they make no sense.
export function proposedSchedule(
  dates: ProposedDates,
  item: ScheduleFields = {},
): ItemChange | null | undefined {
  const { all_day, due_date, due_end_date, scheduled_at, scheduled_end_at } = dates
  if (scheduled_at && !parseDay(scheduled_at) && !all_day) {
    const start = safeParseISO(scheduled_at)
    const end = scheduled_end_at ? safeParseISO(scheduled_end_at) : endAfter(start, item)
    if (!start || (scheduled_end_at && !end) || (end && end <= start)) return null
    return timedSlot(start.toISOString(), end?.toISOString() ?? null)
  }
  const firstDay = due_date || scheduled_at
  if (firstDay) {
    const first = due_date ? dayOf(due_date) : localDay(safeParseISO(scheduled_at))
    const last = due_end_date ? dayOf(due_end_date) : null
    if (!first || (due_end_date && !last) || (last && last < first)) return null
    return wholeDays(first, last === first ? null : last)
  }
  const isWhole = isAllDay(item)
  if (isWhole ? due_date === null : scheduled_at === null) return noSchedule
  if (isWhole && due_end_date !== undefined && item.due_date) {
    return proposedSchedule({ due_date: item.due_date, due_end_date })
  }
  if (!isWhole && item.scheduled_at && (scheduled_end_at !== undefined || all_day)) {
    return proposedSchedule({ scheduled_at: item.scheduled_at, scheduled_end_at, all_day })
  }
  return undefined
}

// What is moved lasts as long as before.
function endAfter(start: Date | null, item: ScheduleFields): Date | null {
  const slot = getTimedSlot(item)
  return start && slot && addClockMs(start, clockMsBetween(slot.start, slot.end))
}

// The day as it is written: with a midnight in UTC behind it, it would be another one here.
export function dayOf(text: string): string | null {
  const moment = safeParseISO(text)
  const written = text.slice(0, 10)
  return moment && parseDay(written) ? written : localDay(moment)
}

function localDay(moment: Date | null): string | null {
  return moment && localDateString(moment)
}
