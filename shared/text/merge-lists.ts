// Two lists that both went on from a third one become one.

// Elements, lines, or words.
export type Parts = readonly string[]

// Instead of the old parts from `from` to before `to`.
export interface Change {
  from: number
  to: number
  parts: string[]
}

export class Unmergeable extends Error {}

export const MAX_CELLS = 4_000_000

type Changes = readonly [readonly Change[], readonly Change[]]
type Settle = (old: Parts, one: Parts, other: Parts) => Parts

// Where only one of them changed something, that holds. `settle` is asked where both did.
export function mergeLists(old: Parts, changes: Changes, settle: Settle): string[] {
  const merged: Parts[] = []
  let at = 0
  for (const { from, to, sides } of places(changes)) {
    merged.push(old.slice(at, from))
    const [mine, theirs] = sides.map(side => applied(old, side, from, to)) as [Parts, Parts]
    if (sides[0].length === 0) merged.push(theirs)
    else if (sides[1].length === 0) merged.push(mine)
    else merged.push(settle(old.slice(from, to), mine, theirs))
    at = to
  }
  return [...merged, old.slice(at)].flat()
}

interface Place {
  from: number
  to: number
  sides: [Change[], Change[]]
}

// Changes of both sides that meet are one place.
function places(changes: Changes): Place[] {
  const found: Place[] = []
  const all = changes
    .flatMap((list, side) => list.map(change => ({ change, side })))
    .sort((one, next) => one.change.from - next.change.from || one.change.to - next.change.to)
  for (const { change, side } of all) {
    const last = found.at(-1)
    const meets =
      last && (change.from < last.to || (change.from === last.from && change.to === last.to))
    const place: Place = meets ? last : { from: change.from, to: change.to, sides: [[], []] }
    if (!meets) found.push(place)
    place.to = Math.max(place.to, change.to)
    place.sides[side]?.push(change)
  }
  return found
}

function applied(old: Parts, changes: readonly Change[], from: number, to: number): Parts {
  const parts: Parts[] = []
  let at = from
  for (const change of changes) {
    parts.push(old.slice(at, change.from), change.parts)
    at = change.to
  }
  return [...parts, old.slice(at, to)].flat()
}

// What both wrote alike, at the beginning and at the end, stands there once.
export function onceAlike(
  one: Parts,
  other: Parts,
  isEnough: (alike: Parts) => boolean,
  different: (one: Parts, other: Parts) => Parts,
): Parts {
  const lengthAlike = (mine: Parts, theirs: Parts) => {
    let length = 0
    while (length < mine.length && mine[length] === theirs[length]) length += 1
    return isEnough(mine.slice(0, length)) ? length : 0
  }
  const start = lengthAlike(one, other)
  const [mine, theirs] = [one.slice(start), other.slice(start)]
  const end = lengthAlike(mine.toReversed(), theirs.toReversed())
  return [
    ...one.slice(0, start),
    ...different(mine.slice(0, mine.length - end), theirs.slice(0, theirs.length - end)),
    ...mine.slice(mine.length - end),
  ]
}
