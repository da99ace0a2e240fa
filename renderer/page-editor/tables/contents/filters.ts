import type { Node } from 'prosemirror-model'
import { TableMap } from 'prosemirror-tables'
import { parseNumericCell } from '../../../../shared/editor/column-totals'
import { cellText, gridCell } from './cells'
import { compareCellText } from './sorting'
import { featuresOf, firstBodyRow, parseTableFilters } from './table-attrs'

// A column's filter is a short text: a sign that says how to compare, then one or more values
// with "|" between them.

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

const FILTER_COMPARE = /^(>=|<=|>|<)\s*(.+)$/s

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

export function cellMatchesFilter(cell: string, needle: string): boolean {
  return matcherOf(needle)(cell)
}

type Matcher = (cell: string) => boolean

// Few filters, asked of many cells.
const matchers = new Map<string, Matcher>()
const MAX_MATCHERS = 200

function matcherOf(needle: string): Matcher {
  let matcher = matchers.get(needle)
  if (!matcher) {
    if (matchers.size >= MAX_MATCHERS) matchers.clear()
    matcher = makeMatcher(needle.trim())
    matchers.set(needle, matcher)
  }
  return matcher
}

function makeMatcher(needle: string): Matcher {
  if (needle === '') return () => true
  const [, sign, boundText = ''] = FILTER_COMPARE.exec(needle) ?? []
  const bound = parseNumericCell(boundText)
  if (sign && bound !== null) {
    return cell => {
      const value = parseNumericCell(cell)
      return value !== null && compareNumbers(value, sign, bound)
    }
  }
  const isNegated = needle.startsWith('!=') || (needle.length > 1 && needle.startsWith('!'))
  const isExact = needle.startsWith('!=') || needle.startsWith('=')
  const pieces = needle
    .slice(Number(isNegated) + Number(isExact))
    .split('|')
    .map(piece => piece.trim().toLowerCase())
    .filter(Boolean)
  if (pieces.length === 0) {
    return cell => !isExact || (cell.trim() === '') !== isNegated
  }
  return cell => {
    const text = cell.trim().toLowerCase()
    const isHit = pieces.some(piece => (isExact ? text === piece : text.includes(piece)))
    return isHit !== isNegated
  }
}

function compareNumbers(value: number, sign: string, bound: number): boolean {
  if (sign === '>') return value > bound
  if (sign === '>=') return value >= bound
  return sign === '<' ? value < bound : value <= bound
}

const filtersOf = new WeakMap<Node, readonly string[] | null>()

// None while filtering is off or nothing is filtered.
export function activeFilters(table: Node): readonly string[] | null {
  let filters = filtersOf.get(table)
  if (filters === undefined) {
    const { filterEnabled, filters: raw } = featuresOf(table)
    const parsed = filterEnabled ? parseTableFilters(raw) : []
    filters = parsed.some(filter => filter.trim() !== '') ? parsed : null
    filtersOf.set(table, filters)
  }
  return filters
}

const hiddenRows = new WeakMap<Node, { key: string; isHidden: boolean }>()

// `filters` as the table has them now.
export function tableBodyRowHidden(table: Node, row: number, filters: readonly string[]): boolean {
  if (row < firstBodyRow(table)) return false
  const line = table.child(row)
  const key = featuresOf(table).filters ?? ''
  const known = hiddenRows.get(line)
  if (known?.key === key) return known.isHidden
  const isHidden = filters.some((filter, column) => {
    if (filter.trim() === '') return false
    const cell = gridCell(table, row, column)
    return !cellMatchesFilter(cell ? cellText(cell) : '', filter)
  })
  // What reaches into a row from above is not its own.
  if (line.childCount === TableMap.get(table).width) hiddenRows.set(line, { key, isHidden })
  return isHidden
}

// What one can choose from. A "|" would divide a value.
export function collectColumnValues(table: Node, column: number): string[] {
  const values = new Set<string>()
  for (let row = firstBodyRow(table); row < table.childCount; row++) {
    const cell = gridCell(table, row, column)
    const text = cell ? cellText(cell) : ''
    if (text !== '' && !text.includes('|')) values.add(text)
  }
  return [...values].sort((a, b) => compareCellText(a, b, 'asc'))
}
