import {
  addDays,
  addMonths,
  addYears,
  type Day,
  differenceInCalendarDays,
  differenceInCalendarMonths,
  differenceInCalendarYears,
  getDaysInMonth,
  isLastDayOfMonth,
  max,
  setDate,
  startOfDay,
  startOfWeek,
} from 'date-fns'
import { localDateString, parseDay, safeParseISO } from './days'

// A repeating item is stored once, with a rule; its occurrences are computed from its
// own date. All of it is local time: a meeting at 10 stays at 10 when the clocks change.

export type RecurrenceFrequency = 'daily' | 'weekly' | 'monthly' | 'yearly'

export type RecurrenceEnd =
  | { type: 'never' }
  // The last allowed day.
  | { type: 'until'; date: string }
  | { type: 'count'; count: number }

export interface RecurrenceRule {
  freq: RecurrenceFrequency
  interval: number
  end: RecurrenceEnd
  // Weekly rules only, 0 is Sunday. None: the weekday of the item's own date.
  byWeekday?: number[]
  // Where these are meant. Farther west the same meeting can belong to the day before.
  zone?: string
  // Absent: on Monday. What doesn't repeat every week needs it when it is read in another zone.
  weekStartsOn?: Day
  // The day of the month, where the first month is too short for it. Counts as long as the item's own
  // date is the last day of such a month.
  monthDay?: number
}

// A rule as an editor has it, or older data.
export type RuleDraft = Pick<RecurrenceRule, 'freq'> & Partial<RecurrenceRule>

export interface RecurrenceOccurrence {
  date: Date
  dateKey: string
  allDay: boolean
}

// A series ends ten years after its beginning, whatever its rule says.
const MAX_YEARS = 10
const WEEK_MS = 7 * 24 * 60 * 60 * 1000
const frequencies: ReadonlySet<unknown> = new Set(['daily', 'weekly', 'monthly', 'yearly'])

export function parseRecurrence(text: string | null | undefined): RecurrenceRule | null {
  const trimmed = text?.trim() ?? ''
  if (trimmed === '') return null
  // Older data holds the bare word.
  if (trimmed === 'daily' || trimmed === 'weekly' || trimmed === 'monthly') {
    return normalizeRule({ freq: trimmed })
  }
  try {
    const rule: unknown = JSON.parse(trimmed)
    return isRuleDraft(rule) ? normalizeRule(rule) : null
  } catch {
    return null
  }
}

export function serializeRecurrence(rule: RuleDraft | null | undefined): string | null {
  return rule ? JSON.stringify(normalizeRule(rule)) : null
}

// The order of the members is that of the stored text.
export function normalizeRule(draft: RuleDraft): RecurrenceRule {
  const { freq, interval, end, byWeekday, zone, weekStartsOn, monthDay } = draft
  const rule: RecurrenceRule = {
    freq,
    interval: Math.min(99, Math.max(1, Number(interval) || 1)),
    end: end ?? { type: 'never' },
  }
  if (freq === 'weekly' && Array.isArray(byWeekday) && byWeekday.length > 0) {
    const days = byWeekday.filter(isWeekday)
    rule.byWeekday = [...new Set(days)].sort((a, b) => a - b)
    if (typeof zone === 'string') rule.zone = zone
    if (isWeekday(weekStartsOn) && weekStartsOn !== 1) rule.weekStartsOn = weekStartsOn
  }
  const hasMonthDay = freq === 'monthly' || freq === 'yearly'
  if (hasMonthDay && Number(monthDay) > 28 && Number(monthDay) < 32)
    rule.monthDay = Number(monthDay)
  return rule
}

export function getRecurrenceEndType(rule: RuleDraft | null | undefined): RecurrenceEnd['type'] {
  return rule?.end?.type ?? 'never'
}

export function hasAdvancedRecurrenceSettings(rule: RuleDraft | null | undefined): boolean {
  if (!rule) return false
  return normalizeRule(rule).interval !== 1 || getRecurrenceEndType(rule) !== 'never'
}

