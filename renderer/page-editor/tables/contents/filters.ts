import type { Node } from 'prosemirror-model'
import { TableMap } from 'prosemirror-tables'
import type { CellText } from '../../../../shared/cells/cell-text'
import { cellMatchesFilter, parseTableFilters } from '../../../../shared/editor/row-filters'
import { cellText, gridCell, hasMergedBodyCells, shownLocale } from './cells'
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

const hiddenRows = new WeakMap<Node, { key: string; isHidden: boolean }>()

// `filters` as the table has them now.
export function tableBodyRowHidden(table: Node, row: number, filters: readonly string[]): boolean {
  if (row < firstBodyRow(table)) return false
  const line = table.child(row)
  const locale = shownLocale()
  const key = locale + (featuresOf(table).filters ?? '')
  const known = hiddenRows.get(line)
  if (known?.key === key) return known.isHidden
  const isHidden = filters.some((filter, column) => {
    if (filter.trim() === '') return false
    return !cellMatchesFilter(cellText(gridCell(table, row, column)), filter, locale)
  })
  // What reaches into a row from above is not its own.
  if (line.childCount === TableMap.get(table).width) hiddenRows.set(line, { key, isHidden })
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
