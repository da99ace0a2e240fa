import { addDays, addHours } from 'date-fns'
import { buildMoment, compareDays, localDateString } from '../../../shared/schedule/days'
import {
  allDayToTimed,
  createDefaultRange,
  isEndDerived,
  isSingleDayAllDay,
  normalizeRange,
  type ScheduleRange,
  shiftDayByDelta,
  timedToAllDay,
} from '../../../shared/schedule/schedule-range'

// What one entered value does to a schedule that is being edited.

export interface ScheduleEditResult {
  // Null: no schedule any more.
  range: ScheduleRange | null
  // The end that was entered didn't lie after the start.
  endClamped: boolean
}

type Draft = ScheduleRange | null

const LONGEST_NIGHT_HOURS = 18

export function setStartDate(draft: Draft, value: string): ScheduleEditResult {
  if (!value) return { range: null, endClamped: false }
  const base = dated(draft) ?? oneDay(value)
  return applyEdit({ ...base, startDate: value, endDate: nextEndDate(base, value) })
}

export function setStartTime(draft: Draft, value: string, now: Date): ScheduleEditResult {
  return applyEdit({ ...(draft ?? createDefaultRange(now)), startTime: value, allDay: false })
}

export function setEndDate(draft: Draft, value: string): ScheduleEditResult {
  const base = withEnteredEnd(dated(draft) ?? oneDay(value), value)
  const order = compareDays(value, base.startDate)
  const isTooEarly = order !== null && order < 0
  return applyEdit({ ...base, endDate: isTooEarly ? base.startDate : value })
}

export function setEndTime(draft: Draft, value: string, now: Date): ScheduleEditResult {
  const base = withEnteredEnd(draft ?? createDefaultRange(now), value)
  return applyEdit({ ...base, endDate: endDayAt(base, value), endTime: value, allDay: false })
}

export function setAllDay(draft: Draft, allDay: boolean, now: Date): ScheduleEditResult {
  const base = dated(draft)
  if (!base) return { range: draft, endClamped: false }
  return applyEdit(allDay ? timedToAllDay(base) : allDayToTimed(base, now))
}

// A slot moves whole. Days grow or shrink, unless it is only one.
function nextEndDate(base: ScheduleRange, startDate: string): string {
  if (!base.allDay) return shiftDayByDelta(base.endDate, base.startDate, startDate) ?? base.endDate
  const order = compareDays(base.endDate, startDate)
  const isPassed = order !== null && order < 0
  return isSingleDayAllDay(base) || isPassed ? startDate : base.endDate
}

// What lasts less than a day ends at the first such hour after its start: of a night that is the next
// morning. An hour just before the start is a slip.
function endDayAt(base: ScheduleRange, time: string): string {
  const { startDate, endDate } = base
  const start = buildMoment(startDate, base.startTime)
  const end = buildMoment(endDate, base.endTime)
  const sameDay = buildMoment(startDate, time)
  if (!start || !sameDay || (end && end >= addDays(start, 1))) return endDate
  if (sameDay > start) return startDate
  const nextDay = addDays(sameDay, 1)
  const isNight = nextDay <= addHours(start, LONGEST_NIGHT_HOURS)
  return isNight ? localDateString(nextDay) : endDate
}

function applyEdit(range: ScheduleRange): ScheduleEditResult {
  return { range: normalizeRange(range), endClamped: endIsBeforeStart(range) }
}

function endIsBeforeStart(range: ScheduleRange): boolean {
  if (range.allDay || isEndDerived(range)) return false
  const start = buildMoment(range.startDate, range.startTime)
  const end = buildMoment(range.endDate, range.endTime)
  return start !== null && end !== null && end <= start
}

function withEnteredEnd(base: ScheduleRange, value: string): ScheduleRange {
  if (!value) return base
  const { endInferred: _inferred, endUnread: _unread, ...entered } = base
  return entered
}

function dated(draft: Draft): Draft {
  return draft?.startDate ? draft : null
}

function oneDay(day: string): ScheduleRange {
  return { startDate: day, endDate: day, allDay: true, startTime: '', endTime: '' }
}
