import { Fragment, type Node } from 'prosemirror-model'
import { AttrStep, ReplaceStep, type Step } from 'prosemirror-transform'
import { canonicalizeNoteDocForPersist, keptCount } from '../../../shared/editor/canonical'
import { writeBlock } from '../../../shared/editor/write-html'
import type { NoteHistoryEntry, NoteHistoryState } from '../../workspace'
import { docReplaceRange, type ReplaceRange } from '../core/replace-range'
import { type Stage, stagesBetween } from '../core/separate-changes'
import { behindOutsideChange, opposite } from './outside-change'
import type { NoteHistoryLog, NoteStepGroup } from './step-history'

// A history is stored as the texts of its states. Steps between them lead back and forth in a page
// that others have changed since: the texts would take that away.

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
  if (known >= 0) return logAround(stack, known, doc, parseHtml)
  const left = parseHtml(stack[pointer]?.html ?? '')
  return left && behindChanges(logAround(stack, pointer, left, parseHtml), left, doc)
}

// Others have changed the page since it was left.
function behindChanges(log: NoteHistoryLog, left: Node, shown: Node): NoteHistoryLog | null {
  const changes = [...stagesBetween(left, shown)]
  const last = changes.at(-1)?.doc ?? left
  // What is never stored, as the empty line in which somebody is.
  changes.push({ doc: shown, range: docReplaceRange(last, shown) })
  let moved: NoteHistoryLog | null = log
  for (const { doc, range } of changes) {
    if (moved && range) moved = behindOutsideChange(moved, replaced(doc, range), doc)
  }
  return moved
}

function logAround(
  stack: readonly NoteHistoryEntry[],
  shown: number,
  doc: Node,
  parseHtml: ParseHtml,
): NoteHistoryLog {
  const selection = stack[shown]?.selection ?? null
  const from = { doc, selection }
  const before = groupsAlong(stack.slice(0, shown).reverse(), from, parseHtml)
  const after = groupsAlong(stack.slice(shown + 1), from, parseHtml)
  return {
    baselineDoc: before.end.doc,
    baselineSelection: before.end.selection,
    groups: [...before.groups.map(opposite).reverse(), ...after.groups],
    position: before.groups.length,
  }
}

interface State {
  doc: Node
  selection: NoteHistoryEntry['selection']
}

function groupsAlong(entries: readonly NoteHistoryEntry[], start: State, parseHtml: ParseHtml) {
  const groups: NoteStepGroup[] = []
  let end = start
  for (const { html, selection } of entries) {
    const change = changeTo(html, end.doc, parseHtml)
    // One that can't be read ends what is known.
    if (!change) break
    const { doc, steps, inverted } = change
    // A blank typed last makes a step of its own, but isn't stored: a key would do nothing.
    if (steps.length === 0) continue
    const selections = { selectionBefore: end.selection, selectionAfter: selection }
    groups.push({ steps, inverted, ...selections, key: null })
    end = { doc, selection }
  }
  return { groups, end }
}

interface Change {
  doc: Node
  steps: readonly Step[]
  inverted: readonly Step[]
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

function applied(before: Node, steps: readonly Step[]): Change | null {
  try {
    let doc: Node | null = before
    const inverted = steps.map(step => {
      const inverse = doc && step.invert(doc)
      doc = doc && step.apply(doc).doc
      return inverse
    })
    return doc && { doc, steps, inverted: inverted.filter(step => step !== null) }
  } catch {
    return null
  }
}

// `start`: where in the page the two parts begin.
function stepsBetween(before: Node, wanted: Node, start: number): Step[] {
  let doc = before
  return stagesBetween(before, wanted).flatMap(stage => {
    const steps = stepsTo(doc, stage, start)
    doc = stage.doc
    return steps
  })
}

// A text that is one value of its block, as in code, changes by itself: others may write there too.
function stepsTo(doc: Node, { doc: wanted, range }: Stage, start: number): Step[] {
  if (!range) return []
  const [old, now] = [doc.nodeAt(range.start), wanted.nodeAt(range.start)]
  const isOne = range.endA - range.start === 1 && range.endB - range.start === 1
  if (!(isOne && old?.isBlock && old.isLeaf && old.type === now?.type)) {
    return [replaced(wanted, range, start)]
  }
  return Object.entries(now.attrs)
    .filter(([name, value]) => value !== old.attrs[name])
    .map(([name, value]) => new AttrStep(start + range.start, name, value))
}

function replaced(wanted: Node, { start, endA, endB }: ReplaceRange, offset = 0): ReplaceStep {
  return new ReplaceStep(offset + start, offset + endA, wanted.slice(start, endB))
}
