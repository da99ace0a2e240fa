import { isSameValue } from '../lists/same-value'
import { changedLines } from './changed-lines'
import { changedParts, heirAmong, isWrittenAnew, wordsOf } from './changed-parts'
import { checkWords } from './check-words'
import { readLine, textOf } from './line-words'
import { type Change, MAX_CELLS, mergeSequences, type Parts, Unmergeable } from './merge-sequences'
import { mergeWords } from './merge-words'

// Lines of code or of a text page. Two equal ones can say different things: so each is known by its place.
export function mergeLines(base: string, one: string, other: string): string {
  return merged(linesOf(base), linesOf(one), linesOf(other)).join('').slice(0, -1)
}

// The last line ends like the others meanwhile.
function linesOf(text: string): Parts {
  return `${text}\n`.match(/[^\n]*\n/g) ?? []
}

// `base` with the lines that the older text has more than that, and both texts still have.
export function withStandingLines(older: string, base: string, one: string, other: string): string {
  const old = linesOf(older)
  const heirs = [one, other].map(text => heirsOf(old, linesOf(text)))
  const isStanding = (line: string, at: number) => {
    const now = heirs.map(each => each.get(at))
    // Two new lines can both begin like one that was deleted long ago.
    const isHeld = now.some(heir => heir && wordsOf(line).every(word => heir.includes(word)))
    return isHeld && !now.includes(undefined)
  }
  const lines = changesIn(old, linesOf(base)).reduceRight((now, { from, parts, to }) => {
    const standing = old.slice(from, to).filter((line, at) => isStanding(line, from + at))
    return now.toSpliced(from, to - from, ...standing, ...parts)
  }, old)
  return lines.join('').slice(0, -1)
}

// By their places. Those that are gone have none.
function heirsOf(old: Parts, now: Parts): ReadonlyMap<number, string> {
  const heirs = new Map(old.entries())
  for (const { from, parts, to } of changesIn(old, now)) {
    for (let at = from; at < to; at++) {
      const heir = heirAmong(old[at]!, parts)
      if (heir === null) heirs.delete(at)
      else heirs.set(at, parts[heir]!)
    }
  }
  return heirs
}

// Longer ones would make a save wait.
const MAX_LINE = 100_000

function mergeLine(base: string, one: string, other: string): string {
  if (base.length > MAX_LINE) throw new Unmergeable()
  const read = (line: string) => wordsOf(line).map(word => `${word}\0`)
  return mergeWords(read(base), read(one), read(other)).map(textOf).join('')
}

// Null: there are blocks in it.
export function mergeMarked(base: string, one: string, other: string): string[] | null {
  const [old, mine, theirs] = [base, one, other].map(readLine)
  if (!old || !mine || !theirs) return null
  if (base.length > MAX_LINE) throw new Unmergeable()
  return mergeWords(old, mine, theirs)
}

function merged(old: Parts, one: Parts, other: Parts): string[] {
  return changedApart(old, one, other) ?? changedBeside(old, one, other)
}

// As Git does it. Null: both have changed the same line, or lines beside each other.
function changedApart(old: Parts, one: Parts, other: Parts): string[] | null {
  const changes = [changedLines(old, one), changedLines(old, other)]
    .flat()
    .sort((mine, theirs) => mine.from - theirs.from || mine.to - theirs.to)
  const parts: Parts[] = []
  let last: Change | undefined
  for (const change of changes) {
    if (last && isSameValue(last, change)) continue
    if (last && change.from <= last.to) return null
    parts.push(old.slice(last?.to ?? 0, change.from), change.parts)
    last = change
  }
  const all = [...parts, old.slice(last?.to ?? 0)].flat()
  // A line of one word, as "end", can be another one.
  const isKnown = (line: string) =>
    old.includes(line) &&
    /\p{L}{2}/u.test(line) &&
    /[\p{L}\p{N}][^\p{L}\p{N}]+[\p{L}\p{N}]/u.test(line)
  if (doubledIn(all, one, other).some(isKnown)) throw new Unmergeable()
  return all
}

