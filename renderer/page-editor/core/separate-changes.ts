import type { Node } from 'prosemirror-model'
import { canonicalizeNoteDocForPersist, keptCount } from '../../../shared/editor/canonical'
import { writeBlock } from '../../../shared/editor/write-html'
import { changedParts } from '../../../shared/text/changed-parts'
import { docReplaceRange, type ReplaceRange } from './replace-range'

// From one version of a page to another, a change at a time, the last one first. So a caret between
// two changes keeps its place, and the steps that were made there can still be undone. What is
// never stored stays as it is: the blank that was typed last, the empty line in which somebody is.
export function stagesBetween(before: Node, wanted: Node): Stage[] {
  const atOnce = [{ doc: wanted, range: docReplaceRange(before, wanted) }]
  const changes = changesIn({ node: before, at: 0 }, { node: wanted, at: 0 })
  if (changes.length > MAX_STAGES) return atOnce
  const stages: Stage[] = []
  let last = before
  try {
    for (const { from, to, start, end, isInText } of changes.reverse()) {
      const doc = last.replace(from, to, wanted.slice(start, end))
      const whole = { start: from, endA: to, endB: from + end - start }
      // Of a word only the letters that differ.
      stages.push({ doc, range: isInText ? docReplaceRange(last, doc) : whole })
      last = doc
    }
  } catch {
    // One of them can't stand without the others.
    return atOnce
  }
  const isThere = canonicalizeNoteDocForPersist(last) === canonicalizeNoteDocForPersist(wanted)
  return isThere ? stages : atOnce
}

export interface Stage {
  doc: Node
  // Where it differs from the one before. Null: nowhere.
  range: ReplaceRange | null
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
}

interface Place {
  node: Node
  // Where its content begins.
  at: number
}

function changesIn(old: Place, now: Place): Change[] {
  const [mine, theirs] = [unitsOf(old), unitsOf(now)]
  const textsOf = (units: Unit[]) => units.map(({ text }) => text)
  const differences = changedParts(textsOf(mine), textsOf(theirs), MAX_CELLS)
  const ends = { from: 0, to: mine.length, start: 0, end: theirs.length }
  return (differences ?? [ends]).flatMap(({ from, to, start, end }) => {
    const [gone, come] = [mine.slice(from, to), theirs.slice(start, end)]
    const isSameBlock = ({ node }: Unit, at: number) => {
      const other = come[at]?.node
      return node && other && !node.isLeaf && node.sameMarkup(other)
    }
    if (gone.length === come.length && gone.every(isSameBlock)) {
      return gone.flatMap((unit, at) => changesIn(inside(unit), inside(come[at] as Unit)))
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