export function weekdayLater(weekday: number, days: number): Day {
  return ((((weekday + days) % 7) + 7) % 7) as Day
}

function isWeekday(day: unknown): day is Day {
  return Number.isInteger(day) && Number(day) >= 0 && Number(day) <= 6
}

// The moment from which the series is counted.
export function getRecurrenceAnchor(
  due_date: string | null | undefined,
  scheduled_at: string | null | undefined,
): Date | null {
  if (scheduled_at) return safeParseISO(scheduled_at)
  const day = safeParseISO(due_date)
  return day && startOfDay(day)
}

// Those whose day lies in [from, toExclusive), ascending.
export function expandRecurrence(
  rule: RuleDraft,
  anchor: Date,
  from: string,
  toExclusive: string,
  allDay: boolean,
): RecurrenceOccurrence[] {
  const start = parseDay(from)
  const end = parseDay(toExclusive)
  if (!start || !end) return []
  return occurrencesBetween(normalizeRule(rule), anchor, start, end).map(date => ({
    date,
    dateKey: localDateString(date),
    allDay,
  }))
}

// The start of each occurrence in [from, to), ascending.
export function occurrencesBetween(
  rule: RecurrenceRule,
  anchor: Date,
  from: Date,
  to: Date,
): Date[] {
  const limit = addYears(anchor, MAX_YEARS)
  const found: Date[] = []
  let cursor = fastForwardCursor(rule, anchor, from)
  for (let index = 1; cursor < to && cursor < limit; index++) {
    if (rule.end.type === 'count' && index > rule.end.count) break
    if (cursor >= from && isOccurrenceAllowed(rule, cursor, index)) found.push(cursor)
    const next = advanceOnce(rule, anchor, cursor)
    // An invalid date is never later either.
    if (!next || !(next > cursor)) break
    cursor = next
  }
  return found
}

// The first one after the anchor's own day, from the day of `after` on.
export function computeNextOccurrence(draft: RuleDraft, anchor: Date, after = anchor): Date | null {
  const rule = normalizeRule(draft)
  const floor = startOfDay(after)
  const anchorDay = startOfDay(anchor)
  const limit = addYears(anchor, MAX_YEARS)
  let cursor = getFirstOccurrence(rule, anchor)
  for (let index = 1; cursor < limit; index++) {
    const isLater = startOfDay(cursor) > anchorDay && cursor >= floor
    if (isLater && isOccurrenceAllowed(rule, cursor, index)) return cursor
    const next = advanceOnce(rule, anchor, cursor)
    if (!next || !(next > cursor)) return null
    cursor = next
  }
  return null
}

// The end of a series that moves from one anchor to another, maybe with another rule. Its last day
// moves as far, unless that would lose or add an occurrence: months differ in length.
export function endAfterMove(
  former: RecurrenceRule,
  anchor: Date,
  rule: RecurrenceRule,
  start: Date,
): RecurrenceEnd {
  const last = former.end.type === 'until' ? parseDay(former.end.date) : null
  if (!last) return former.end
  const movedLast = addDays(last, differenceInCalendarDays(start, anchor))
  const { length } = occurrencesBetween(former, anchor, anchor, addDays(last, 1))
  const moved = { type: 'until', date: localDateString(movedLast) } as const
  const kept = occurrencesBetween({ ...rule, end: moved }, start, start, addDays(movedLast, 1))
  if (length === 0 || kept.length === length) return moved
  const counted: RecurrenceRule = { ...rule, end: { type: 'count', count: length } }
  const asMany = occurrencesBetween(counted, start, start, addYears(start, MAX_YEARS))
  return { type: 'until', date: localDateString(asMany.at(-1) ?? start) }
}

// What is due now: today's occurrence, also when its time is over, or the next one.
export function findCurrentOccurrence(
  draft: RuleDraft,
  anchor: Date,
  now = new Date(),
): Date | null {
  const rule = normalizeRule(draft)
  const today = startOfDay(now)
  const windowEnd = addDays(addRulePeriod(rule, max([startOfDay(anchor), today])), 7)
  return occurrencesBetween(rule, anchor, today, windowEnd)[0] ?? null
}

