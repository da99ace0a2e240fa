import {
  addDays,
  addMonths,
  addYears,
  differenceInCalendarDays,
  differenceInCalendarMonths,
  differenceInCalendarYears,
  isValid,
  parseISO,
  startOfDay,
  startOfWeek,
} from 'date-fns'

// A repeating item is stored once, with a rule; its occurrences are computed from its
// own date. All of it is local time: a meeting at 10 stays at 10 when the clocks change.

export interface RecurrenceRule {
  freq: 'daily' | 'weekly' | 'monthly' | 'yearly'
  interval: number
  end: { type: 'never' } | { type: 'until'; date: string } | { type: 'count'; count: number }
  // Weekly rules only, 0 is Sunday. None: the weekday of the item's own date.
  byWeekday?: number[]
}

// A series ends ten years after its beginning, whatever its rule says.
const MAX_YEARS = 10
const WEEK_MS = 7 * 24 * 60 * 60 * 1000
const frequencies: ReadonlySet<unknown> = new Set(['daily', 'weekly', 'monthly', 'yearly'])

export function parseRecurrence(text: string | null | undefined): RecurrenceRule | null {
  const trimmed = text?.trim() ?? ''
  if (trimmed === '') return null
  // Older data holds the bare word.
  if (['daily', 'weekly', 'monthly'].includes(trimmed)) return normalizeRule({ freq: trimmed })
  try {
    return normalizeRule(JSON.parse(trimmed))
  } catch {
    return null
  }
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
  let cursor = fastForward(rule, firstOccurrence(rule, anchor), from)
  for (let index = 1; cursor < to && cursor < limit; index++) {
    if (rule.end.type === 'count' && index > rule.end.count) break
    if (cursor >= from && isBeforeEnd(rule, cursor)) found.push(cursor)
    const next = nextOccurrence(rule, anchor, cursor)
    // Also when one of them is no date.
    if (!next || !(next > cursor)) break
    cursor = next
  }
  return found
}

function normalizeRule(raw: unknown): RecurrenceRule | null {
  if (typeof raw !== 'object' || raw === null) return null
  // Any JSON: each member is checked before it is used, but for the rule's end.
  const { freq, interval, end, byWeekday } = raw as Partial<RecurrenceRule>
  if (!freq || !frequencies.has(freq)) return null
  const rule: RecurrenceRule = {
    freq,
    interval: Math.min(99, Math.max(1, Number(interval) || 1)),
    end: end ?? { type: 'never' },
  }
  if (freq === 'weekly' && Array.isArray(byWeekday) && byWeekday.length > 0) {
    const days = byWeekday.filter(day => Number.isInteger(day) && day >= 0 && day <= 6)
    rule.byWeekday = [...new Set(days)].sort((a, b) => a - b)
  }
  return rule
}

function firstOccurrence(rule: RecurrenceRule, anchor: Date): Date {
  if (rule.freq !== 'weekly' || weekdaysOf(rule, anchor).includes(anchor.getDay())) return anchor
  return nextOccurrence(rule, anchor, anchor) ?? anchor
}

// Months and years are counted from the anchor, so that the 31st comes back after a
// short month.
function nextOccurrence(rule: RecurrenceRule, anchor: Date, cursor: Date): Date | null {
  switch (rule.freq) {
    case 'daily':
      return addDays(cursor, rule.interval)
    case 'weekly':
      return nextInWeeks(rule, anchor, cursor)
    case 'monthly':
      return addMonths(anchor, differenceInCalendarMonths(cursor, anchor) + rule.interval)
    case 'yearly':
      return addYears(anchor, differenceInCalendarYears(cursor, anchor) + rule.interval)
  }
}

function nextInWeeks(rule: RecurrenceRule, anchor: Date, cursor: Date): Date | null {
  const limit = addYears(anchor, MAX_YEARS)
  const weekdays = weekdaysOf(rule, anchor)
  for (let day = addDays(cursor, 1); day < limit; day = addDays(day, 1)) {
    if (weekdays.includes(day.getDay()) && weeksBetween(anchor, day) % rule.interval === 0) {
      return day
    }
  }
  return null
}

function weekdaysOf(rule: RecurrenceRule, anchor: Date): number[] {
  return rule.byWeekday?.length ? rule.byWeekday : [anchor.getDay()]
}

// Rounded: a week in which the clocks change is an hour longer or shorter.
function weeksBetween(anchor: Date, day: Date): number {
  const monday = (date: Date) => startOfWeek(date, { weekStartsOn: 1 }).getTime()
  return Math.round((monday(day) - monday(anchor)) / WEEK_MS)
}

// Skips whole periods that lie before the range. A counted series has to be counted.
function fastForward(rule: RecurrenceRule, cursor: Date, from: Date): Date {
  const stepDays = { daily: 1, weekly: 7, monthly: 0, yearly: 0 }[rule.freq] * rule.interval
  if (stepDays === 0 || rule.end.type === 'count' || cursor >= from) return cursor
  const periods = Math.floor(differenceInCalendarDays(from, cursor) / stepDays)
  return addDays(cursor, periods * stepDays)
}

function isBeforeEnd(rule: RecurrenceRule, occurrence: Date): boolean {
  if (rule.end.type !== 'until') return true
  const last = parseISO(String(rule.end.date))
  return !isValid(last) || startOfDay(occurrence) <= startOfDay(last)
}
