import { addDays, addMilliseconds, differenceInCalendarDays, set, startOfDay } from 'date-fns'
import type { Item } from '../../../shared/records'
import {
  buildReschedulePayload,
  type CalendarReschedulePayload,
} from '../../../shared/schedule/calendar-slots'
import {
  getRecurrenceAnchor,
  parseRecurrence,
  serializeRecurrence,
} from '../../../shared/schedule/recurrence'

// What it means for an item when one of its events is moved or pulled longer. A series has one
// schedule for all its days: it moves as far as the event did.

export interface EventMove {
  // Where the event began. Null: the item wasn't in the calendar.
  from: Date | null
  to: Date
  allDay: boolean
  durationMs: number
}

export interface ScheduleChange {
  payload: CalendarReschedulePayload
  // A weekly rule that names its days: they move along. Absent: the rule stays.
  recurrence?: string | null
}

type MovedItem = Pick<Item, 'id' | 'recurrence' | 'due_date' | 'scheduled_at'>

export function scheduleAfterMove(
  item: MovedItem,
  { from, to, allDay, durationMs }: EventMove,
): ScheduleChange {
  const rule = parseRecurrence(item.recurrence)
  const anchor = rule && getRecurrenceAnchor(item.due_date, item.scheduled_at)
  if (!from || !anchor) {
    return { payload: buildReschedulePayload(item.id, to, allDay, durationMs) }
  }
  const days = differenceInCalendarDays(to, from)
  // Not by adding the hours between: a clock change may lie between the series' start and here.
  const start = set(addDays(startOfDay(anchor), days), {
    hours: to.getHours(),
    minutes: to.getMinutes(),
  })
  const payload = buildReschedulePayload(item.id, start, allDay, durationMs)
  if (!rule.byWeekday?.length || days % 7 === 0) return { payload }
  const byWeekday = rule.byWeekday.map(day => (((day + days) % 7) + 7) % 7)
  return { payload, recurrence: serializeRecurrence({ ...rule, byWeekday }) }
}

// An event that was pulled is never shorter than a slot of the grid.
export function pulledDurationMs(start: Date, end: Date, slotMinutes: number): number {
  const shortest = addMilliseconds(start, slotMinutes * 60_000)
  return Math.max(end.getTime(), shortest.getTime()) - start.getTime()
}
