/*
 * Puts a recurrence rule into words in the user's language. The full label is joined from the
 * frequency, the weekdays and a tail for the end, while the end can also be described by itself.
 * Rules go through normalizeRule first, so drafts with missing members can be shown too.
 */
import { DEFAULT_LOCALE, type Locale } from '../settings/record'
import { countNoun, type MessageKey, t } from '../translate'
import { getDateLocale, safeFormat } from './days'
import {
  normalizeRule,
  type RecurrenceEnd,
  type RecurrenceFrequency,
  type RuleDraft,
} from './recurrence'

const FREQ_UNIT_FORMS_KEY: Record<RecurrenceFrequency, MessageKey> = {
  daily: 'recurrence.unitDaysForms',
  weekly: 'recurrence.unitWeeksForms',
  monthly: 'recurrence.unitMonthsForms',
  yearly: 'recurrence.unitYearsForms',
}

const EVERY_ONE: Record<RecurrenceFrequency, MessageKey> = {
  daily: 'recurrence.labelDaily',
  weekly: 'recurrence.labelWeekly',
  monthly: 'recurrence.labelMonthly',
  yearly: 'recurrence.labelYearly',
}

const DAY_PATTERN = 'd MMM yyyy'

// "Еженедельно: пн, чт до 5 мая 2026".
export function formatRecurrenceLabel(
  draft: RuleDraft | null | undefined,
  locale: Locale = DEFAULT_LOCALE,
): string {
  if (!draft) return t(locale, 'recurrence.labelFallback')
  // Normalising fills in the interval and the end, sorts the weekdays and drops them from rules
  // that aren't weekly.
  const { freq, interval, end, byWeekday = [] } = normalizeRule(draft)
  const every = interval === 1 ? t(locale, EVERY_ONE[freq]) : everyInterval(freq, interval, locale)
  // Without weekdays this is an empty string, and the label then gets no colon.
  const days = byWeekday.map(day => weekdayShort(day, locale)).join(', ')
  return (days ? `${every}: ${days}` : every) + endTail(end, locale)
}

export function describeRecurrenceEnd(
  end: RecurrenceEnd | null | undefined,
  locale: Locale,
): string {
  if (!end || end.type === 'never') return t(locale, 'recurrence.endNever')
  if (end.type === 'count') return t(locale, 'recurrence.endAfterTimes', { count: end.count })
  // An empty result means that there is no date to show, and the text then names none.
  const date = safeFormat(end.date, DAY_PATTERN, '', locale)
  return date ? t(locale, 'recurrence.endUntilOn', { date }) : t(locale, 'recurrence.endUntil')
}

function everyInterval(freq: RecurrenceFrequency, interval: number, locale: Locale): string {
  const forms = t(locale, FREQ_UNIT_FORMS_KEY[freq])
  // The noun has to agree with the number, so countNoun gets all its forms: "2 недели", but "3
  // дня".
  return t(locale, 'recurrence.labelEvery', { count: countNoun(locale, interval, forms) })
}

// 0 is Sunday.
export function weekdayShort(day: number, locale: Locale): string {
  // The cast serves the type alone; the real weekday is passed on.
  return getDateLocale(locale).localize.day(day as 0, { width: 'short' })
}

/**
 * The tail brings its own separator, a comma before a count and a space before a date. A series
 * without an end, or with an empty date, adds nothing.
 */
function endTail(end: RecurrenceEnd, locale: Locale): string {
  if (end.type === 'count') {
    return `, ${t(locale, 'recurrence.labelTimesTail', { count: end.count })}`
  }
  const date = end.type === 'until' ? safeFormat(end.date, DAY_PATTERN, '', locale) : ''
  return date ? ` ${t(locale, 'recurrence.labelUntilTail', { date })}` : ''
}
