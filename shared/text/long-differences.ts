import { type Difference, differencesBetween } from './common-order'

// Two lists that are mostly alike, of any length: between the entries that stand once in each of
// them, and in the same order, there is little to compare. Null: there is too much.
export function longDifferences(
  old: readonly string[],
  now: readonly string[],
  maxCells: number,
): Difference[] | null {
  const cells = (old.length + 1) * (now.length + 1)
  if (cells <= Math.min(SHORT, maxCells)) return differencesBetween(old, now, maxCells)
  const found: Difference[] = []
  let [at, next] = [0, 0]
  for (const [i, j] of [...landmarks(old, now), [old.length, now.length] as const]) {
    const isEmpty = at === i && next === j
    const between = isEmpty
      ? []
      : differencesBetween(old.slice(at, i), now.slice(next, j), maxCells)
    if (!between) return null
    for (const { from, to, start, end } of between) {
      found.push({ from: from + at, to: to + at, start: start + next, end: end + next })
    }
    at = i + 1
    next = j + 1
  }
  return found
}

const SHORT = 250_000

type Pair = readonly [old: number, now: number]

function landmarks(old: readonly string[], now: readonly string[]): Pair[] {
  const places = placesOfSingle(now)
  const pairs: Pair[] = []
  for (const [entry, i] of placesOfSingle(old)) {
    const j = places.get(entry)
    if (j !== undefined) pairs.push([i, j])
  }
  return longestRise(pairs)
}

function placesOfSingle(list: readonly string[]): Map<string, number> {
  const places = new Map<string, number>()
  const repeated = new Set<string>()
  list.forEach((entry, index) => {
    if (places.has(entry)) repeated.add(entry)
    else places.set(entry, index)
  })
  for (const entry of repeated) places.delete(entry)
  return places
}

// The most pairs whose second places rise, too.
function longestRise(pairs: readonly Pair[]): Pair[] {
  // For each length the row that ends lowest, by its last pair; and the pair before each.
  const ends: number[] = []
  const before: number[] = []
  const placeOf = (index: number | undefined) => (pairs[index ?? -1] as Pair)[1]
  pairs.forEach(([, place], index) => {
    let [low, high] = [0, ends.length]
    while (low < high) {
      const middle = (low + high) >> 1
      if (placeOf(ends[middle]) < place) low = middle + 1
      else high = middle
    }
    ends[low] = index
    before[index] = ends[low - 1] ?? -1
  })
  const rise: Pair[] = []
  for (let index = ends.at(-1) ?? -1; index >= 0; index = before[index] as number) {
    rise.push(pairs[index] as Pair)
  }
  return rise.reverse()
}
