import { Fragment, type Node, Slice } from 'prosemirror-model'
import { canonicalizeNoteDocForPersist, keptCount } from '../../../shared/editor/canonical'
import { writeBlock } from '../../../shared/editor/write-html'
import type { Difference } from '../../../shared/lists/common-order'
import { changedParts } from '../../../shared/merging/changed-parts'
import { MovedRows } from './moved-rows'
import { docReplaceRange, mapPosThroughReplace, type ReplaceRange } from './replace-range'

// From one version of a page to another, a change at a time, the last one first. So a caret between
// two changes keeps its place, and the steps that were made there can still be undone. What is
// never stored stays as it is: the blank that was typed last, the empty line in which somebody is.
export function stagesBetween(before: Node, wanted: Node): Stage[] {
  const atOnce = [{ doc: wanted, range: docReplaceRange(before, wanted) }]
  const changes = changesIn({ node: before, at: 0 }, { node: wanted, at: 0 })
  const stages: Stage[] = []
  let last = before
  try {
    for (const { from, to, start, end, isInText, frame, rows, moved } of changes.reverse()) {
      const own = frame ?? rows
      const slice = own ? new Slice(Fragment.from(own), 0, 0) : wanted.slice(start, end)
      const doc = last.replace(from, to, slice)
      const whole = { start: from, endA: to, endB: from + slice.size }
      // Of a word only the letters that differ.
      const range = isInText ? docReplaceRange(last, doc) : whole
      stages.push({ doc, range, isFrame: frame !== undefined, moved })
      last = doc
    }
  } catch {
    // One of them can't stand without the others.
    return atOnce
  }
  const isThere = canonicalizeNoteDocForPersist(last) === canonicalizeNoteDocForPersist(wanted)
  if (!isThere) return atOnce
  if (stages.length <= MAX_STAGES) return stages
  return [{ doc: last, range: docReplaceRange(before, last), parts: stages }]
}

export interface Stage {
  doc: Node
  // Where it differs from the one before. Null: nowhere.
  range: ReplaceRange | null
  // A block is another one, as with a filter on a table, and all in it stands where it stood.
  isFrame?: boolean
  // Rows or entries have changed places, and all in them stands where it stood.
  moved?: MovedRows | undefined
  // Made of so many changes, as when a name is another one everywhere, that they are shown at once.
  parts?: readonly Stage[]
}

export function mapPosThroughStage(position: number, stage: Stage): number {
  const { range, isFrame, moved, parts } = stage
  if (parts) return parts.reduce(mapPosThroughStage, position)
  if (moved) return moved.map(position)
  return isFrame ? position : mapPosThroughReplace(position, range)
}

const MAX_STAGES = 50
const MAX_CELLS = 1_000_000

interface Change {
  from: number
  to: number
  // In the wanted version.
  start: number
  end: number
  isInText: boolean
  // What was there, with another look.
  frame?: Node
  // What was there, in another order.
  rows?: readonly Node[]
  moved?: MovedRows
}

interface Place {
  node: Node
  // Where its content begins.
  at: number
}

