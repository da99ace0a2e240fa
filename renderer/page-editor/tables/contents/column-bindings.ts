/*
 * Carries a table's column settings along when columns are inserted or deleted. The lists are
 * indexed by column, the sort column is such an index itself, and the bindings passed in stay
 * unchanged.
 */
import type { AggKind } from '../../../../shared/editor/column-totals'
import type { ColumnFormat } from './table-attrs'

// What belongs to a column and must stay with it.
export interface ColumnBindings {
  filters: string[]
  aggs: AggKind[]
  formats: ColumnFormat[]
  sortCol: number | null
}

export type ColumnChange =
  { kind: 'insert'; at: number } | { kind: 'delete'; from: number; count: number }

export function shiftColumnBindings(
  bindings: ColumnBindings,
  change: ColumnChange,
): ColumnBindings {
  return {
    filters: shift(bindings.filters, '', change),
    aggs: shift(bindings.aggs, 'none', change),
    formats: shift(bindings.formats, 'text', change),
    sortCol: shiftColumn(bindings.sortCol, change),
  }
}

function shift<Entry>(list: readonly Entry[], neutral: Entry, change: ColumnChange): Entry[] {
  const shifted = [...list]
  if (change.kind === 'delete') shifted.splice(change.from, change.count)
  else if (change.at < list.length) shifted.splice(change.at, 0, neutral)
  // A list ends at its last column with a setting, so an insert at or past its end adds nothing.
  while (shifted.length > 0 && shifted.at(-1) === neutral) shifted.pop()
  return shifted
}

function shiftColumn(column: number | null, change: ColumnChange): number | null {
  if (column === null) return null
  if (change.kind === 'insert') return column >= change.at ? column + 1 : column
  if (column < change.from) return column
  // With columns 1 and 2 deleted, a sort by 2 is dropped and one by 4 becomes 2.
  return column < change.from + change.count ? null : column - change.count
}
