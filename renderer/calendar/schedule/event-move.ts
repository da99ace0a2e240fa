import {
  addDays,
  addMilliseconds,
  addWeeks,
  differenceInCalendarDays,
  differenceInCalendarMonths,
  differenceInCalendarWeeks,
  differenceInCalendarYears,
  isSameDay,
  min,
  set,
  startOfDay,
  subMonths,
  subYears,
} from 'date-fns'
import type { Item } from '../../../shared/records'
import {
  buildReschedulePayload,
  type CalendarReschedulePayload,
} from '../../../shared/schedule/calendar-slots'
import { localDateString, parseDay } from '../../../shared/schedule/days'
import {
  isRuleFromElsewhere,
  recurrenceOf,
  recurrenceText,
} from '../../../shared/schedule/occurrence-schedule'
import {
  getRecurrenceAnchor,
  type RecurrenceRule,
  weekdayLater,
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
  // A rule that names its weekdays or its last day: they move along. Absent: the rule stays.
  recurrence?: string | null
}

type MovedItem = Pick<Item, 'id' | 'recurrence' | 'due_date' | 'scheduled_at'> &
  Partial<Pick<Item, 'all_day'>>

export function scheduleAfterMove(
  item: MovedItem,
  { from, to, allDay, durationMs }: EventMove,
): ScheduleChange {
  const rule = recurrenceOf(item)
  const anchor = rule && getRecurrenceAnchor(item.due_date, item.scheduled_at)
  if (!from || !anchor) {
    return { payload: buildReschedulePayload(item.id, to, allDay, durationMs) }
  }
  const days = differenceInCalendarDays(to, from)
  // Not by adding the hours between: a clock change may lie between the series' start and here.
  const start = set(firstDayAfterMove(rule, anchor, from, to), {
    hours: to.getHours(),
    minutes: to.getMinutes(),
  })
  const payload = buildReschedulePayload(item.id, start, allDay, durationMs)
  const moved = ruleAfterMove(rule, days)
  return moved === rule && !isRuleFromElsewhere(item)
    ? { payload }
    : { payload, recurrence: recurrenceText(moved) }
}

// Months differ in length: so many days from the first one may lead elsewhere than from this one.
// And of every other week it has to be the one with this day in it.
function firstDayAfterMove(rule: RecurrenceRule, anchor: Date, from: Date, to: Date): Date {
  const { freq, interval } = rule
  const day = startOfDay(to)
  // The 31st is another day in a short month.
  if (isSameDay(from, to)) return startOfDay(anchor)
  if (freq === 'monthly') return subMonths(day, differenceInCalendarMonths(from, anchor))
  if (freq === 'yearly') return subYears(day, differenceInCalendarYears(from, anchor))
  const first = addDays(startOfDay(anchor), differenceInCalendarDays(to, from))
  if (freq === 'daily') return first
  const weeks = differenceInCalendarWeeks(day, first, { weekStartsOn: 1 }) % interval
  return min([addWeeks(first, weeks), day])
}

// The last day moves too: else what is moved behind it would be gone.
function ruleAfterMove(rule: RecurrenceRule, days: number): RecurrenceRule {
  const { end, byWeekday } = rule
  const last = end.type === 'until' && days !== 0 ? parseDay(end.date) : null
  const hasOtherWeekdays = byWeekday && byWeekday.length > 0 && days % 7 !== 0
  if (!last && !hasOtherWeekdays) return rule
  return {
    ...rule,
    ...(last && { end: { type: 'until', date: localDateString(addDays(last, days)) } }),
    ...(hasOtherWeekdays && { byWeekday: byWeekday.map(day => weekdayLater(day, days)) }),
  }
}

// An event that was pulled is never shorter than a slot of the grid.
export function pulledDurationMs(start: Date, end: Date, slotMinutes: number): number {
  const shortest = addMilliseconds(start, slotMinutes * 60_000)
  return Math.max(end.getTime(), shortest.getTime()) - start.getTime()
}
