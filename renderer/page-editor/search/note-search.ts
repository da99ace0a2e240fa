import { SearchQuery } from '@codemirror/search'
import { Text } from '@codemirror/state'
import type { Node } from 'prosemirror-model'
import type { Transaction } from 'prosemirror-state'
import { SEARCH_COUNT_CAP } from '../../../shared/limits'
import { foldLetters } from '../../../shared/text/fold-letters'
import { typedText } from '../../../shared/text/hidden-signs'
import { partedLike } from '../../../shared/text/parted-thousands'
import { readBlockText, replaceInBlockText, type TextRange } from './block-texts'
import type { DrawnText } from './drawn-texts'

// Finds text in a page. Each block is searched for itself, with the rules by which text
// pages are searched too.

export interface NoteSearchFlags {
  caseSensitive: boolean
  regexp: boolean
  wholeWord: boolean
  // Else `\n` is a line break, and `\t` a tab.
  literal?: boolean
}

export const NO_SEARCH_FLAGS: NoteSearchFlags = {
  caseSensitive: false,
  regexp: false,
  wholeWord: false,
}

export interface NoteMatch extends TextRange {
  // A place in the text that a block keeps for itself: `from` and `to` are the block's.
  inBlock?: TextRange
  // Of a text that isn't the page's.
  drawn?: Range
  textBeside(): readonly [before: string, behind: string]
}

export interface NoteSearchOutcome {
  matches: readonly NoteMatch[]
  capped: boolean
  invalid: boolean
  // Nobody would wait for the end.
  tooLong?: true
  // A plain text can stand for what is sought.
  replaceable: boolean
  // Found too, but left out where one replaces: the names of files, words that are half bold, rows
  // that a filter hides.
  others: number
}

export const NOTHING_SOUGHT: NoteSearchOutcome = {
  matches: [],
  capped: false,
  invalid: false,
  replaceable: true,
  others: 0,
}

export const SOUGHT_TOO_LONG: NoteSearchOutcome = {
  ...NOTHING_SOUGHT,
  tooLong: true,
  replaceable: false,
}

interface SearchBlock {
  pos: number
  // None: the text is drawn there alone.
  node?: Node
  rangeOf?: DrawnText['rangeOf']
  text: Text
  // The same by the keys of a keyboard: without marks on letters, all quotes alike.
  plain: Text
  // The places of the signs that the text here lacks.
  hidden: readonly number[]
  // The block keeps its text for itself.
  isApart: boolean
  // Not to be replaced.
  isFixed: boolean
}

const blocksOfDoc = new WeakMap<Node, SearchBlock[]>()

function searchBlocks(doc: Node): SearchBlock[] {
  const known = blocksOfDoc.get(doc)
  if (known) return known
  const blocks: SearchBlock[] = []
  // A text from elsewhere changes without the page.
  let hasFixed = false
  doc.descendants((node, pos) => {
    const own = readBlockText(node)
    if (own) {
      hasFixed ||= own.isFixed
      blocks.push({ pos, node, ...searchedText(own.text), isApart: true, isFixed: own.isFixed })
    }
    if (!node.isTextblock) return true
    // A letter for each position, so that a place in the text is one in the page.
    const text = node.textBetween(0, node.content.size, null, leaf =>
      leaf.type.name === 'hard_break' ? '\n' : '\ufffc',
    )
    if (text) blocks.push({ pos, node, ...searchedText(text), isApart: false, isFixed: false })
    return false
  })
  if (!hasFixed) blocksOfDoc.set(doc, blocks)
  return blocks
}

export const searchedTexts = (doc: Node, drawn: readonly DrawnText[]): string[] =>
  [...searchBlocks(doc), ...drawn].map(({ text }) => text.toString())

function searchedText(text: string): Pick<SearchBlock, 'text' | 'plain' | 'hidden'> {
  const { typed, hidden } = typedText(text)
  const lines = Text.of(typed.split('\n'))
  return { text: lines, plain: rewritten(lines, asRead), hidden }
}

