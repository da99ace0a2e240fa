import { changedParts, heirOf, isWhole, wordsOf } from './changed-parts'
import { commonEnds } from './common-ends'
import { endOfTag, nameOfTag, VOID_TAGS } from './html-tags'

// Two texts that were written at once, both from a third one: what each of them changed there goes
// into one text. Paragraphs count as a whole, and where both changed the same one, its words do.
// Which of the two comes first makes no difference, so that two devices get the same.

// Null: both changed the same words, or that can't be told.
export function mergeTexts(
  base: string,
  one: string,
  other: string,
  format: 'html' | 'text',
): string | null {
  const split = format === 'html' ? partsOf : linesOf
  try {
    return merged(base, one, other, split)
  } catch (error) {
    if (error instanceof Unmergeable) return null
    throw error
  }
}

class Unmergeable extends Error {}

// An element, a word, a blank.
type Parts = readonly string[]
type Split = (text: string) => string[]

const MAX_CELLS = 4_000_000

function merged(base: string, one: string, other: string, split: Split): string {
  if (one === other || other === base) return one
  if (one === base) return other
  const old = split(base)
  const changes = [changesBetween(old, split(one)), changesBetween(old, split(other))] as const
  let text = ''
  let at = 0
  for (const { from, to, sides } of places(changes)) {
    text += old.slice(at, from).join('')
    const [mine, theirs] = sides.map(side => applied(old, side, from, to)) as [string[], string[]]
    const [isMine, isTheirs] = sides.map(side => side.length > 0)
    if (isMine && isTheirs) text += settled(old.slice(from, to), mine, theirs, split)
    else text += (isMine ? mine : theirs).join('')
    at = to
  }
  return text + old.slice(at).join('')
}

// Instead of the old parts from `from` to before `to`.
interface Change {
  from: number
  to: number
  parts: string[]
}

function changesBetween(old: Parts, now: Parts): Change[] {
  const changes = changedParts(old, now, MAX_CELLS)
  if (!changes) throw new Unmergeable()
  const found: Change[] = []
  for (const { from, to, start, end } of changes) {
    const parts = now.slice(start, end)
    const last = found.at(-1)
    // Whoever wrote on in a paragraph, and one more behind it, wants them together.
    if (from === to && last?.to === from) last.parts.push(...parts)
    else found.push({ from, to, parts })
  }
  return found
}

interface Place {
  from: number
  to: number
  sides: [Change[], Change[]]
}

