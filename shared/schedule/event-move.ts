import {
  addDays,
  addMilliseconds,
  type Day,
  differenceInCalendarDays,
  differenceInCalendarMonths,
  differenceInCalendarYears,
  isSameDay,
  max,
  set,
  startOfDay,
  subMonths,
  subYears,
} from 'date-fns'
import type { Item, ItemChange } from '../records'
import {
  buildReschedulePayload,
  type CalendarReschedulePayload,
  getScheduleDurationMs,
  scheduleAtNewPlace,
} from './calendar-slots'
import { clockMsBetween } from './days'
import {
  applyOccurrenceToSchedule,
  isRuleFromElsewhere,
  recurrenceOf,
  recurrenceText,
  resolveOccurrenceSchedule,
  scheduleWithoutSeries,
  scheduleWithSeries,
  withOwnDays,
} from './occurrence-schedule'
import {
  endAfterMove,
  getRecurrenceAnchor,
  occurrencesBetween,
  type RecurrenceRule,
  weekdayLater,
} from './recurrence'
import { getTimedSlot, type ScheduleFields, type SchedulePatch } from './schedule'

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

export type MovedItem = Pick<Item, 'id' | 'recurrence' | 'due_date' | 'scheduled_at'> &
  Partial<Pick<Item, 'all_day'>>

// What an item becomes by another schedule in place of the one that it shows. Of a series that is its
// current event: all others move as far. It begins anew only where the chosen day would not be shown,
// or not be what is left once it repeats no more, or is one of its weekdays already.
export function scheduleAfterChange(
  item: MovedItem & ScheduleFields,
  chosen: SchedulePatch,
  now = new Date(),
): ItemChange {
  const { anchor, live, rule, schedule: shown } = resolveOccurrenceSchedule(item, now)
  const [from, to] = [startOf(shown), startOf(chosen)]
  if (!live || !anchor || !from || !to) return scheduleWithSeries(item, chosen)
  const schedule = withOwnDays(item, chosen)
  const { all_day: allDay, scheduled_end_at } = schedule
  const durationMs = getScheduleDurationMs(schedule)
  const { payload, recurrence } = scheduleAfterMove(item, { from, to, allDay, durationMs })
  const change = {
    ...scheduleAtNewPlace(item, payload),
    ...(scheduled_end_at === null && { scheduled_end_at }),
    ...(recurrence !== undefined && { recurrence }),
  }
  if (isSameDay(from, to)) return change
  const past =
    rule?.end.type === 'count' ? occurrencesBetween(rule, anchor, anchor, from).length : 0
  if (rule?.byWeekday?.includes(to.getDay())) return begunAnew(item, schedule, past)
  const moved = { ...item, ...change }
  const kept = { ...change, ...withoutEventsBefore(startOfDay(anchor), moved, to) }
  const next = startOf(scheduleWithoutSeries({ ...item, ...kept }, now))
  return next && isSameDay(next, to) ? kept : { ...change, ...begunAnew(moved, schedule, past) }
}

// Of ten lessons those that have been don't come again.
function begunAnew(
  item: MovedItem & ScheduleFields,
  schedule: SchedulePatch,
  past: number,
): ItemChange {
  const rule = recurrenceOf(item)
  if (rule?.end.type !== 'count' || past === 0) return scheduleWithSeries(item, schedule)
  const end = { ...rule.end, count: rule.end.count - past }
  const recurrence = recurrenceText({ ...rule, end })
  return { recurrence, ...scheduleWithSeries({ ...item, recurrence }, schedule) }
}

// What moves to earlier days would show events from before its first one, which never took place.
function withoutEventsBefore(day: Date, item: MovedItem & ScheduleFields, last: Date): ItemChange {
  const { allDay, anchor, rule } = resolveOccurrenceSchedule(item)
  if (!rule || !anchor) return {}
  const events = occurrencesBetween(rule, anchor, anchor, addDays(last, 1))
  const left = events.findIndex(event => event >= day)
  const first = events[left]
  if (!first || left === 0) return {}
  const { end } = rule
  const begun: RecurrenceRule = {
    ...rule,
    ...(end.type === 'count' && { end: { ...end, count: end.count - left } }),
    // The 30th is another day in February.
    ...(first.getDate() < anchor.getDate() && { monthDay: anchor.getDate() }),
  }
  return {
    ...withOwnDays(item, applyOccurrenceToSchedule(anchor, first, allDay, getTimedSlot(item))),
    recurrence: recurrenceText(begun),
  }
}

