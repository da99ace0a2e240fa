import { heirOf, wordsOf } from './changed-parts'
import { elementOf } from './html-parts'
import { placesOfSingle } from './long-differences'
import type { Change, Parts } from './merge-lists'

// A part that one has moved while the other wrote in it, or moved it as well, stands once: where it
// was moved to, with all that was written in it.
export function followMoves(
  old: Parts,
  sides: readonly [Change[], Change[]],
  inside: (base: string, one: string, other: string) => string,
): void {
  const [mine, theirs] = sides.map(changes => findPlaces(old, changes)) as [FindPlace, FindPlace]
  const single = placesOfSingle(old)
  old.forEach((part, index) => {
    const one = mine(index)
    const other = one && theirs(index)
    if (!one || !other || !(one.isMoved || other.isMoved)) return
    // Each can have written a line of code that is like the old one.
    if (one.isMoved && other.isMoved && (isLine(part) || !single.has(part))) return
    const [kept, left] = [one, other].sort(byPlace) as [Place, Place]
    const [text, more] = [kept, left].map(({ change, at }) => change.parts[at]) as [string, string]
    kept.change.parts[kept.at] = inside(part, text, more)
    left.change.parts[left.at] = GONE
    // What else was written there came after it, and replaces nothing.
    if (!left.isMoved) left.change.from = left.change.to
  })
  for (const changes of sides) {
    for (const change of changes) change.parts = change.parts.filter(part => part !== GONE)
    const isLeft = ({ from, to, parts }: Change) => from < to || parts.length > 0
    changes.splice(0, changes.length, ...changes.filter(isLeft))
  }
}

const GONE = ''

// What one has made of an old part.
interface Place {
  change: Change
  at: number
  isMoved: boolean
  // All that was written there, which tells two devices alike whose place it is.
  around: string
}

// Null: it is as it was, or gone, or nobody can tell.
type FindPlace = (index: number) => Place | null

function findPlaces(old: Parts, changes: readonly Change[]): FindPlace {
  const owners: Change[] = []
  const written = new Map<string, Omit<Place, 'isMoved'>>()
  for (const change of changes) {
    for (let index = change.from; index < change.to; index++) owners[index] = change
    const around = change.parts.join('')
    for (const [at, part] of change.parts.entries()) {
      written.set(contentOf(part), { change, at, around })
    }
  }
  // To look for one that was also written in.
  const isShort = old.length * written.size < MAX_PAIRS
  return index => {
    const own = owners[index]
    const part = old[index] as string
    if (!own || !/[\p{L}\p{N}]/u.test(part)) return null
    const same = written.get(contentOf(part))
    if (same) return { ...same, isMoved: same.change !== own }
    const heir = own.to - own.from === 1 ? heirOf(part, own.parts) : null
    if (heir !== null) return { change: own, at: heir, isMoved: false, around: '' }
    const grown = isShort ? [...written].filter(([content]) => hasGrown(part, content)) : []
    const [only] = grown
    return only && grown.length === 1 ? { ...only[1], isMoved: true } : null
  }
}

const MAX_PAIRS = 2500

function byPlace(one: Place, other: Place): number {
  return (
    Number(other.isMoved) - Number(one.isMoved) ||
    one.change.from - other.change.from ||
    // Where nothing has to go for it.
    one.change.to - other.change.to ||
    (one.around < other.around ? -1 : 1)
  )
}

// Whether all that it said is still said, with not much more.
function hasGrown(old: string, now: string): boolean {
  if (isLine(old)) return false
  const [known, words] = [old, now].map(part => wordsOf(part.replace(/<[^<>]*>/g, ' ').trim()))
  if (!known || !words || words.length > 2 * known.length) return false
  let found = 0
  for (const word of words) if (word === known[found]) found += 1
  return found === known.length
}

function isLine(part: string): boolean {
  return part.endsWith('\n')
}

function contentOf(part: string): string {
  return elementOf(part)?.content ?? part
}
