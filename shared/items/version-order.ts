import { compareUnits } from '../text/compare-units'

// The order of an item's versions, which pages and backend must see alike: the
// newest one with a canonical time is the head.

const CANONICAL_VERSION_TIME_FORM = /^\d{4}-\d{2}-\d{2}T\d{2}:\d{2}:\d{2}\.\d{3}Z$/

// Most times are told by their look alone. That is quicker, and there can be thousands.
const ANY_MONTH_HAS_IT =
  /^\d{4}-(?:0[1-9]|1[0-2])-(?:0[1-9]|1\d|2[0-8])T(?:[01]\d|2[0-3]):[0-5]\d:[0-5]\d\.\d{3}Z$/

function isCanonicalVersionTime(time: string): boolean {
  if (ANY_MONTH_HAS_IT.test(time)) return true
  if (!CANONICAL_VERSION_TIME_FORM.test(time)) return false
  const date = new Date(time)
  // 30 February reads as a day in March.
  return Number.isFinite(date.getTime()) && date.toISOString() === time
}

// The order of the UTF-8 bytes, which is the database's own.
function compareBinary(a: string, b: string): number {
  const length = Math.min(a.length, b.length)
  for (let at = 0; at < length; at++) {
    const difference = weight(a.charCodeAt(at)) - weight(b.charCodeAt(at))
    if (difference !== 0) return difference
  }
  return a.length - b.length
}

function weight(unit: number): number {
  if (unit >= 0xe000) return unit - 0x800
  return unit >= 0xd800 ? unit + 0x2000 : unit
}

export function sortByNewest<Entry extends { created_at: string }>(
  entries: readonly Entry[],
): Entry[] {
  return entries
    .map(entry => ({ entry, isCanonical: isCanonicalVersionTime(entry.created_at) }))
    .sort((a, b) => {
      const [time, other] = [a.entry.created_at, b.entry.created_at]
      // Of plain digits, in which any comparison agrees. This one is the quickest.
      if (a.isCanonical && b.isCanonical) return compareUnits(other, time)
      return Number(b.isCanonical) - Number(a.isCanonical) || compareBinary(other, time)
    })
    .map(({ entry }) => entry)
}

export function resolveHeadVersion<Version extends { created_at: string }>(
  versions: readonly Version[],
): Version | null {
  const [newest] = sortByNewest(versions)
  return newest && isCanonicalVersionTime(newest.created_at) ? newest : null
}