function changedBeside(old: Parts, one: Parts, other: Parts): string[] {
  const changes = [changesIn(old, one), changesIn(old, other)] as const
  const parts = mergeSequences(old, changes, {
    isEnough: () => true,
    canPart: () => true,
    different: (gone, mine, theirs) => {
      // One has moved the line that the other wrote in.
      const [mover, writer] = [mine, theirs].map(lines => lines.every(isBlank))
      const came = mover === writer ? [] : addedBy(changes[mover ? 0 : 1], old)
      if (!isWrittenAnew(gone.filter(hasWords), came)) throw new Unmergeable()
      return different(gone, mine, theirs)
    },
  })
  if (doubledIn(parts, one, other).length > 0) throw new Unmergeable()
  // Of two that were alike each can have deleted another one, or written something else there. Both
  // wanted to keep one.
  const [mine, theirs] = changes.map(each => deletedBy(each, old)) as [Parts, Parts]
  const [left, ...wanted] = [parts, theirs, one, other].map(list => new Set(list))
  const isLost = (part: string) => wanted.every(each => each.has(part)) && !left?.has(part)
  if (mine.some(part => !isBlank(part) && isLost(part))) throw new Unmergeable()
  const [before, first, last, now] = [old, one, other, parts].map(lines => lines.join(''))
  checkWords([before!, first!, last!, now!], 'text')
  return parts
}

// Each has put it elsewhere.
function doubledIn(parts: Parts, one: Parts, other: Parts): Parts {
  const counts = [one, other, parts].map(countsOf)
  return parts.filter(line => {
    const [mine = 0, theirs = 0, now = 0] = counts.map(each => each.get(line))
    return hasWords(line) && now > mine && now > theirs && mine > 0 && theirs > 0
  })
}

function hasWords(line: string): boolean {
  return /[\p{L}\p{N}]/u.test(line)
}

function addedBy(changes: readonly Change[], old: Parts): Parts {
  return changes.flatMap(({ from, parts, to }) => {
    const isNew = parts.length > to - from || isWrittenAnew(old.slice(from, to), parts)
    return isNew ? parts : []
  })
}

function countsOf(lines: Parts): ReadonlyMap<string, number> {
  const counts = new Map<string, number>()
  for (const line of lines) counts.set(line, (counts.get(line) ?? 0) + 1)
  return counts
}

function deletedBy(changes: readonly Change[], old: Parts): Parts {
  return changes.flatMap(({ from, to, parts }) => {
    const gone = old.slice(from, to)
    return parts.every(isBlank) || isWrittenAnew(gone, parts) ? gone : []
  })
}

function changesIn(old: Parts, now: Parts): Change[] {
  const changes = changedParts(old, now, MAX_CELLS)
  if (!changes) throw new Unmergeable()
  const found: Change[] = []
  for (const { from, to, start, end } of changes) {
    const parts = now.slice(start, end)
    const last = found.at(-1)
    // Whoever wrote on in a paragraph, and one more behind it, wants them together.
    if (from === to && last?.to === from) last.parts = [...last.parts, ...parts]
    else found.push({ from, to, parts })
  }
  return found
}

function different(old: Parts, one: Parts, other: Parts): Parts {
  const written = [one, other].filter(lines => !lines.every(isBlank))
  if (written.length < 2) {
    // Whoever wrote on in it didn't know that it was deleted.
    const known = new Set(old.filter(line => !isBlank(line)))
    return (written[0] ?? one).filter(line => !known.has(line))
  }
  if (old.every(isBlank)) return both(one, other)
  const [part, ...more] = old
  if (part === undefined || more.length > 0) {
    if (old.length !== one.length || old.length !== other.length) throw new Unmergeable()
    return old.map((each, at) => mergeLine(each, one[at] as string, other[at] as string))
  }
  // Lines were added before and after it.
  const [mine, theirs] = [one, other].map(lines => heirAmong(part, lines))
  // Nobody can have written in a line that isn't there any more.
  if (typeof mine !== 'number' || typeof theirs !== 'number') throw new Unmergeable()
  return [
    ...both(one.slice(0, mine), other.slice(0, theirs)),
    mergeLine(part, one[mine] as string, other[theirs] as string),
    ...both(one.slice(mine + 1), other.slice(theirs + 1)),
  ]
}

function both(one: Parts, other: Parts): Parts {
  return one.join('') < other.join('') ? [...one, ...other] : [...other, ...one]
}

function isBlank(part: string): boolean {
  return part === '\n'
}
