import { Fragment, type Node } from 'prosemirror-model'
import { TableMap } from 'prosemirror-tables'
import { type CellText, cellTextOf } from '../../../../shared/cells/cell-text'
import { ColumnReader } from '../../../../shared/cells/column-values'
import { zelkoraSchema } from '../../../../shared/editor/schema/schema'
import { DEFAULT_LOCALE, type Locale } from '../../../../shared/settings/record'
import { boxSign } from '../../../../shared/text/list-signs'
import { readCachedLocale } from '../../../ui'
import { firstBodyRow } from './table-attrs'

// The texts of a table's cells by their place in the grid. They are asked for at every key, when
// one cell of thousands has changed.

const texts = new WeakMap<Node, CellText>()
const readers = new WeakMap<Node, ColumnReader[]>()

// Lines stay apart: "10" above "20" is not 1020.
export function cellText(cell: Node | null): CellText {
  let text = cell && texts.get(cell)
  if (!text) {
    text = readCell(cell, writtenText)
    if (cell) texts.set(cell, text)
  }
  return text
}

export function readCell(cell: Node | null, textOf: (cell: Node) => string): CellText {
  if (!cell) return cellTextOf('')
  const { strike } = zelkoraSchema.marks
  if (!cell.rangeHasMark(0, cell.content.size, strike)) return cellTextOf(textOf(cell))
  return cellTextOf(textOf(cell), textOf(partOf(cell, true)), textOf(partOf(cell, false)))
}

// What is struck out of it, or all else.
function partOf(node: Node, isStruck: boolean): Node {
  if (node.isLeaf) return node
  const { strike } = zelkoraSchema.marks
  const part = node.children.filter(
    ({ isInline, marks }) => !isInline || Boolean(strike.isInSet(marks)) === isStruck,
  )
  return node.copy(Fragment.from(part.map(child => partOf(child, isStruck))))
}

function writtenText(cell: Node): string {
  const lines: string[] = []
  cell.descendants(node => {
    if (!node.isTextblock) return true
    const { done } = node.attrs
    const box = done === undefined ? '' : `${boxSign(done)} `
    lines.push(box + node.textBetween(0, node.content.size, '', leafText))
    return false
  })
  return lines.join('\n').trim()
}

function leafText({ type }: Node): string {
  return type.name === 'hard_break' ? '\n' : ''
}

// What numbers and days mean depends on it.
export function shownLocale(): Locale {
  return readCachedLocale() ?? DEFAULT_LOCALE
}

export function columnReader(table: Node, column: number, locale = shownLocale()): ColumnReader {
  const known = readers.get(table) ?? []
  readers.set(table, known)
  let reader = known[column]
  if (reader?.locale !== locale) {
    reader = new ColumnReader(() => columnCells(table, column).map(cellText), locale)
    known[column] = reader
  }
  return reader
}

// Below the header row. A merged cell counts once.
export function columnCells(
  table: Node,
  column: number,
  rows: readonly number[] = table.children.map((_, row) => row),
): Node[] {
  const map = TableMap.get(table)
  const first = firstBodyRow(table)
  const cells: Node[] = []
  for (const row of rows) {
    const isOwn = row >= first && !isCovered(map, row, column)
    const cell = isOwn ? gridCell(table, row, column) : null
    if (cell) cells.push(cell)
  }
  return cells
}

// A row without merged cells, and none reaching into it, is the same in the grid.
export function gridCell(table: Node, row: number, column: number): Node | null {
  const { map, width, height } = TableMap.get(table)
  if (row < 0 || row >= height || column < 0 || column >= width) return null
  const line = table.child(row)
  if (line.childCount === width) return line.child(column)
  return table.nodeAt(map[row * width + column] ?? -1)
}

// Where a merged cell covers several places, it stands in the first one.
export function isCovered({ map, width }: TableMap, row: number, column: number): boolean {
  const at = row * width + column
  return (row > 0 && map[at] === map[at - width]) || (column > 0 && map[at] === map[at - 1])
}

// Cells that reach down from the header row count too: sorting would tear them.
export function hasMergedBodyCells(table: Node, firstRow: number): boolean {
  const { width } = TableMap.get(table)
  return table.children.some((row, at) => at >= firstRow && row.childCount !== width)
}
