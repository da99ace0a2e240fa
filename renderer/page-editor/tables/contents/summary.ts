import type { Node } from 'prosemirror-model'
import { TableMap } from 'prosemirror-tables'
import { readDaysOfYear } from '../../../../shared/cells/cell-value'
import { type AggKind, columnTotal, parseTableAggs } from '../../../../shared/editor/column-totals'
import type { Locale } from '../../../../shared/settings/record'
import { cellText, columnCells, columnReader, shownLocale } from './cells'
import { featuresOf } from './table-attrs'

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
  return Array.from({ length: width }, (_, column) => {
    const kind = kinds[column] ?? 'none'
    const cells = kind === 'none' ? [] : columnCells(table, column, shown).map(cellText)
    const { value, leftOut } = columnTotal(kind, cells, columnReader(table, column, locale))
    const [text] = leftOut
    return {
      ...{ column, kind, value: kind === 'none' ? null : (value ?? '—') },
      leftOut: text === undefined ? null : { count: leftOut.length, text },
    }
  })
}

// Columns of numbers are summed up when the totals are first asked for.
export function autoPickTableAggs(table: Node): AggKind[] {
  const { width } = TableMap.get(table)
  return Array.from({ length: width }, (_, column) => {
    const texts = columnCells(table, column).map(cellText)
    const filled = texts.filter(({ written }) => written !== '')
    const counted = filled.map(text => text.counted)
    if (readDaysOfYear(counted, shownLocale())) return 'none'
    const reader = columnReader(table, column)
    const count = filled.filter(text => reader.read(text)?.kind === 'number').length
    return count > 0 && count * 2 >= filled.length ? 'sum' : 'none'
  })
}
