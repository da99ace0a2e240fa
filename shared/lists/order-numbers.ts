import { longestRise } from './longest-rise'

// New numbers by which the ids stand in this order, for as few as possible: rather for what was dragged. So
// another device that drags something else at the same time gives its number to another one.
export function orderNumbers(
  order: readonly string[],
  now: ReadonlyMap<string, number>,
  dragged?: string,
): Map<string, number> {
  const numbers = order.map(id => now.get(id) ?? null)
  if (longestRise(numbers).size === order.length) return new Map()
  const kept = longestRise(numbers.map((number, at) => (order[at] === dragged ? null : number)))
  const wanted = between(numbers.map((number, at) => (kept.has(at) ? number : null)))
  // After fifty times in one place there is no number left.
  const hasRoom = longestRise(wanted).size === order.length
  return new Map(
    order.flatMap((id, at) => {
      const number = hasRoom ? wanted[at]! : at
      return number === now.get(id) ? [] : [[id, number] as const]
    }),
  )
}

// With numbers where there are none: as far from each other as from those around them.
function between(numbers: readonly (number | null)[]): number[] {
  const filled: number[] = []
  while (filled.length < numbers.length) {
    const at = filled.length
    const end = numbers.findIndex((number, place) => place >= at && number !== null)
    const missing = (end < 0 ? numbers.length : end) - at
    const next = numbers[end] ?? null
    const last = filled.at(-1) ?? (next ?? missing) - missing - 1
    const step = next === null ? 1 : (next - last) / (missing + 1)
    for (let number = 1; number <= missing; number++) filled.push(last + number * step)
    if (next !== null) filled.push(next)
  }
  return filled
}
