// How many letters two texts have in common at their start, and at their end. Comparing whole
// pieces is thirty times as fast as letter by letter: a text of megabytes is saved every few
// seconds while it is written.

const PIECE = 4096

export function commonEnds(one: string, other: string): { start: number; end: number } {
  const shorter = Math.min(one.length, other.length)
  const isSame = (from: number, size: number) =>
    one.slice(from, from + size) === other.slice(from, from + size)
  let start = 0
  while (start + PIECE <= shorter && isSame(start, PIECE)) start += PIECE
  while (start < shorter && one.charCodeAt(start) === other.charCodeAt(start)) start += 1

  const isSameAtEnd = (end: number, size: number) =>
    one.slice(one.length - end - size, one.length - end) ===
    other.slice(other.length - end - size, other.length - end)
  const rest = shorter - start
  let end = 0
  while (end + PIECE <= rest && isSameAtEnd(end, PIECE)) end += PIECE
  while (
    end < rest &&
    one.charCodeAt(one.length - 1 - end) === other.charCodeAt(other.length - 1 - end)
  ) {
    end += 1
  }
  return { start, end }
}

// How much of a few words is left. Two verbs can end alike.
export function shareOfEnds(before: string, after: string): number {
  const { start, end } = commonEnds(before, after)
  const longer = start === before.length ? start : Math.max(before.length, after.length)
  const isOther = start === 0 && longer - end > 1 && !before.includes(' ')
  return isOther ? 0 : (start + end) / (longer || 1)
}

// The same for the values of two lists.
export function commonValues<Value>(
  one: readonly Value[],
  other: readonly Value[],
): { start: number; end: number } {
  const shorter = Math.min(one.length, other.length)
  let start = 0
  while (start < shorter && one[start] === other[start]) start += 1
  let end = 0
  while (end < shorter - start && one.at(-1 - end) === other.at(-1 - end)) end += 1
  return { start, end }
}
