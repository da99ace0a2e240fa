// Those of the old ids that somebody who moved others has left in their places, whichever way one
// looks at it: of two neighbours that changed places nobody can tell which one was moved.
export function staying(old: readonly string[], now: readonly string[]): ReadonlySet<string> {
  const places = new Map(old.map((id, place) => [id, place]))
  const ids = now.filter(id => places.has(id))
  const order = ids.map(id => places.get(id) as number)
  const before = risesTo(order)
  const behind = risesTo(order.map(place => -place).reverse()).reverse()
  const longest = Math.max(0, ...before)
  const ranks = before.map((rank, at) => (rank + (behind[at] ?? 0) - 1 === longest ? rank : 0))
  const isAlone = (rank: number) => rank > 0 && ranks.indexOf(rank) === ranks.lastIndexOf(rank)
  return new Set(ids.filter((_, at) => isAlone(ranks[at] ?? 0)))
}

// How long the longest rising row is that ends with each.
function risesTo(order: readonly number[]): number[] {
  const lengths: number[] = []
  for (const [at, place] of order.entries()) {
    const below = lengths.filter((_, before) => (order[before] as number) < place)
    lengths[at] = 1 + Math.max(0, ...below)
  }
  return lengths
}

// The first that finds no partner, where each can have only one: null if all do.
export function lonely(
  count: number,
  others: number,
  isPair: (one: number, other: number) => boolean,
): number | null {
  const partners = new Array<number>(others).fill(-1)
  const find = (one: number, asked: Set<number>): boolean => {
    for (let other = 0; other < others; other++) {
      if (asked.has(other) || !isPair(one, other)) continue
      asked.add(other)
      const partner = partners[other] as number
      if (partner < 0 || find(partner, asked)) {
        partners[other] = one
        return true
      }
    }
    return false
  }
  for (let one = 0; one < count; one++) if (!find(one, new Set())) return one
  return null
}
