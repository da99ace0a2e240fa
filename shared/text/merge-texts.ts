import { changedParts, isWrittenAnew, nearestHeir, wordsOf } from './changed-parts'
import { withEditsFromTheStart } from './edited-lines'
import { followMoves } from './follow-moves'
import { type Element, elementOf, isEvenTable, partsOf, widthOfTable } from './html-parts'
import { endOfTag, nameOfTag } from './html-tags'
import { KEPT_BLANKS } from './kept-blanks'
import { readLine, textOf, writeLine } from './line-words'
import { type Change, MAX_CELLS, mergeLists, type Parts, Unmergeable } from './merge-lists'
import { mergeTags } from './merge-tags'
import { hasTrait } from './merge-traits'
import { mergeWords } from './merge-words'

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
  if (one === other || other === base) return one
  if (one === base) return other
  if (format === 'text') return unlessUnmergeable(() => mergeLines(base, one, other))
  const texts = [base, one, other] as const
  const edited = withEditsFromTheStart(texts)
  const whole = unlessUnmergeable(() => mergePages(...texts))
  const followed = edited && unlessUnmergeable(() => mergePages(...edited))
  // Both results hold every word, and the longer one some of them twice.
  if (whole === null || followed === null) return whole ?? followed
  return followed.length < whole.length ? followed : whole
}

function unlessUnmergeable(merge: () => string | null): string | null {
  try {
    return merge()
  } catch (error) {
    if (error instanceof Unmergeable) return null
    throw error
  }
}

function mergePages(base: string, one: string, other: string): string {
  // A page from elsewhere that holds nothing but words.
  const line = mergeMarked(base, one, other)
  if (line) return writeLine(line)
  const html = merged(readParts(base), readParts(one), readParts(other), mergeElements).join('')
  // Where the editor keeps no empty lines.
  return html.replace(/(?<=<\/(?:p|h[1-3]|ul|ol|blockquote)>)(?:<p><br><\/p>)+$/, '')
}

function mergeLines(base: string, one: string, other: string): string {
  // The last line ends like the others meanwhile.
  const linesOf = (text: string) => `${text}\n`.match(/[^\n]*\n/g) ?? []
  return merged(linesOf(base), linesOf(one), linesOf(other), mergeLine).join('').slice(0, -1)
}

// Longer ones would make a save wait.
const MAX_LINE = 100_000

function mergeLine(base: string, one: string, other: string): string {
  if (base.length > MAX_LINE) throw new Unmergeable()
  const read = (line: string) => wordsOf(line).map(word => `${word}\0`)
  return mergeWords(read(base), read(one), read(other)).map(textOf).join('')
}

// Null: there are blocks in it.
function mergeMarked(base: string, one: string, other: string): string[] | null {
  const [old, mine, theirs] = [base, one, other].map(readLine)
  if (!old || !mine || !theirs) return null
  if (base.length > MAX_LINE) throw new Unmergeable()
  return mergeWords(old, mine, theirs)
}

function readParts(html: string): string[] {
  const parts = partsOf(html)
  if (!parts) throw new Unmergeable()
  return parts
}

// Of a part that both changed.
type Inside = (base: string, one: string, other: string) => string

function merged(old: Parts, one: Parts, other: Parts, inside: Inside): string[] {
  const changes = [changesIn(old, one), changesIn(old, other)] as const
  followMoves(old, changes, inside)
  const parts = mergeLists(old, changes, {
    isEnough: () => true,
    different: (gone, mine, theirs) => different(gone, mine, theirs, inside),
  })
  // Of two that were alike each can have deleted another one, or written something else there. Both
  // wanted to keep one.
  const [mine, theirs] = changes.map(each => deletedBy(each, old)) as [Parts, Parts]
  const [left, ...wanted] = [parts, theirs, one, other].map(list => new Set(list))
  const isLost = (part: string) => wanted.every(each => each.has(part)) && !left?.has(part)
  if (mine.some(part => !isBlank(part) && isLost(part))) throw new Unmergeable()
  return parts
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
  return found.flatMap(change => replaced(old, change))
}

// Sentences of which next to nothing is left were deleted, and others written. A few words, or a
// line of code, can be the same thing said anew.
function replaced(old: Parts, change: Change): Change[] {
  const { from, to, parts } = change
  const gone = old.slice(from, to)
  if (parts.length === 0 || gone.length === 0) return [change]
  if (![...gone, ...parts].every(isSentence) || !isWrittenAnew(gone, parts)) return [change]
  const deleted = gone.map((_, at) => ({ from: from + at, to: from + at + 1, parts: [] }))
  return [...deleted, { from: to, to, parts }]
}

function isSentence(part: string): boolean {
  const words = part.replace(/<[^<>]*>/g, ' ').match(/\p{L}+/gu) ?? []
  return part.startsWith('<') && words.length > 3
}

