import { format, formatDistanceToNow, isValid, type Locale, parseISO } from 'date-fns'
import { enUS, ru } from 'date-fns/locale'
import { DEFAULT_LOCALE, type Locale as UiLocale } from '../settings/record'

// Days are the user's own and stand as "yyyy-MM-dd", times of day as "HH:mm". Moments are stored
// as ISO texts in UTC. What can't be read is null, never an exception.

const DAY_RE = /^\d{4}-\d\d-\d\d$/
const TIME_RE = /^([01]\d|2[0-3]):([0-5]\d)$/

export function getDateLocale(locale: UiLocale = DEFAULT_LOCALE): Locale {
  return locale === 'en' ? enUS : ru
}

// Written by hand: boards ask for it thousands of times for one drawing.
export function localDateString(moment: Date): string {
  const month = twoDigits(moment.getMonth() + 1)
  return `${String(moment.getFullYear()).padStart(4, '0')}-${month}-${twoDigits(moment.getDate())}`
}

export function localTimeString(moment: Date): string {
  return `${twoDigits(moment.getHours())}:${twoDigits(moment.getMinutes())}`
}

// Midnight of that day.
export function parseDay(text: string | null | undefined): Date | null {
  return text && DAY_RE.test(text) ? safeParseISO(text) : null
}

function parseTimeOfDay(
  text: string | null | undefined,
): { hours: number; minutes: number } | null {
  const match = TIME_RE.exec(text ?? '')
  return match ? { hours: Number(match[1]), minutes: Number(match[2]) } : null
}

// Negative, zero or positive, as sorting has it.
export function compareDays(a: string, b: string): number | null {
  const first = parseDay(a)
  const second = parseDay(b)
  return first && second ? first.getTime() - second.getTime() : null
}

export function buildMoment(dateStr: string, timeStr: string): Date | null {
  const day = parseDay(dateStr)
  const time = parseTimeOfDay(timeStr)
  if (!day || !time) return null
  return new Date(day.getFullYear(), day.getMonth(), day.getDate(), time.hours, time.minutes)
}

export function safeParseISO(text: string | null | undefined): Date | null {
  if (!text) return null
  const moment = parseISO(text)
  return isValid(moment) ? moment : null
}

export function safeFormat(
  value: string | null | undefined,
  pattern: string,
  fallback = '',
  locale: UiLocale = DEFAULT_LOCALE,
): string {
  const moment = safeParseISO(value)
  return moment ? format(moment, pattern, { locale: getDateLocale(locale) }) : fallback
}

// "3 days ago", "in 2 hours".
export function formatRelativeToNow(value: string | null | undefined, locale: UiLocale): string {
  const moment = safeParseISO(value)
  if (!moment) return ''
  return formatDistanceToNow(moment, { addSuffix: true, locale: getDateLocale(locale) })
}

// How long something lasts by the clock on the wall. A night from 21:00 to 6:30 has nine and a half
// hours also when the clocks change in it.
export function clockMsBetween(start: Date, end: Date): number {
  const changedMinutes = end.getTimezoneOffset() - start.getTimezoneOffset()
  return end.getTime() - start.getTime() - changedMinutes * 60_000
}

export function addClockMs(start: Date, ms: number): Date {
  const end = new Date(start)
  end.setMilliseconds(end.getMilliseconds() + ms)
  return end
}

function twoDigits(n: number): string {
  return String(n).padStart(2, '0')
}