function rewritten(lines: Text, write: (text: string) => string): Text {
  const text = lines.toString()
  const next = write(text)
  return next === text ? lines : Text.of(next.split('\n'))
}

// "cafe" finds "café", and the quotes of a keyboard all others. Each stays one sign, in its place.
function asRead(text: string): string {
  return foldLetters(text)
    .replace(/[«»\u201c-\u201f]/g, '"')
    .replace(/[ʼ\u2018-\u201b]/g, "'")
}

export function searchNote(
  doc: Node,
  typed: string,
  flags: NoteSearchFlags,
  cap = SEARCH_COUNT_CAP,
  // Whoever replaces means what he has typed, and only what can be replaced.
  isReading = true,
  drawn: readonly DrawnText[] = [],
): NoteSearchOutcome {
  const isPlain = isReading && !flags.caseSensitive && !flags.regexp
  const { typed: written } = typedText(typed)
  const read = asRead(written)
  const parted = partedLike(read)
  const search = isPlain ? parted(read) : written
  if (search === '') return NOTHING_SOUGHT
  const query = new SearchQuery({ search, ...flags })
  if (!query.valid) return { ...NOTHING_SOUGHT, invalid: true, replaceable: false }
  const matches: NoteMatch[] = []
  let hasEmpty = false
  let others = 0
  for (const block of withDrawn(searchBlocks(doc), drawn)) {
    const { pos, node, rangeOf, text, plain, hidden, isApart, isFixed } = block
    const cursor = query.getCursor(isPlain ? rewritten(plain, parted) : text)
    for (let hit = cursor.next(); !hit.done; hit = cursor.next()) {
      // To the cursor й is и with a mark, and "мои" stands in "мой".
      if ('precise' in hit.value && !hit.value.precise) continue
      const { from: start, to: end } = hit.value
      const from = placeAmong(hidden, start)
      const to = placeAmong(hidden, end)
      if (from === to) {
        hasEmpty = true
        continue
      }
      // Half bold and half not: a plain text can't say what it becomes.
      const run = isApart ? null : node?.childAfter(from)
      const isHalf = run && run.offset + (run.node?.nodeSize ?? 0) < to
      if (!isReading && (isFixed || isHalf)) {
        others += 1
        continue
      }
      if (matches.length >= cap)
        return { matches, capped: true, invalid: false, replaceable: false, others }
      const textBeside = () =>
        [text.sliceString(Math.max(0, start - 2), start), text.sliceString(end, end + 2)] as const
      matches.push(
        isApart
          ? {
              from: pos,
              to: pos + (node?.nodeSize ?? 0),
              inBlock: { from, to },
              ...(rangeOf && { drawn: rangeOf({ from, to }) }),
              textBeside,
            }
          : { from: pos + 1 + from, to: pos + 1 + to, textBeside },
      )
    }
  }
  const invalid = hasEmpty && matches.length === 0
  return { matches, capped: false, invalid, replaceable: !flags.regexp, others }
}

function withDrawn(blocks: SearchBlock[], drawn: readonly DrawnText[]): SearchBlock[] {
  if (drawn.length === 0) return blocks
  const others = drawn.map(({ text, ...place }) => ({
    ...place,
    ...searchedText(text),
    isApart: true,
    isFixed: true,
  }))
  return [...blocks, ...others].sort((a, b) => a.pos - b.pos)
}

function placeAmong(hidden: readonly number[], found: number): number {
  let place = found
  for (const sign of hidden) {
    if (sign > place) break
    place += 1
  }
  return place
}

// From the last to the first: the others keep their places.
export function replaceMatches(
  tr: Transaction,
  matches: readonly NoteMatch[],
  replacement: string,
): Transaction {
  for (const { from, to, inBlock } of [...matches].reverse()) {
    // The new words are what the old ones were: bold, or a link.
    const { marks } = tr.doc.nodeAt(from) ?? {}
    if (inBlock) replaceInBlockText(tr, from, inBlock, replacement)
    else if (replacement) tr.replaceWith(from, to, tr.doc.type.schema.text(replacement, marks))
    else tr.delete(from, to)
  }
  return tr
}