function different(old: Parts, one: Parts, other: Parts, inside: Inside): Parts {
  // Whoever wrote on in it didn't know that it was deleted.
  if (one.length === 0 || other.length === 0) return [...one, ...other]
  if (old.every(isBlank)) return both(one, other)
  const [part, ...more] = old
  if (part === undefined || more.length > 0) {
    if (old.length !== one.length || old.length !== other.length) throw new Unmergeable()
    return old.map((each, at) => inside(each, one[at] as string, other[at] as string))
  }
  // Parts were added before and after it.
  const [mine, theirs] = [nearestHeir(part, one), nearestHeir(part, other)]
  return [
    ...both(one.slice(0, mine), other.slice(0, theirs)),
    inside(part, one[mine] as string, other[theirs] as string),
    ...both(one.slice(mine + 1), other.slice(theirs + 1)),
  ]
}

function both(one: Parts, other: Parts): Parts {
  return one.join('') < other.join('') ? [...one, ...other] : [...other, ...one]
}

function isBlank(part: string): boolean {
  return part === '<p><br></p>' || part === '\n'
}

function mergeElements(base: string, one: string, other: string): string {
  if (one === other || other === base) return one
  if (one === base) return other
  const [mine, theirs] = [one, other].map(wholeElementOf)
  if (!mine || !theirs) throw new Unmergeable()
  // Both wrote words below a picture that had none.
  const old = base === '' ? { ...mine, content: '' } : wholeElementOf(base)
  if (!old || kindOf(old) !== kindOf(mine) || kindOf(old) !== kindOf(theirs)) {
    throw new Unmergeable()
  }
  const frame = mergeTags(old, mine, theirs, old.content)
  const content = mergeContents(frame, old.content, mine.content, theirs.content)
  const open = mergeTags(old, mine, theirs, content)
  if (open.startsWith('<table')) {
    // A sum belongs to the third column, say.
    const isOther = open !== old.open && !hasSameColumns(base, one, other)
    // One has moved the row that was the other's head.
    const hasHead = /^<tbody><tr[^>]*><th/.test(content)
    if (isOther || open.includes(' data-header-row') !== hasHead) throw new Unmergeable()
  }
  return open + content + (mine.close && `</${nameOfTag(open, 0)}>`)
}

// A picture is its tag.
function wholeElementOf(part: string): Element | null {
  const isTag = part.startsWith('<') && endOfTag(part, 0) === part.length
  return isTag ? { open: part, content: '', close: '' } : elementOf(part)
}

// One can have made a heading of a line while the other wrote in it.
function kindOf({ close, open }: Element): string {
  return close === '' ? (nameOfTag(open, 0) ?? '') : close.replace(/^<\/h[1-6]>$/, '</p>')
}

function hasSameColumns(...tables: string[]): boolean {
  const widths = tables.map(widthOfTable)
  return widths.every(width => width === widths[0])
}

function mergeContents(open: string, base: string, one: string, other: string): string {
  if (one === other || other === base) return one
  if (one === base) return other
  if (hasTrait(open, 'plain')) return mergeLines(base, one, other)
  const line = mergeMarked(base, one, other)
  if (line) {
    const isEmpty = line.every(word => /^(?:<br>|\s*)\0/.test(word) && !word.includes(KEPT_BLANKS))
    return open.startsWith('<p') && isEmpty ? '<br>' : writeLine(line)
  }
  const parts = [base, one, other].map(readParts) as [string[], string[], string[]]
  return (hasTrait(open, 'flows') ? mergeBlocks : mergeFrame)(open, ...parts).join('')
}

function mergeBlocks(open: string, old: Parts, one: Parts, other: Parts): Parts {
  const parts = merged(old, one, other, mergeElements)
  // Each of them deleted what the other kept.
  if (parts.length === 0) throw new Unmergeable()
  const isTorn = open.startsWith('<li') && !/^<(?:p|input)[ >]/.test(parts[0] as string)
  const isUneven = open.startsWith('<tbody') && !isEvenTable(parts)
  if (isTorn || (isUneven && isEvenTable(one) && isEvenTable(other))) throw new Unmergeable()
  return parts
}

// Here each part has its place: the cells of a row, a picture and the words below it.
function mergeFrame(open: string, old: Parts, one: Parts, other: Parts): Parts {
  const isFull = old.length === one.length && old.length === other.length
  if (!isFull && !hasTrait(open, 'grows')) throw new Unmergeable()
  const longest = Math.max(old.length, one.length, other.length)
  return Array.from({ length: longest }, (_, at) =>
    mergeElements(old[at] ?? '', one[at] ?? '', other[at] ?? ''),
  )
}
