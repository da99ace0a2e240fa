import type { Node } from 'prosemirror-model'
import { TableMap } from 'prosemirror-tables'
import { readDaysOfYear } from '../../../../shared/cells/cell-value'
import { readAmong } from '../../../../shared/cells/column-values'
import { type AggKind, columnTotal, parseTableAggs } from '../../../../shared/editor/column-totals'
import type { Locale } from '../../../../shared/settings/record'
import { cellNumber, cellText, cellValue, gridCell, isCovered, shownLocale } from './cells'
import { featuresOf, firstBodyRow } from './table-attrs'

export interface SummaryCell {
  column: number
  kind: AggKind
  value: string | null
  // How many cells it leaves out that look like an amount, and the first of them.
  leftOut: { count: number; text: string } | null
}

// One for each column, of the rows that are shown.
export function computeTableSummary(
  table: Node,
  shown: readonly number[],
  locale: Locale,
): SummaryCell[] {
  const kinds = parseTableAggs(featuresOf(table).aggs)
  const { width } = TableMap.get(table)
  const readCell = (cell: Node) => cellValue(cell, locale)
  return Array.from({ length: width }, (_, column) => {
    const kind = kinds[column] ?? 'none'
    const cells = kind === 'none' ? [] : columnCells(table, column, shown)
    const read = readAmong(() => columnCells(table, column).map(readCell))
    const reading = { text: cellText, value: (cell: Node) => read(readCell(cell)) }
    const { value, leftOut } = columnTotal(kind, cells, reading, locale)
    const [text] = leftOut
    return {
      ...{ column, kind, value: kind === 'none' ? null : (value ?? '—') },
      leftOut: text === undefined ? null : { count: leftOut.length, text },
    }
  })
}

// A merged cell counts once.
function columnCells(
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

// Columns of numbers are summed up when the totals are first asked for.
export function autoPickTableAggs(table: Node): AggKind[] {
  const { width } = TableMap.get(table)
  return Array.from({ length: width }, (_, column) => {
    const filled = columnCells(table, column).filter(cell => cellText(cell).written !== '')
    const texts = filled.map(cell => cellText(cell).counted)
    if (readDaysOfYear(texts, shownLocale())) return 'none'
    const count = filled.filter(cell => cellNumber(cell) !== null).length
    return count > 0 && count * 2 >= filled.length ? 'sum' : 'none'
  })
}
