import type { Node } from 'prosemirror-model'
import { type AggKind, parseColumnList } from '../../../../shared/editor/column-totals'
import type { TableFeatures } from '../../../../shared/editor/schema/table-nodes'

// What a table keeps besides its cells. Columns are those of its grid, counted from 0. Lists have
// an entry for each column; what is missing at their end is neutral.

export const TABLE_COL_MIN_WIDTH = 140
export const TABLE_COL_MAX_WIDTH = 600

const COLUMN_FORMATS = ['text', 'number'] as const
export type ColumnFormat = (typeof COLUMN_FORMATS)[number]

export function featuresOf(table: Node): TableFeatures {
  // The schema gives a table exactly these attributes.
  return table.attrs as unknown as TableFeatures
}

export function isNoteTable(node: Node | null | undefined): node is Node {
  return node?.type.name === 'zelkora_table'
}

export function serializeTableFilters(filters: readonly string[]): string | null {
  return serializeList(filters, filter => filter.trim() === '')
}

export function serializeTableAggs(aggs: readonly AggKind[]): string | null {
  return serializeList(aggs, kind => kind === 'none')
}

export function parseTableFormats(raw: string | null): ColumnFormat[] {
  return parseColumnList(raw, entry => COLUMN_FORMATS.find(format => format === entry) ?? 'text')
}

export function serializeTableFormats(formats: readonly ColumnFormat[]): string | null {
  return serializeList(formats, format => format === 'text')
}

// One column's entry; the list grows as far as needed.
export function withEntry<Entry>(
  list: readonly Entry[],
  column: number,
  entry: Entry,
  neutral: Entry,
): Entry[] {
  const length = Math.max(list.length, column + 1)
  return Array.from({ length }, (_, at) => (at === column ? entry : (list[at] ?? neutral)))
}

export function tableHasHeaderRow(table: Node): boolean {
  return table.firstChild?.children.some(cell => cell.type.name === 'table_header') ?? false
}

// The index of the first row that holds data.
export function firstBodyRow(table: Node): 0 | 1 {
  return tableHasHeaderRow(table) ? 1 : 0
}

// A list that says nothing is not stored.
function serializeList<Entry>(
  list: readonly Entry[],
  isNeutral: (entry: Entry) => boolean,
): string | null {
  return list.every(isNeutral) ? null : JSON.stringify(list)
}
