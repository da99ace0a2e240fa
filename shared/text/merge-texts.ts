import { commonEnds } from './common-ends'
import { type Step, stepsBetween } from './common-order'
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
const MAX_PAIRS = 2500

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
  const steps = stepsBetween(old, now, MAX_CELLS)
  if (!steps) throw new Unmergeable()
  const changes: Change[] = []
  let [i, j] = [0, 0]
  let before: Step = 'equal'
  for (const step of steps) {
    if (step !== 'equal' && before === 'equal') changes.push({ from: i, to: i, parts: [] })
    const change = changes.at(-1) as Change
    if (step === 'insert') change.parts.push(now[j] as string)
    if (step !== 'insert') i += 1
    if (step !== 'delete') j += 1
    if (step === 'delete') change.to = i
    before = step
  }
  return changes.flatMap(change => apart(old, change))
}

// Neighbours that were all changed. What was made of each of them is a change of its own.
function apart(old: Parts, { from, to, parts }: Change): Change[] {
  const isLong = (to - from) * parts.length > MAX_PAIRS
  if (to - from < 2 || isLong || !parts.some(isWhole)) return [{ from, to, parts }]
  const changes: Change[] = []
  let [at, next] = [from, 0]
  const untilHere = (i: number, j: number) => {
    if (i > at || j > next) changes.push({ from: at, to: i, parts: parts.slice(next, j) })
  }
  for (let i = from; i < to; i++) {
    const heir = heirOf(old[i] as string, parts.slice(next))
    if (!heir) continue
    const j = next + heir.at
    untilHere(i, j)
    changes.push({ from: i, to: i + 1, parts: parts.slice(j, j + 1) })
    at = i + 1
    next = j + 1
  }
  untilHere(to, parts.length)
  return changes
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

// Where both changed something.
function settled(old: Parts, one: Parts, other: Parts, split: Split): string {
  let [start, end] = [0, 0]
  const shorter = Math.min(one.length, other.length)
  const isSame = (at: number) => one.at(at) === other.at(at) && isWhole(one.at(at) ?? '')
  while (start < shorter && isSame(start)) start += 1
  while (end < shorter - start && isSame(-1 - end)) end += 1
  const [before, after] = [one.slice(0, start), one.slice(one.length - end)]
  const [mine, theirs] = [one, other].map(parts => parts.slice(start, parts.length - end))
  return [...before, different(old, mine as Parts, theirs as Parts, split), ...after].join('')
}

// Two words with the same blank before them are two words.
function isWhole(part: string): boolean {
  return part.startsWith('<') || part.endsWith('\n')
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
  const [mine, theirs] = [heirOf(part, one)?.at ?? 0, heirOf(part, other)?.at ?? 0]
  return [
    both(one.slice(0, mine).join(''), other.slice(0, theirs).join('')),
    inside(part, one[mine] ?? '', other[theirs] ?? '', split),
    both(one.slice(mine + 1).join(''), other.slice(theirs + 1).join('')),
  ].join('')
}

function both(one: string, other: string): string {
  if (one === other) return one
  const [first, last] = one < other ? [one, other] : [other, one]
  const isGlued = /[\p{L}\p{N}]$/u.test(first) && /^[\p{L}\p{N}]/u.test(last)
  return isGlued ? `${first} ${last}` : first + last
}

// The one that was made of it.
function heirOf(part: string, parts: Parts): { at: number } | null {
  const likenesses = parts.map(each => likeness(part, each))
  const greatest = Math.max(...likenesses)
  return greatest > 1 / 3 ? { at: likenesses.indexOf(greatest) } : null
}

function likeness(one: string, other: string): number {
  const [old, now] = [one, other].map(part => part.replace(/<[^<>]*>/g, '')) as [string, string]
  const { start, end } = commonEnds(old, now)
  const words = new Set(wordsOf(now))
  const known = wordsOf(old).filter(word => words.has(word) && /\S/.test(word)).join('')
  return Math.max(start + end, known.length) / Math.max(old.length, 1)
}

function inside(base: string, one: string, other: string, split: Split): string {
  if (split === linesOf) return merged(base, one, other, wordsOf)
  if (one === other || other === base) return one
  if (one === base) return other
  const [old, mine, theirs] = [opened(base), opened(one), opened(other)]
  if (!old || !mine || !theirs) return longerWord(one, other)
  const outside = [old, mine, theirs].map(({ open, close }) => [open, close] as const)
  const [open, close] = tagOf(...(outside as [Tag, Tag, Tag]))
  return open + merged(old.content, mine.content, theirs.content, split) + close
}

// Half typed on one side.
function longerWord(one: string, other: string): string {
  if (one.startsWith(other)) return one
  if (other.startsWith(one)) return other
  throw new Unmergeable()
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

function wordsOf(text: string): string[] {
  return text.match(/&#?\w+;|[\p{L}\p{N}]+|\s+|./gu) ?? []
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
