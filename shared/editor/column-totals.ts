import type { Locale } from '../settings/record'
import { type CellValue, looksLikeAmount } from '../text/cell-value'
import { localeTag } from '../translate'

// What a table says about its columns. The window works it out while someone types, and the
// backend for paper and files.

// In the order of their menu.
export const TABLE_AGG_ORDER = ['none', 'sum', 'avg', 'min', 'max', 'filled', 'count'] as const
export type AggKind = (typeof TABLE_AGG_ORDER)[number]

export function parseTableAggs(raw: string | null): AggKind[] {
  return parseColumnList(raw, entry => TABLE_AGG_ORDER.find(kind => kind === entry) ?? 'none')
}

// Lists that a table keeps have an entry for each column.
export function parseColumnList<Entry>(
  raw: string | null,
  read: (entry: unknown) => Entry,
): Entry[] {
  if (!raw) return []
  try {
    const list: unknown = JSON.parse(raw)
    return Array.isArray(list) ? list.map(read) : []
  } catch {
    return []
  }
}

// How the cells of a column are read.
export interface CellReading<Cell> {
  text(cell: Cell): string
  value(cell: Cell): CellValue | null
}

export interface ColumnTotal {
  // None where nothing can be worked out.
  value: string | null
  // What looks like an amount and can't be read as one. The total says so: it would else be wrong
  // without a hint.
  leftOut: readonly string[]
}

export function columnTotal<Cell>(
  kind: AggKind,
  cells: readonly Cell[],
  { text, value }: CellReading<Cell>,
  locale: Locale,
): ColumnTotal {
  const counted = (count: number) => ({ value: String(count), leftOut: [] })
  if (kind === 'none') return { value: null, leftOut: [] }
  if (kind === 'count') return counted(cells.length)
  if (kind === 'filled') return counted(cells.filter(cell => text(cell) !== '').length)
  const numbers: number[] = []
  const leftOut: string[] = []
  for (const cell of cells) {
    const written = value(cell)
    if (written?.kind === 'number') numbers.push(written.value)
    else if (!written && looksLikeAmount(text(cell))) leftOut.push(text(cell))
  }
  if (numbers.length === 0) return { value: null, leftOut: [] }
  return { value: formatAggNumber(aggregate(kind, numbers), locale), leftOut }
}

function aggregate(kind: 'sum' | 'avg' | 'min' | 'max', values: readonly number[]): number {
  if (kind === 'min') return values.reduce((least, value) => Math.min(least, value))
  if (kind === 'max') return values.reduce((most, value) => Math.max(most, value))
  const sum = values.reduce((total, value) => total + value, 0)
  return kind === 'sum' ? sum : sum / values.length
}

const formatters = new Map<Locale, Intl.NumberFormat>()

function formatAggNumber(value: number, locale: Locale): string {
  let formatter = formatters.get(locale)
  if (!formatter) {
    formatter = new Intl.NumberFormat(localeTag(locale), { maximumFractionDigits: 2 })
    formatters.set(locale, formatter)
  }
  return formatter.format(value)
}