// Changes of both sides that meet are one place.
function places(changes: readonly [Change[], Change[]]): Place[] {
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

function applied(old: Parts, changes: readonly Change[], from: number, to: number): string[] {
  const parts: string[] = []
  let at = from
  for (const change of changes) {
    parts.push(...old.slice(at, change.from), ...change.parts)
    at = change.to
  }
  return [...parts, ...old.slice(at, to)]
}

// Where both changed something. What both wrote alike stands there once.
function settled(old: Parts, one: Parts, other: Parts, split: Split): string {
  const start = lengthAlike(one, other)
  const [mine, theirs] = [one.slice(start), other.slice(start)]
  const end = lengthAlike(mine.toReversed(), theirs.toReversed())
  return [
    ...one.slice(0, start),
    different(old, mine.slice(0, mine.length - end), theirs.slice(0, theirs.length - end), split),
    ...mine.slice(mine.length - end),
  ].join('')
}

// Two lists that go on with "and" are two lists.
function lengthAlike(one: Parts, other: Parts): number {
  let length = 0
  while (length < one.length && one[length] === other[length]) length += 1
  const alike = one.slice(0, length)
  const words = alike.filter(part => /^[\p{L}\p{N}]/u.test(part))
  return alike.some(isWhole) || words.length > 1 ? length : 0
}

function different(old: Parts, one: Parts, other: Parts, split: Split): string {
  // Whoever wrote on in it didn't know that it was deleted.
  if (one.length === 0 || other.length === 0) return [...one, ...other].join('')
  if (old.every(isBlank)) return both(one.join(''), other.join(''))
  const [part, ...more] = old
  if (part === undefined || more.length > 0) {
    if (old.length !== one.length || old.length !== other.length) throw new Unmergeable()
    return old.map((each, at) => inside(each, one[at] ?? '', other[at] ?? '', split)).join('')
  }
  // Parts were added before and after it.
  const [mine, theirs] = [heirOf(part, one) ?? 0, heirOf(part, other) ?? 0]
  return [
    both(one.slice(0, mine).join(''), other.slice(0, theirs).join('')),
    inside(part, one[mine] ?? '', other[theirs] ?? '', split),
    both(one.slice(mine + 1).join(''), other.slice(theirs + 1).join('')),
  ].join('')
}

function both(one: string, other: string): string {
  if (goesOn(other, one)) return one
  if (goesOn(one, other)) return other
  const [first, last] = one < other ? [one, other] : [other, one]
  const isGlued = /[\p{L}\p{N}]$/u.test(first) && /^[\p{L}\p{N}]/u.test(last)
  return isGlued ? `${first} ${last}` : first + last
}

function inside(base: string, one: string, other: string, split: Split): string {
  if (split === linesOf) return merged(base, one, other, wordsOf)
  if (one === other || other === base) return one
  if (one === base) return other
  const [old, mine, theirs] = [opened(base), opened(one), opened(other)]
  if (!old || !mine || !theirs) return mergedWord(base, one, other)
  const outside = [old, mine, theirs].map(({ open, close }) => [open, close] as const)
  const [open, close] = tagOf(...(outside as [Tag, Tag, Tag]))
  return open + merged(old.content, mine.content, theirs.content, split) + close
}

// The same, written on. Another digit makes another number.
function goesOn(text: string, longer: string): boolean {
  return longer.startsWith(text) && (text === longer || !/\d$/.test(text))
}

function mergedWord(base: string, one: string, other: string): string {
  if (![base, one, other].every(word => /^\p{L}+$/u.test(word))) throw new Unmergeable()
  // Half typed on one side.
  if (one.startsWith(other)) return one
  if (other.startsWith(one)) return other
  const [first, last] = [one, other]
    .map(word => {
      const { start, end } = commonEnds(base, word)
      return { start, to: base.length - end, letters: word.slice(start, word.length - end) }
    })
    .sort((mine, theirs) => mine.start - theirs.start || mine.to - theirs.to)
  if (!first || !last || last.start < first.to || last.start === first.start)
    throw new Unmergeable()
  return [
    base.slice(0, first.start) + first.letters,
    base.slice(first.to, last.start) + last.letters,
    base.slice(last.to),
  ].join('')
}

type Tag = readonly [open: string, close: string]

// One can have made a heading of it, or ticked it, while the other wrote.
function tagOf(old: Tag, one: Tag, other: Tag): Tag {
  const kindOf = ([, close]: Tag) => close.replace(/^<\/h[1-6]>$/, '</p>')
  const isSameKind = kindOf(old) === kindOf(one) && kindOf(old) === kindOf(other)
  if (isSameKind && (one[0] === other[0] || other[0] === old[0])) return one
  if (isSameKind && one[0] === old[0]) return other
  throw new Unmergeable()
}

function isBlank(part: string): boolean {
  return /^(<p>)?(<br>)?(<\/p>)?$/.test(part)
}

function opened(part: string): { open: string; content: string; close: string } | null {
  const start = part.startsWith('<') ? endOfTag(part, 0) : -1
  const end = part.lastIndexOf('</')
  if (start < 0 || end < start) return null
  return { open: part.slice(0, start), content: part.slice(start, end), close: part.slice(end) }
}

function linesOf(text: string): string[] {
  return text.match(/[^\n]*\n|[^\n]+/g) ?? []
}

// What stands at the top of a piece of HTML.
function partsOf(html: string): string[] {
  const parts: string[] = []
  for (let at = 0; at < html.length; ) {
    const open = html.indexOf('<', at)
    const textEnd = open < 0 ? html.length : open
    parts.push(...wordsOf(html.slice(at, textEnd)))
    if (open < 0) break
    at = endOfElement(html, open)
    parts.push(html.slice(open, at))
  }
  return parts
}

function endOfElement(html: string, open: number): number {
  let depth = 0
  for (let tag = open; tag >= 0; ) {
    const end = endOfTag(html, tag)
    if (end < 0) break
    if (html[tag + 1] === '/') depth -= 1
    else if (!VOID_TAGS.has(nameOfTag(html, tag) ?? 'br')) depth += 1
    if (depth <= 0) return end
    tag = html.indexOf('<', end)
  }
  throw new Unmergeable()
}
