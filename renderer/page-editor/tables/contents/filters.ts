import type { Node } from 'prosemirror-model'
import { TableMap } from 'prosemirror-tables'
import type { CellText } from '../../../../shared/cells/cell-text'
import {
  cellMatchesFilter,
  comparesValues,
  parseTableFilters,
} from '../../../../shared/editor/row-filters'
import type { Locale } from '../../../../shared/settings/record'
import { cellText, columnReader, gridCell, hasMergedBodyCells, shownLocale } from './cells'
import { sortedByText } from './sorting'
import { featuresOf, firstBodyRow, tableHasHeaderRow } from './table-attrs'

export type FilterOp = 'contains' | 'ncontains' | 'eq' | 'neq' | 'gt' | 'gte' | 'lt' | 'lte'

const NEEDLE_OP_PREFIX: Record<FilterOp, string> = {
  contains: '',
  ncontains: '!',
  eq: '=',
  neq: '!=',
  gt: '>',
  gte: '>=',
  lt: '<',
  lte: '<=',
}

// The longer signs first: ">=" is no ">" with "=".
const NEEDLE_PREFIX_ORDER = ['gte', 'lte', 'neq', 'gt', 'lt', 'eq', 'ncontains'] as const

export function isNumericOp(op: FilterOp): boolean {
  return op === 'gt' || op === 'gte' || op === 'lt' || op === 'lte'
}

export function parseFilterNeedle(needle: string): { op: FilterOp; values: string[] } {
  const text = needle.trim()
  const op: FilterOp =
    NEEDLE_PREFIX_ORDER.find(each => {
      const prefix = NEEDLE_OP_PREFIX[each]
      return text.startsWith(prefix) && text.length > prefix.length
    }) ?? 'contains'
  const body = text.slice(NEEDLE_OP_PREFIX[op].length)
  const values = isNumericOp(op) ? [body] : body.split('|')
  return { op, values: values.map(value => value.trim()).filter(Boolean) }
}

export function buildFilterNeedle(op: FilterOp, values: readonly string[]): string {
  const filled = values.map(value => value.trim()).filter(Boolean)
  if (filled.length === 0) return ''
  return NEEDLE_OP_PREFIX[op] + (isNumericOp(op) ? filled[0] : filled.join('|'))
}

const filtersOf = new WeakMap<Node, readonly string[] | null>()

// None while filtering is off or nothing is filtered, and without a header row, where nothing would tell
// of it. Nor where merged cells would be torn: another window can have made some meanwhile.
export function activeFilters(table: Node): readonly string[] | null {
  let filters = filtersOf.get(table)
  if (filters === undefined) {
    const { filterEnabled, filters: raw } = featuresOf(table)
    const parsed = filterEnabled && tableHasHeaderRow(table) ? parseTableFilters(raw) : []
    const isOn = parsed.some(filter => filter.trim() !== '')
    filters = isOn && !hasMergedBodyCells(table, 1) ? parsed : null
    filtersOf.set(table, filters)
  }
  return filters
}

const conditions = new WeakMap<Node, { locale: Locale; condition: string }>()

// What decides about a row besides its own cells. Empty where no row is hidden.
export function filterCondition(table: Node): string {
  const filters = activeFilters(table)
  if (!filters) return ''
  const locale = shownLocale()
  let known = conditions.get(table)
  if (known?.locale !== locale) {
    const told = filters.map((filter, column) =>
      comparesValues(filter) ? columnReader(table, column).told : '',
    )
    known = { locale, condition: JSON.stringify([locale, filters, told]) }
    conditions.set(table, known)
  }
  return known.condition
}

const hiddenRows = new WeakMap<Node, { condition: string; isHidden: boolean }>()

// `filters` as the table has them now.
export function tableBodyRowHidden(table: Node, row: number, filters: readonly string[]): boolean {
  if (row < firstBodyRow(table)) return false
  const line = table.child(row)
  const condition = filterCondition(table)
  const known = hiddenRows.get(line)
  if (known?.condition === condition) return known.isHidden
  const isHidden = filters.some((filter, column) => {
    if (filter.trim() === '') return false
    const cell = cellText(gridCell(table, row, column))
    return !cellMatchesFilter(cell, filter, columnReader(table, column))
  })
  // What reaches into a row from above is not its own.
  if (line.childCount === TableMap.get(table).width) hiddenRows.set(line, { condition, isHidden })
  return isHidden
}

// What one can choose from. A "|" would divide a value.
export function collectColumnValues(table: Node, column: number): string[] {
  const values = new Map<string, CellText>()
  for (let row = firstBodyRow(table); row < table.childCount; row++) {
    const text = cellText(gridCell(table, row, column))
    if (text.written !== '' && !text.written.includes('|')) values.set(text.written, text)
  }
  return sortedByText([...values.values()], text => text, 'asc', shownLocale()).map(
    ({ written }) => written,
  )
}
