// Two lists that both went on from a third one become one, as by diff3.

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

interface Rules {
  // What both wrote alike stands there once if it is as much as that.
  isEnough: (alike: Parts) => boolean
  // Whether what both began alike can go on like this.
  canPart: (one: Parts, other: Parts) => boolean
  // Asked where both changed something.
  different: (old: Parts, one: Parts, other: Parts) => Parts
}

// Where only one of them changed something, that holds.
export function mergeSequences(old: Parts, changes: Changes, rules: Rules): string[] {
  const merged: Parts[] = []
  let at = 0
  for (const { from, to, sides } of places(changes, rules)) {
    merged.push(old.slice(at, from))
    const [mine, theirs] = sides.map(side => applied(old, side, from, to)) as [Parts, Parts]
    if (sides[0].length === 0) merged.push(theirs)
    else if (sides[1].length === 0) merged.push(mine)
    else merged.push(onceAlike(old.slice(from, to), mine, theirs, rules))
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
function places(changes: Changes, rules: Rules): Place[] {
  const found: Place[] = []
  const all = changes
    .flatMap((list, side) => list.map(change => ({ change, side })))
    .sort((one, next) => one.change.from - next.change.from || one.change.to - next.change.to)
  for (const { change, side } of all) {
    const last = found.at(-1)
    const meets =
      last &&
      (change.from < last.to ||
        (change.from === last.from && change.to === last.to) ||
        (change.from === last.to && isSaidBeside(change, last.sides[1 - side]?.at(-1), rules)))
    const place: Place = meets ? last : { from: change.from, to: change.to, sides: [[], []] }
    if (!meets) found.push(place)
    place.to = Math.max(place.to, change.to)
    place.sides[side]?.push(change)
  }
  return found
}

// Both sides wrote the same, but one of them beside an old part that the other replaced.
function isSaidBeside(change: Change, before: Change | undefined, { isEnough }: Rules): boolean {
  if (!before) return false
  const [one, other] = [before.parts, change.parts]
  // All that somebody has put there is enough, too.
  const isAlike = (added: Parts, parts: Parts) =>
    lengthAlike(added, parts, alike => alike.length === added.length || isEnough(alike)) > 0
  const isBegunAlike = before.from === before.to && isAlike(one, other)
  const isEndedAlike = change.from === change.to && isAlike(other.toReversed(), one.toReversed())
  return isBegunAlike || isEndedAlike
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
function onceAlike(old: Parts, one: Parts, other: Parts, rules: Rules): Parts {
  const { canPart, different, isEnough } = rules
  const start = lengthAlike(one, other, isEnough)
  const [mine, theirs] = [one.slice(start), other.slice(start)]
  const end = lengthAlike(mine.toReversed(), theirs.toReversed(), isEnough)
  const left = [mine, theirs].map(parts => parts.slice(0, parts.length - end)) as [
    string[],
    string[],
  ]
  const isParted = start + end > 0 && left.every(parts => parts.length > 0)
  if (isParted && old.length === 0 && !canPart(...left)) throw new Unmergeable()
  return [...one.slice(0, start), ...different(old, ...left), ...mine.slice(mine.length - end)]
}

function lengthAlike(one: Parts, other: Parts, isEnough: Rules['isEnough']): number {
  let length = 0
  while (length < one.length && one[length] === other[length]) length += 1
  return length > 0 && isEnough(one.slice(0, length)) ? length : 0
}
