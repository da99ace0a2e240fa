/*
 * Computes the totals of a table's columns and picks the first kinds of total for a table that has
 * none yet. A total covers the body rows that the filters leave visible, while the picking looks
 * at all body rows, so it doesn't depend on a filter. Both collect their cells through
 * columnCells.
 */
import type { Node } from 'prosemirror-model'
import { TableMap } from 'prosemirror-tables'
import type { Locale } from '../../../shared/settings/record'
import { localeTag } from '../../../shared/translate'
import { cellNumber, cellText, gridCell, isCovered } from './cells'
import { activeFilters, tableBodyRowHidden } from './filters'
import { type AggKind, featuresOf, firstBodyRow, parseTableAggs } from './table-attrs'

export interface SummaryCell {
  column: number
  kind: AggKind
  value: string | null
}

// One for each column, of the rows that are shown.
export function computeTableSummary(table: Node, locale: Locale): SummaryCell[] {
  const kinds = parseTableAggs(featuresOf(table).aggs)
  const { width } = TableMap.get(table)
  return Array.from({ length: width }, (_, column) => {
    // The kept list can be shorter than the table is wide; columns beyond its end have no total.
    const kind = kinds[column] ?? 'none'
    const cells = kind === 'none' ? [] : columnCells(table, column)
    return { column, kind, value: computeColumnAggregate(kind, cells, locale) }
  })
}

function computeColumnAggregate(
  kind: AggKind,
  cells: readonly Node[],
  locale: Locale,
): string | null {
  if (kind === 'none') return null
  if (kind === 'count') return String(cells.length)
  if (kind === 'filled') return String(cells.filter(cell => cellText(cell) !== '').length)
  const values = cells.map(cellNumber).filter(value => value !== null)
  // Keeps an empty list from aggregate, where reduce without a first value would throw and an
  // average would divide by 0.
  if (values.length === 0) return '—'
  return formatAggNumber(aggregate(kind, values), locale)
}

function aggregate(kind: 'sum' | 'avg' | 'min' | 'max', values: readonly number[]): number {
  if (kind === 'min') return values.reduce((least, value) => Math.min(least, value))
  if (kind === 'max') return values.reduce((most, value) => Math.max(most, value))
  const sum = values.reduce((total, value) => total + value, 0)
  return kind === 'sum' ? sum : sum / values.length
}

/**
 * Making a formatter is costly next to using one, so each locale keeps its own.
 */
const formatters = new Map<Locale, Intl.NumberFormat>()

function formatAggNumber(value: number, locale: Locale): string {
  let formatter = formatters.get(locale)
  if (!formatter) {
    formatter = new Intl.NumberFormat(localeTag(locale), { maximumFractionDigits: 2 })
    formatters.set(locale, formatter)
  }
  return formatter.format(value)
}

// A merged cell counts once.
function columnCells(table: Node, column: number, withHidden = false): Node[] {
  // Null skips the test for hidden rows below, so every body row counts.
  const filters = withHidden ? null : activeFilters(table)
  const map = TableMap.get(table)
  const cells: Node[] = []
  for (let row = firstBodyRow(table); row < map.height; row++) {
    if (filters && tableBodyRowHidden(table, row, filters)) continue
    const cell = isCovered(map, row, column) ? null : gridCell(table, row, column)
    if (cell) cells.push(cell)
  }
  return cells
}

// Columns of numbers are summed up when the totals are first asked for.
export function autoPickTableAggs(table: Node): AggKind[] {
  const { width } = TableMap.get(table)
  return Array.from({ length: width }, (_, column) => {
    const filled = columnCells(table, column, true).filter(cell => cellText(cell) !== '')
    const count = filled.filter(cell => cellNumber(cell) !== null).length
    // At least half of the filled cells must be numbers: 2 of 4 gives 4 >= 4 and a sum, 1 of 4
    // gives 2 >= 4 and none. An empty column would pass with 0 >= 0, hence the first test.
    return count > 0 && count * 2 >= filled.length ? 'sum' : 'none'
  })
}
