import { Fragment, type Node } from 'prosemirror-model'
import { canonicalizeNoteDocForPersist, keptCount } from '../../../shared/editor/canonical'
import { writeBlock } from '../../../shared/editor/write-html'
import type { NoteHistoryEntry, NoteHistoryState } from '../../workspace'
import { docReplaceRange } from '../core/replace-range'
import { stagesBetween } from '../core/separate-changes'
import { applied, type Change, currentDoc, type NoteHistoryLog, opposite } from './history-log'
import { behindOutsideChange } from './outside-change'
import { changesIn, replaced, stepsBetween } from './steps-between'

// A history is stored as the texts of its states. Steps between them lead back and forth in a page
// that others have changed since: the texts would take that away. Each is read when it is needed.

type ParseHtml = (html: string) => Node | null

// `html` and `doc`: the page that is shown. Null: nothing leads on from there.
export function logOfStored(
  { stack, pointer }: NoteHistoryState,
  html: string,
  doc: Node,
  parseHtml: ParseHtml,
): NoteHistoryLog | null {
  const isShown = (entry: NoteHistoryEntry | undefined) => entry?.html === html
  const known = isShown(stack[pointer]) ? pointer : stack.findLastIndex(isShown)
  if (known >= 0) return logAround(stack, known, doc)
  const left = parseHtml(stack[pointer]?.html ?? '')
  return left && behindChanges(readAll(logAround(stack, pointer, left), parseHtml), left, doc)
}

// Others have changed the page since it was left.
function behindChanges(log: NoteHistoryLog, left: Node, shown: Node): NoteHistoryLog | null {
  const stages = stagesBetween(left, shown)
  const last = stages.at(-1)?.doc ?? left
  // What is never stored, as the empty line in which somebody is.
  const unstored = { doc: shown, range: docReplaceRange(last, shown) }
  return behindOutsideChange(log, changesIn([...stages, unstored]), shown)
}

function logAround(stack: readonly NoteHistoryEntry[], at: number, doc: Node): NoteHistoryLog {
  const shown = stack[at]
  return {
    older: withoutRepeats(stack.slice(0, at).reverse(), shown).reverse(),
    baselineDoc: doc,
    baselineSelection: shown?.selection ?? null,
    groups: [],
    newer: withoutRepeats(stack.slice(at + 1), shown),
    position: 0,
  }
}

// A blank typed last, or an empty line at the end, makes a step of its own, but isn't stored: as
// texts both states are one, and a key that led from one to the other would do nothing.
function withoutRepeats(
  entries: readonly NoteHistoryEntry[],
  shown: NoteHistoryEntry | undefined,
): NoteHistoryEntry[] {
  return entries.filter(({ html }, at) => html !== (at > 0 ? entries[at - 1] : shown)?.html)
}

export function readAll(log: NoteHistoryLog, parseHtml: ParseHtml): NoteHistoryLog {
  let read = log
  while (read.older.length > 0) read = withOlder(read, parseHtml)
  while (read.newer.length > 0) read = withNewer(read, parseHtml)
  return read
}

// One that can't be read ends what is known.
export function withOlder(log: NoteHistoryLog, parseHtml: ParseHtml): NoteHistoryLog {
  const { older, baselineDoc, baselineSelection, groups, position } = log
  const entry = older.at(-1)
  const change = entry && changeTo(entry.html, baselineDoc, parseHtml)
  if (!change) return { ...log, older: [] }
  const selections = { selectionBefore: baselineSelection, selectionAfter: entry.selection }
  return {
    ...log,
    older: older.slice(0, -1),
    baselineDoc: change.doc,
    baselineSelection: entry.selection,
    groups: [opposite({ ...change, ...selections, key: null }), ...groups],
    position: position + 1,
  }
}

export function withNewer(log: NoteHistoryLog, parseHtml: ParseHtml): NoteHistoryLog {
  const { newer, baselineDoc, baselineSelection, groups } = log
  const [entry, ...others] = newer
  const last = groups.at(-1)
  const end = last ? currentDoc({ ...log, position: groups.length }) : baselineDoc
  const change = entry && end && changeTo(entry.html, end, parseHtml)
  if (!change) return { ...log, newer: [] }
  const { steps, inverted } = change
  const selectionBefore = last?.selectionAfter ?? baselineSelection
  const group = { steps, inverted, selectionBefore, selectionAfter: entry.selection, key: null }
  return { ...log, newer: others, groups: [...groups, group] }
}

// Fifty states of a long page differ in a few blocks: only these are read and compared.
function changeTo(html: string, doc: Node, parseHtml: ParseHtml): Change | null {
  const { first, last, text } = changedBlocks(html, doc)
  const start = doc.children.slice(0, first).reduce((size, block) => size + block.nodeSize, 0)
  const part = parseHtml(text)
  const old = doc.copy(Fragment.from(doc.children.slice(first, last)))
  const change = part && applied(doc, stepsBetween(old, part, start))
  if (change && canonicalizeNoteDocForPersist(change.doc) === html) return change
  const whole = parseHtml(html)
  const range = whole && docReplaceRange(doc, whole)
  return whole && applied(doc, range ? [replaced(whole, range)] : [])
}

// With a neighbour on each side: an empty line between two blocks counts, and one at the end doesn't.
function changedBlocks(html: string, doc: Node) {
  const blocks = doc.children.slice(0, keptCount(doc)).map(writeBlock)
  let [first, last, from, to] = [0, blocks.length, 0, html.length]
  const lengthOf = (at: number) => blocks[at]?.length ?? 0
  while (first < last && html.startsWith(blocks[first] ?? '', from)) from += lengthOf(first++)
  while (
    last > first &&
    to - lengthOf(last - 1) >= from &&
    html.endsWith(blocks[last - 1] ?? '', to)
  )
    to -= lengthOf(--last)
  if (first > 0) from -= lengthOf(--first)
  if (last < blocks.length) to += lengthOf(last++)
  else last = doc.childCount
  return { first, last, text: html.slice(from, to) }
}
