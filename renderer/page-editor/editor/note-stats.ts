/*
 * Counts the text and checklist items of a whole page and, while table cells are selected, works
 * out figures for the numbers in them. The results are derived from the editor state passed in,
 * and the counts of each top-level block are kept between calls under the block's node.
 */
import type { Node } from 'prosemirror-model'
import type { EditorState } from 'prosemirror-state'
import { CellSelection } from 'prosemirror-tables'
import type { WrittenNumber } from '../../../shared/cells/cell-value'
import { totalText, withoutPercentages } from '../../../shared/editor/column-totals'
import { countWordsAndNonSpace } from '../../../shared/text/count'
import { readBlockText } from '../search/block-texts'
import { visibleCells } from '../tables/commands/feature-commands'
import { cellText, columnReader, shownLocale } from '../tables/contents/cells'
import { safeSelectedRect } from '../tables/contents/table-place'

export interface NoteStats {
  lines: number
  chars: number
  charsNoSpaces: number
  words: number
  checklistDone: number
  checklistTotal: number
  numericCount?: number
  numericSum?: string
  numericAvg?: string
  numericMin?: string
  numericMax?: string
}

export function collectNoteStats(state: EditorState): NoteStats {
  const { doc, selection } = state
  const stats = { ...textStats(doc), ...checklistStats(doc) }
  if (!(selection instanceof CellSelection)) return stats
  return { ...stats, ...numericSelectionStats(state) }
}

// Blocks never change: a key press counts its own block anew, not the page.
const counted = new WeakMap<Node, { chars: number; charsNoSpaces: number; words: number }>()

function textStats(doc: Node) {
  // Lines are top-level blocks, whatever is nested in them, and an empty page still has one.
  const total = { lines: Math.max(1, doc.childCount), chars: 0, charsNoSpaces: 0, words: 0 }
  doc.forEach(block => {
    let own = counted.get(block)
    if (!own) {
      // Blocks inside this one are joined with nothing for characters but with a line break for
      // words: "ab" and "cd" make 4 characters, yet stay two words.
      own = { chars: readText(block, '').length, ...countWordsAndNonSpace(readText(block, '\n')) }
      counted.set(block, own)
    }
    total.chars += own.chars
    total.charsNoSpaces += own.charsNoSpaces
    total.words += own.words
  })
  return total
}

function readText(block: Node, gap: string): string {
  const readLeaf = (leaf: Node) => (holdsCode(leaf) ? (readBlockText(leaf)?.text ?? '') : gap)
  // `textBetween` reads only what is inside a node, so a block that is itself a leaf is read
  // directly.
  return block.isLeaf ? readLeaf(block) : block.textBetween(0, block.content.size, gap, readLeaf)
}

function holdsCode({ type }: Node): boolean {
  return type.name === 'code_block' || type.name === 'html_block'
}

function checklistStats(doc: Node) {
  let checklistDone = 0
  let checklistTotal = 0
  doc.descendants(node => {
    if (node.type.name === 'checklist_item') {
      checklistTotal += 1
      if (node.attrs.done) checklistDone += 1
    }
    // Items may lie inside other items, so the walk goes down until it meets a block of text.
    return !node.isTextblock
  })
  return { checklistDone, checklistTotal }
}

function numericSelectionStats(state: EditorState) {
  const numbers = withoutPercentages(selectedNumbers(state))
  // Spreading null adds nothing, so with fewer than two numbers the numeric fields stay absent.
  if (numbers.length < 2) return null
  const total = (kind: 'sum' | 'avg' | 'min' | 'max') => totalText(kind, numbers, shownLocale())
  return {
    numericCount: numbers.length,
    numericSum: total('sum'),
    numericAvg: total('avg'),
    numericMin: total('min'),
    numericMax: total('max'),
  }
}

function selectedNumbers(state: EditorState): WrittenNumber[] {
  const rect = safeSelectedRect(state)
  if (!rect) return []
  const { table, tableStart, map, left, right } = rect
  // The table map counts positions from the table's start: with `tableStart` 10, a cell at 15 gets
  // the key 5.
  const shown = new Map(visibleCells(state).map(({ cell, pos }) => [pos - tableStart, cell]))
  return Array.from({ length: right - left }, (_, at) => left + at).flatMap(column => {
    // Going column by column gives each its own reader. A cell that spans columns is returned just
    // for its first one, so it isn't counted twice.
    const places = map.cellsInRect({ ...rect, left: column, right: column + 1 })
    const cells = places.flatMap(place => shown.get(place) ?? [])
    const reader = columnReader(table, column)
    return cells.map(cell => reader.read(cellText(cell))).filter(value => value?.kind === 'number')
  })
}