export function getFirstOccurrence(rule: RecurrenceRule, anchor: Date): Date {
  if (rule.freq !== 'weekly' || weekdaysOf(rule, anchor).includes(anchor.getDay())) return anchor
  return advanceOnce(rule, anchor, anchor) ?? anchor
}

// All are counted from the anchor: the 31st comes back after a short month, and 2:30 after the
// night that had none.
function advanceOnce(rule: RecurrenceRule, anchor: Date, cursor: Date): Date | null {
  switch (rule.freq) {
    case 'daily':
      return addDays(anchor, differenceInCalendarDays(cursor, anchor) + rule.interval)
    case 'weekly':
      return advanceWeekly(rule, anchor, cursor)
    case 'monthly':
      return monthsLater(rule, anchor, differenceInCalendarMonths(cursor, anchor) + rule.interval)
    case 'yearly':
      return monthsLater(
        rule,
        anchor,
        12 * (differenceInCalendarYears(cursor, anchor) + rule.interval),
      )
  }
}

function monthsLater({ monthDay = 0 }: RecurrenceRule, anchor: Date, months: number): Date {
  const date = addMonths(anchor, months)
  const isCut = isLastDayOfMonth(anchor) && monthDay > anchor.getDate()
  return isCut ? setDate(date, Math.min(monthDay, getDaysInMonth(date))) : date
}

function advanceWeekly(rule: RecurrenceRule, anchor: Date, cursor: Date): Date | null {
  const limit = addYears(anchor, MAX_YEARS)
  const weekdays = weekdaysOf(rule, anchor)
  for (let days = differenceInCalendarDays(cursor, anchor) + 1; ; days++) {
    const day = addDays(anchor, days)
    if (!(day < limit)) return null
    if (weekdays.includes(day.getDay()) && weeksBetween(anchor, day, rule) % rule.interval === 0) {
      return day
    }
  }
}

function weekdaysOf(rule: RecurrenceRule, anchor: Date): number[] {
  return rule.byWeekday?.length ? rule.byWeekday : [anchor.getDay()]
}

// Rounded: a week in which the clocks change is an hour longer or shorter.
function weeksBetween(anchor: Date, day: Date, { weekStartsOn = 1 }: RecurrenceRule): number {
  const start = (date: Date) => startOfWeek(date, { weekStartsOn }).getTime()
  return Math.round((start(day) - start(anchor)) / WEEK_MS)
}

// Skips whole periods that lie before the range. A counted series has to be counted.
function fastForwardCursor(rule: RecurrenceRule, anchor: Date, rangeStart: Date): Date {
  const cursor = getFirstOccurrence(rule, anchor)
  const stepDays = { daily: 1, weekly: 7, monthly: 0, yearly: 0 }[rule.freq] * rule.interval
  if (stepDays === 0 || rule.end.type === 'count' || cursor >= rangeStart) return cursor
  const periods = Math.floor(differenceInCalendarDays(rangeStart, cursor) / stepDays)
  return addDays(anchor, differenceInCalendarDays(cursor, anchor) + periods * stepDays)
}

function addRulePeriod(rule: RecurrenceRule, from: Date): Date {
  switch (rule.freq) {
    case 'daily':
      return addDays(from, rule.interval)
    case 'weekly':
      return addDays(from, 7 * rule.interval)
    case 'monthly':
      return addMonths(from, rule.interval)
    case 'yearly':
      return addYears(from, rule.interval)
  }
}

// `index` is 1 for the first occurrence. An end that can't be read is none.
function isOccurrenceAllowed({ end }: RecurrenceRule, occurrence: Date, index: number): boolean {
  if (end.type === 'count') return !(index > end.count)
  if (end.type !== 'until') return true
  const last = safeParseISO(String(end.date))
  return !last || startOfDay(occurrence) <= startOfDay(last)
}

// Any JSON: the other members are checked when the rule is normalised.
function isRuleDraft(value: unknown): value is RuleDraft {
  return (
    typeof value === 'object' && value !== null && 'freq' in value && frequencies.has(value.freq)
  )
}
