import { fullYear } from '../../shared/cells/cell-value'

// No time is before the one or after the other.
const NO_DAY = { start: '', end: '~' }

// The local day, month or year that a filter names, as the time it begins and the time it is over.
export function dayRange(typed: string): { start: string; end: string } {
  const match =
    /^(?<year>\d{4})(?:-(?<month>\d\d?)(?:-(?<day>\d\d?))?)?$/.exec(typed) ??
    /^(?<day>\d\d?)\.(?<month>\d\d?)\.(?<year>\d{4}|\d\d)$/.exec(typed)
  if (!match?.groups) return NO_DAY
  const { year = '', month, day } = match.groups
  const first = new Date(fullYear(year), Number(month ?? 1) - 1, Number(day ?? 1))
  // There is no 31st of February.
  if (month && first.getMonth() !== Number(month) - 1) return NO_DAY
  const next = new Date(first)
  if (day) next.setDate(next.getDate() + 1)
  else if (month) next.setMonth(next.getMonth() + 1)
  else next.setFullYear(next.getFullYear() + 1)
  return { start: first.toISOString(), end: next.toISOString() }
}