function changesIn(old: Place, now: Place, isInOrder = false): Change[] {
  const ofColumns = changedColumns(old, now)
  if (ofColumns) return ofColumns
  const [mine, theirs] = [unitsOf(old), unitsOf(now)]
  const order = hasRows(old.node) && !isInOrder ? newOrder(mine, theirs) : null
  if (order) {
    const sorted = order.map(row => old.node.child(row))
    const sizes = mine.map(({ size }) => size)
    const moved = new MovedRows(old.at, sizes, order)
    const isMoved = (row: number, at: number) => row !== at
    const [first, end] = [order.findIndex(isMoved), order.findLastIndex(isMoved) + 1]
    // A header that stays keeps what is drawn on it.
    const rows = sorted.slice(first, end)
    const [from, to] = [moved.startOf(first), moved.startOf(end)]
    const move = { from, to, start: from, end: to, isInText: false, rows, moved }
    const inOrder = { node: old.node.copy(Fragment.from(sorted)), at: old.at }
    return [...changesIn(inOrder, now, true), move]
  }
  const differences = differencesOf(mine, theirs, old.node.type.spec.tableRole === 'row')
  const ends = { from: 0, to: mine.length, start: 0, end: theirs.length }
  const moved = movedTexts(mine, theirs, differences ?? [])
  const changed = (differences ?? [ends]).flatMap(each => besideMoved(each, mine, theirs, moved))
  const changes = changed.flatMap(({ from, to, start, end }) => {
    const [gone, come] = [mine.slice(from, to), theirs.slice(start, end)]
    const isSameBlock = ({ node }: Unit, at: number) => {
      const other = come[at]?.node
      return node && other && !node.isLeaf && node.type === other.type
    }
    const isMoved = [...gone, ...come].some(({ text }) => moved.has(text))
    if (!isMoved && gone.length === come.length && gone.every(isSameBlock)) {
      return gone.flatMap((unit, at) => {
        const other = come[at] as Unit
        return [...changesIn(inside(unit), inside(other)), ...changedFrame(unit, other)]
      })
    }
    return {
      from: placeOf(mine, from, old),
      to: placeOf(mine, to, old),
      start: placeOf(theirs, start, now),
      end: placeOf(theirs, end, now),
      isInText: old.node.inlineContent,
    }
  })
  if (old.node.type.spec.tableRole !== 'table') return changes
  const frames = keptIn(mine, theirs, changed).flatMap(([unit, other]) => changedFrame(unit, other))
  return [...changes, ...frames].sort((one, other) => one.from - other.from)
}

function hasRows({ type }: Node): boolean {
  return type.spec.tableRole === 'table' || type.name.endsWith('list')
}

// Of each row its former place. Those that aren't there any more stay where they are. Null: none has
// changed places.
function newOrder(mine: readonly Unit[], theirs: readonly Unit[]): number[] | null {
  const places = new Map<string, number[]>()
  for (const [at, { text }] of mine.entries()) places.set(text, [...(places.get(text) ?? []), at])
  const found = theirs.flatMap(({ text }) => places.get(text)?.shift() ?? [])
  const kept = found.toSorted((one, other) => one - other)
  if (found.every((row, at) => row === kept[at])) return null
  const order = mine.map((_, at) => at)
  for (const [at, slot] of kept.entries()) order[slot] = found[at] as number
  return order
}

// Of lines or rows that have changed places, none was made of the one that stood there.
function movedTexts(
  mine: readonly Unit[],
  theirs: readonly Unit[],
  differences: readonly Difference[],
): Set<string> {
  const isSaying = ({ node }: Unit) => !!node?.textContent
  const gone = differences.flatMap(({ from, to }) => mine.slice(from, to)).filter(isSaying)
  const come = differences.flatMap(({ start, end }) => theirs.slice(start, end))
  const texts = new Set(gone.map(({ text }) => text))
  return new Set(come.map(({ text }) => text).filter(text => texts.has(text)))
}

// What has moved is a change of its own, and whoever stayed beside it is still himself.
function besideMoved(
  difference: Difference,
  mine: readonly Unit[],
  theirs: readonly Unit[],
  moved: ReadonlySet<string>,
): Difference[] {
  const stayed = (units: readonly Unit[], from: number, to: number) =>
    units.slice(from, to).flatMap(({ text }, at) => (moved.has(text) ? [] : from + at))
  let { from, start } = difference
  const { to, end } = difference
  const [old, now] = [stayed(mine, from, to), stayed(theirs, start, end)]
  if (moved.size === 0 || old.length !== now.length) return [difference]
  const parts = old.flatMap((at, index) => {
    const place = now[index] as number
    const before = { from, to: at, start, end: place }
    from = at + 1
    start = place + 1
    return [before, { from: at, to: from, start: place, end: start }]
  })
  return [...parts, { from, to, start, end }].filter(
    part => part.from < part.to || part.start < part.end,
  )
}

