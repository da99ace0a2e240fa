// The places of one longest row of rising values (a longest increasing subsequence): whoever sorts the
// list can leave these where they stand. Of equal values only the last one counts, null never does.
export function longestRise<Value extends string | number>(
  values: readonly (Value | null)[],
): Set<number> {
  // The place that ends the best row of each length, and what stands before it.
  const tails: number[] = []
  const previous: (number | undefined)[] = []
  for (const [index, value] of values.entries()) {
    if (value === null) continue
    let low = 0
    let high = tails.length
    while (low < high) {
      const middle = (low + high) >> 1
      if ((values[tails[middle] as number] as Value) < value) low = middle + 1
      else high = middle
    }
    previous[index] = tails[low - 1]
    tails[low] = index
  }
  const rise = new Set<number>()
  for (let index = tails.at(-1); index !== undefined; index = previous[index]) rise.add(index)
  return rise
}
