/*
 * Turns the schedule fields of an item into text in the words of a locale. The short and the exact
 * range label differ only in their date pattern and in what stands for an unreadable date; both go
 * through formatScheduleShape, which picks the timed or the whole-day form. The two previews take
 * Date objects instead, so they parse nothing and have no fallback.
 */
import { format } from 'date-fns'
import { DEFAULT_LOCALE, type Locale } from '../settings/record'
import { getDateLocale, localDateString, localTimeString, safeFormat, safeParseISO } from './days'
import { isTimed } from './due-state'
import { getEffectiveScheduleEnd, type ScheduleFields } from './schedule'

interface LabelShape {
  datePattern: string
  // For a date that can't be read.
  partFallback: string
}

// "5 мая, 09:00–10:30", "5 мая – 7 мая".
export function formatScheduleRangeLabel(
  item: ScheduleFields,
  locale: Locale = DEFAULT_LOCALE,
): string {
  return formatScheduleShape(item, locale, { datePattern: 'd MMM', partFallback: '—' })
}

export function formatScheduleExactLabel(
  item: ScheduleFields,
  locale: Locale = DEFAULT_LOCALE,
): string {
  return formatScheduleShape(item, locale, { datePattern: 'd MMMM yyyy', partFallback: '' })
}

export function formatDateTimePreview(moment: Date, allDay: boolean, locale: Locale): string {
  const pattern = allDay ? 'd MMMM yyyy' : 'd MMMM yyyy, HH:mm'
  return format(moment, pattern, { locale: getDateLocale(locale) })
}

export function formatTimedRangePreview(start: Date, end: Date, locale: Locale): string {
  return `${formatDateTimePreview(start, false, locale)}–${localTimeString(end)}`
}

function formatScheduleShape(item: ScheduleFields, locale: Locale, shape: LabelShape): string {
  // The fallback can be replaced for one call: timedLabel passes an empty one for the end.
  const day = (value: string | null | undefined, fallback = shape.partFallback) =>
    safeFormat(value, shape.datePattern, fallback, locale)
  if (isTimed(item)) return timedLabel(item, day)
  const start = item.due_date || item.scheduled_at
  if (!start) return ''
  // due_end_date counts only beside due_date; a start taken from scheduled_at stands alone.
  const end = item.due_date ? item.due_end_date : null
  return end && end !== start ? `${day(start)} – ${day(end)}` : day(start)
}

function timedLabel(
  item: ScheduleFields,
  day: (value: string | null | undefined, fallback?: string) => string,
): string {
  const start = safeParseISO(item.scheduled_at)
  const startPart = day(item.scheduled_at)
  if (!start) return startPart
  const startTime = localTimeString(start)
  // Without a stored end this is an hour after the start, so a start at 09:00 reads "09:00–10:00".
  const endText = getEffectiveScheduleEnd(item)
  const end = safeParseISO(endText)
  if (!end) return `${startPart}, ${startTime}`
  const endTime = localTimeString(end)
  if (localDateString(start) !== localDateString(end)) {
    return `${startPart}, ${startTime} – ${day(endText, '')}, ${endTime}`
  }
  // A slot from 09:00 to 09:00 shows one time, not a range.
  return startTime === endTime
    ? `${startPart}, ${startTime}`
    : `${startPart}, ${startTime}–${endTime}`
}