// What both have, each with itself.
function keptIn(
  mine: readonly Unit[],
  theirs: readonly Unit[],
  differences: readonly Difference[],
): [Unit, Unit][] {
  const kept = mine.filter((_, at) => !differences.some(({ from, to }) => at >= from && at < to))
  const same = theirs.filter(
    (_, at) => !differences.some(({ start, end }) => at >= start && at < end),
  )
  return kept.map((unit, at) => [unit, same[at] as Unit])
}

function changedFrame({ at, node, size }: Unit, { node: other }: Unit): Change[] {
  if (!node || !other || node.sameMarkup(other)) return []
  const frame = other.copy(node.content)
  return [{ from: at, to: at + size, start: at, end: at + size, isInText: false, frame }]
}

function differencesOf(mine: readonly Unit[], theirs: readonly Unit[], isRow: boolean) {
  const old = mine.map(({ text }) => text)
  const now = theirs.map(({ text }) => text)
  const changed = old.flatMap((text, at) => (text === now[at] ? [] : at))
  // Cells have their places, and one thing alone was changed where it stands: of empty ones beside
  // it nobody could tell which is new.
  return old.length === now.length && (isRow || changed.length === 1)
    ? changed.map(at => ({ from: at, to: at + 1, start: at, end: at + 1 }))
    : changedParts(old, now, MAX_CELLS)
}

// Null: the table has as many as before, or other rows, too.
function changedColumns(old: Place, now: Place): Change[] | null {
  const isTable = old.node.type.spec.tableRole === 'table'
  const hasAsMany = old.node.firstChild?.childCount === now.node.firstChild?.childCount
  if (!isTable || hasAsMany || old.node.childCount !== now.node.childCount) return null
  const rows = unitsOf(old).map(row => unitsOf(inside(row)))
  const rowsNow = unitsOf(now).map(row => unitsOf(inside(row)))
  const [columns, columnsNow] = [columnsOf(rows), columnsOf(rowsNow)]
  const differences = columns && columnsNow && changedParts(columns, columnsNow, MAX_CELLS)
  if (!differences) return null
  return rows.flatMap((row, at) =>
    differences.map(({ from, to, start, end }) => ({
      from: placeOf(row, from, old),
      to: placeOf(row, to, old),
      start: placeOf(rowsNow[at] ?? [], start, now),
      end: placeOf(rowsNow[at] ?? [], end, now),
      isInText: false,
    })),
  )
}

// Null: not all rows have as many cells.
function columnsOf(rows: readonly Unit[][]): string[] | null {
  const width = rows[0]?.length ?? 0
  if (width === 0 || rows.some(row => row.length !== width)) return null
  return Array.from({ length: width }, (_, at) => rows.map(row => row[at]?.text).join('\n'))
}

function placeOf(units: readonly Unit[], index: number, { at }: Place): number {
  const last = units.at(-1)
  return units[index]?.at ?? (last ? last.at + last.size : at)
}

// A block, or a word of a paragraph.
interface Unit {
  text: string
  at: number
  size: number
  node: Node | null
}

function inside({ at, node }: Unit): Place {
  return { node: node as Node, at: at + 1 }
}

function unitsOf({ node, at }: Place): Unit[] {
  const units: Unit[] = []
  const end = node.type.name === 'doc' ? keptCount(node) : node.childCount
  node.forEach((child, offset, index) => {
    if (index >= end) return
    const place = { at: at + offset, size: child.nodeSize, node: null }
    if (!child.isInline) {
      // A sorted table numbers its rows.
      const text = writeBlock(child).replace(/^<tr [^<>]*/, '<tr')
      units.push({ ...place, text, node: child })
    } else if (!child.text) {
      units.push({ ...place, text: JSON.stringify(child) })
    } else {
      const marks = child.marks.length > 0 ? JSON.stringify(child.marks) : ''
      for (const { 0: word, index } of child.text.matchAll(/\s+|\S+/g)) {
        units.push({ text: word + marks, at: place.at + index, size: word.length, node: null })
      }
    }
  })
  while (node.inlineContent && units.at(-1)?.text.trim() === '') units.pop()
  return units
}
