// How one list of texts becomes another: the longest row of entries that both have in common
// stays (a longest common subsequence). Where several are as long, what is gone comes before what is new.

export type Step = 'equal' | 'delete' | 'insert'

// Null: the table that it takes would have more cells than that.
export function stepsBetween(
  before: readonly string[],
  after: readonly string[],
  maxCells: number,
): Step[] | null {
  const shorter = Math.min(before.length, after.length)
  let start = 0
  while (start < shorter && before[start] === after[start]) start += 1
  let end = 0
  // Only where it is needed: an equal entry could else have been found at an earlier place.
  if ((before.length - start + 1) * (after.length - start + 1) > maxCells) {
    while (end < shorter - start && before.at(-1 - end) === after.at(-1 - end)) end += 1
  }
  const [old, now] = numbered(
    before.slice(start, before.length - end),
    after.slice(start, after.length - end),
  )
  const columns = now.length + 1
  if ((old.length + 1) * columns > maxCells) return null

  const common = commonCounts(old, now)
  const steps: Step[] = Array.from({ length: start }, () => 'equal')
  let [i, j] = [0, 0]
  while (i < old.length || j < now.length) {
    if (i < old.length && j < now.length && old[i] === now[j]) {
      steps.push('equal')
      i += 1
      j += 1
    } else if (i < old.length && (j === now.length || isBetterWithout(common, columns, i, j))) {
      steps.push('delete')
      i += 1
    } else {
      steps.push('insert')
      j += 1
    }
  }
  for (let left = end; left > 0; left--) steps.push('equal')
  return steps
}

// Where the lists differ: instead of the old entries from `from` to before `to` stand the new ones
// from `start` to before `end`.
export interface Difference {
  from: number
  to: number
  start: number
  end: number
}

export function differencesBetween(
  before: readonly string[],
  after: readonly string[],
  maxCells: number,
): Difference[] | null {
  const differences: Difference[] = []
  let [i, j] = [0, 0]
  let open: Difference | null = null
  const steps = stepsBetween(before, after, maxCells)
  for (const step of steps ?? []) {
    if (step !== 'insert') i += 1
    if (step !== 'delete') j += 1
    if (step === 'equal') open = null
    else if (open) Object.assign(open, { to: i, end: j })
    else {
      open = {
        from: step === 'delete' ? i - 1 : i,
        to: i,
        start: step === 'insert' ? j - 1 : j,
        end: j,
      }
      differences.push(open)
    }
  }
  return steps && differences
}

function isBetterWithout(common: Counts, columns: number, i: number, j: number): boolean {
  const below = common[(i + 1) * columns + j] as number
  return below >= (common[i * columns + j + 1] as number)
}

type Counts = Uint16Array | Uint32Array

// At i * columns + j: how many entries the lists from i and from j on have in common.
function commonCounts(old: Uint32Array, now: Uint32Array): Counts {
  const columns = now.length + 1
  const cells = (old.length + 1) * columns
  const isShort = Math.min(old.length, now.length) < 0x10000
  const common = isShort ? new Uint16Array(cells) : new Uint32Array(cells)
  for (let i = old.length - 1; i >= 0; i--) {
    const entry = old[i]
    let cell = (i + 1) * columns - 2
    for (let j = now.length - 1; j >= 0; j--, cell--) {
      common[cell] =
        entry === now[j]
          ? (common[cell + columns + 1] as number) + 1
          : Math.max(common[cell + columns] as number, common[cell + 1] as number)
    }
  }
  return common
}

// Equal entries get equal numbers, which compare faster than texts.
export function numbered(
  old: readonly string[],
  now: readonly string[],
): [Uint32Array, Uint32Array] {
  const numbers = new Map<string, number>()
  const numberOf = (entry: string) => {
    const known = numbers.get(entry)
    if (known !== undefined) return known
    numbers.set(entry, numbers.size)
    return numbers.size - 1
  }
  return [Uint32Array.from(old, numberOf), Uint32Array.from(now, numberOf)]
}