function startOf({ due_date, scheduled_at }: ScheduleFields): Date | null {
  return getRecurrenceAnchor(due_date, scheduled_at)
}

export function scheduleAfterMove(
  item: MovedItem,
  { from, to, allDay, durationMs }: EventMove,
): ScheduleChange {
  const rule = recurrenceOf(item)
  const anchor = rule && getRecurrenceAnchor(item.due_date, item.scheduled_at)
  if (!from || !anchor) {
    return { payload: buildReschedulePayload(item.id, to, allDay, durationMs) }
  }
  // Not by adding the hours between: a clock change may lie between the series' start and here.
  const start = set(firstDayAfterMove(rule, anchor, from, to), {
    hours: to.getHours(),
    minutes: to.getMinutes(),
  })
  const payload = buildReschedulePayload(item.id, start, allDay, durationMs)
  const moved = ruleAfterMove(rule, { anchor, from, to, start })
  return moved === rule && !isRuleFromElsewhere(item)
    ? { payload }
    : { payload, recurrence: recurrenceText(moved) }
}

// Months differ in length: so many days from the first one may lead elsewhere than from this one.
function firstDayAfterMove({ freq }: RecurrenceRule, anchor: Date, from: Date, to: Date): Date {
  const day = startOfDay(to)
  // The 31st is another day in a short month.
  if (isSameDay(from, to)) return startOfDay(anchor)
  if (freq === 'monthly') return subMonths(day, differenceInCalendarMonths(from, anchor))
  if (freq === 'yearly') return subYears(day, differenceInCalendarYears(from, anchor))
  return addDays(startOfDay(anchor), differenceInCalendarDays(to, from))
}

function ruleAfterMove(
  rule: RecurrenceRule,
  { anchor, from, to, start }: Record<'anchor' | 'from' | 'to' | 'start', Date>,
): RecurrenceRule {
  const days = differenceInCalendarDays(to, from)
  if (days === 0) return rule
  const { byWeekday = [], freq, interval, monthDay, weekStartsOn = 1 } = rule
  const moved = { ...rule }
  if (byWeekday.length > 0 && days % 7 !== 0) {
    moved.byWeekday = byWeekday.map(day => weekdayLater(day, days))
    if (interval > 1) {
      const weekdays = [...moved.byWeekday, weekdayLater(anchor.getDay(), days)]
      moved.weekStartsOn = weekStartAfterMove(weekdays, weekdayLater(weekStartsOn, days))
    }
  }
  if (freq === 'monthly' || freq === 'yearly') {
    const isCut = start.getDate() !== to.getDate()
    if (isCut) moved.monthDay = to.getDate()
    else if (monthDay) delete moved.monthDay
  }
  // Else what is moved behind the last day would be gone.
  moved.end = endAfterMove(rule, anchor, moved, start)
  return recurrenceText(moved) === recurrenceText(rule) ? rule : moved
}

// Of every other week all its days stay together, also over the end of one. Where they don't reach
// over it the week begins on Monday again: days that are added later are those of the same week.
function weekStartAfterMove(weekdays: readonly number[], moved: Day): Day {
  const monday = weekdayLater(1, -moved)
  const isInFirstPart = weekdays.map(day => weekdayLater(day, -moved) < monday)
  return new Set(isInFirstPart).size > 1 ? moved : 1
}

// An event that was pulled is never shorter than a slot of the grid.
export function pulledDurationMs(start: Date, end: Date, slotMinutes: number): number {
  const shortest = addMilliseconds(start, slotMinutes * 60_000)
  return clockMsBetween(start, max([end, shortest]))
}
