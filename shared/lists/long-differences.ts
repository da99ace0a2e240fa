import { type Difference, differencesBetween, numbered } from './common-order'
import { longestRise } from './longest-rise'

// Two lists that are mostly alike, of any length: between the entries that stand once in each of
// them, and in the same order, there is little to compare (a patience diff). Null: there is too much.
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
  const [before, after] = numbered(old, now)
  const [oldPlaces, places] = [before, after].map(entries => {
    // By entry, counted from 1. 0: it isn't there; -1: it stands there more than once.
    const found = new Int32Array(old.length + now.length)
    entries.forEach((entry, index) => {
      found[entry] = found[entry] === 0 ? index + 1 : -1
    })
    return found
  })
  const pairs: Pair[] = []
  before.forEach((entry, index) => {
    const place = places![entry]!
    if (place > 0 && oldPlaces![entry]! > 0) pairs.push([index, place - 1])
  })
  const isRising = pairs.every(([, place], index) => place > (pairs[index - 1]?.[1] ?? -1))
  if (isRising) return pairs
  const rise = longestRise(pairs.map(([, place]) => place))
  return pairs.filter((_, index) => rise.has(index))
}
