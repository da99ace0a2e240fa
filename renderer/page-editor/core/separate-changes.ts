import { Fragment, type Node, Slice } from 'prosemirror-model'
import { canonicalizeNoteDocForPersist, keptCount } from '../../../shared/editor/canonical'
import { writeBlock } from '../../../shared/editor/write-html'
import { changedParts } from '../../../shared/text/changed-parts'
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
    for (const { from, to, start, end, isInText, frame } of changes.reverse()) {
      const slice = frame ? new Slice(Fragment.from(frame), 0, 0) : wanted.slice(start, end)
      const doc = last.replace(from, to, slice)
      const whole = { start: from, endA: to, endB: from + slice.size }
      // Of a word only the letters that differ.
      const range = isInText ? docReplaceRange(last, doc) : whole
      stages.push({ doc, range, isFrame: frame !== undefined })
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
  // Made of so many changes, as when a name is another one everywhere, that they are shown at once.
  parts?: readonly Stage[]
}

export function mapPosThroughStage(position: number, { range, isFrame, parts }: Stage): number {
  if (parts) return parts.reduce(mapPosThroughStage, position)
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
}

interface Place {
  node: Node
  // Where its content begins.
  at: number
}

function changesIn(old: Place, now: Place): Change[] {
  const ofColumns = changedColumns(old, now)
  if (ofColumns) return ofColumns
  const [mine, theirs] = [unitsOf(old), unitsOf(now)]
  const differences = differencesOf(mine, theirs, old.node.type.spec.tableRole === 'row')
  const ends = { from: 0, to: mine.length, start: 0, end: theirs.length }
  return (differences ?? [ends]).flatMap(({ from, to, start, end }) => {
    const [gone, come] = [mine.slice(from, to), theirs.slice(start, end)]
    const isSameBlock = ({ node }: Unit, at: number) => {
      const other = come[at]?.node
      return node && other && !node.isLeaf && node.type === other.type
    }
    if (gone.length === come.length && gone.every(isSameBlock)) {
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
      units.push({ ...place, text: writeBlock(child), node: child })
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
