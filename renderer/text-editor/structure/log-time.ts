/*
 * Reads the stamp of a log line and words what a tooltip says about it. parseLogTimestamp tries
 * three shapes in turn and gives milliseconds, whose starting point depends on the shape. Two
 * stamps can therefore be subtracted only if their `kind` is the same, which buildTimestampTooltip
 * checks before it hands the difference to formatLogDelta.
 */
import type { MessageKey } from '../../../shared/messages'
import type { Locale } from '../../../shared/settings/record'
import { dateTag, localeTag, t } from '../../../shared/translate'

// The times that begin the lines of a log.

export interface LogTimestamp {
  kind: 'iso' | 'time' | 'syslog'
  // A time of day counts from midnight.
  epochMs: number
  /**
   * True for `iso` alone. A syslog stamp has a day and a month but no year, so it gets no row with
   * the local time.
   */
  hasDate: boolean
}

const ISO =
  /^(\d{4})-(\d\d)-(\d\d)[T ](\d\d):(\d\d):(\d\d)(?:[.,](\d{1,6}))?(Z|([+-])(\d\d):?(\d\d))?$/
const TIME = /^(\d\d):(\d\d):(\d\d)(?:[.,](\d{1,3}))?$/
const SYSLOG = /^([A-Z][a-z]{2})\s+(\d{1,2})\s+(\d\d):(\d\d):(\d\d)$/
const SYSLOG_MONTHS = 'Jan Feb Mar Apr May Jun Jul Aug Sep Oct Nov Dec'.split(' ')
// Such stamps name none. This one has a 29 February.
const SYSLOG_YEAR = 2000

const SECOND = 1000
const MINUTE = 60 * SECOND
const HOUR = 60 * MINUTE

export function parseLogTimestamp(text: string): LogTimestamp | null {
  const iso = ISO.exec(text)
  if (iso) {
    const [year = 0, month = 0, day = 0, hours = 0, minutes = 0, seconds = 0] = numbers(iso, 1, 7)
    // The digits are a decimal fraction: 5 gives 500 ms, 123456 gives 123. Six nines round to
    // 1000, which Date carries over into the next second.
    const ms = Math.round(Number(`0.${iso[7] ?? 0}`) * SECOND)
    const fields = [year, month - 1, day, hours, minutes, seconds, ms] as const
    const [zoneHours = 0, zoneMinutes = 0] = numbers(iso, 10, 12)
    // Local time is UTC plus the offset, so the offset is subtracted: 10:00+03:00 is 07:00 UTC. Z
    // has no digits and gives 0. Without a zone the stamp counts as local time of this machine.
    const offset = (zoneHours * HOUR + zoneMinutes * MINUTE) * (iso[9] === '-' ? -1 : 1)
    const epochMs = iso[8] ? Date.UTC(...fields) - offset : new Date(...fields).getTime()
    return { kind: 'iso', epochMs, hasDate: true }
  }
  const time = TIME.exec(text)
  if (time) {
    const [hours = 0, minutes = 0, seconds = 0] = numbers(time, 1, 4)
    // Padding on the right keeps the value of the fraction: 5 becomes 500, and no digits become
    // 000.
    const ms = Number((time[4] ?? '').padEnd(3, '0'))
    const epochMs = hours * HOUR + minutes * MINUTE + seconds * SECOND + ms
    return { kind: 'time', epochMs, hasDate: false }
  }
  const syslog = SYSLOG.exec(text)
  // The pattern takes any capital followed by two small letters, so a word such as Foo is turned
  // away here, with an index of -1.
  const month = SYSLOG_MONTHS.indexOf(syslog?.[1] ?? '')
  if (!syslog || month < 0) return null
  const [day = 0, hours = 0, minutes = 0, seconds = 0] = numbers(syslog, 2, 6)
  // Counted in UTC, so that no change to summer time gets into the difference of two stamps.
  const epochMs = Date.UTC(SYSLOG_YEAR, month, day, hours, minutes, seconds)
  return { kind: 'syslog', epochMs, hasDate: false }
}

function numbers(match: RegExpExecArray, from: number, to: number): number[] {
  return match.slice(from, to).map(part => Number(part ?? 0))
}

export function formatLogDelta(ms: number, locale: Locale): string {
  const sign = ms < 0 ? '−' : '+'
  const amount = Math.abs(ms)
  const write = (...parts: [number | string, MessageKey][]) =>
    sign + parts.map(([value, unit]) => `${value} ${t(locale, unit)}`).join(' ')

  if (amount < SECOND) return write([Math.round(amount), 'logFormat.unitMs'])
  if (amount < MINUTE) {
    const seconds = amount / SECOND
    const written = seconds.toLocaleString(localeTag(locale), { maximumFractionDigits: 3 })
    return write([written, 'logFormat.unitS'])
  }
  // Rounded before the unit is chosen: 3,599,600 ms become 3600 s and are written as 1 h 0 min,
  // not as 60 min.
  const seconds = Math.round(amount / SECOND)
  if (seconds < 3600) {
    return write([Math.floor(seconds / 60), 'logFormat.unitMin'], [seconds % 60, 'logFormat.unitS'])
  }
  const minutes = Math.round(seconds / 60)
  return write([Math.floor(minutes / 60), 'logFormat.unitH'], [minutes % 60, 'logFormat.unitMin'])
}

export function buildTimestampTooltip(
  current: LogTimestamp,
  previous: LogTimestamp | null,
  locale: Locale,
): string[] {
  const rows: string[] = []
  if (current.hasDate) {
    const time = new Date(current.epochMs).toLocaleString(dateTag(locale), {
      dateStyle: 'short',
      timeStyle: 'medium',
      hourCycle: 'h23',
    })
    rows.push(t(locale, 'logFormat.localTimeRow', { time }))
  }
  if (previous?.kind === current.kind) {
    // From 23:59:59 to 00:00:01 the plain difference is −86,398 s; a day added makes it 2 s. A
    // step back of 12 hours or less stays negative, as between lines out of order.
    const apart = current.epochMs - previous.epochMs
    // The log has passed midnight.
    const delta = current.kind === 'time' && apart < -12 * HOUR ? apart + 24 * HOUR : apart
    rows.push(t(locale, 'logFormat.deltaFromPrevRow', { delta: formatLogDelta(delta, locale) }))
  }
  return rows
}
