import type { Locale } from '../settings/record'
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

// As people write numbers: with spaces, a currency or a percent sign.
export function parseNumericCell(text: string): number | null {
  const bare = text.trim().replace(/^[$€₽£¥\s]+|[$€₽£¥%\s]+$/g, '')
  if (bare.includes('\n')) return null
  const digits = bare.replace(/\s/g, '').replace(',', '.')
  const value = /^[+-]?\d*\.?\d+$/.test(digits) ? Number(digits) : Number.NaN
  return Number.isFinite(value) ? value : null
}

// How the cells of a column are read.
export interface CellReading<Cell> {
  text(cell: Cell): string
  number(cell: Cell): number | null
}

// None where nothing can be worked out.
export function columnTotal<Cell>(
  kind: AggKind,
  cells: readonly Cell[],
  { text, number }: CellReading<Cell>,
  locale: Locale,
): string | null {
  if (kind === 'none') return null
  if (kind === 'count') return String(cells.length)
  if (kind === 'filled') return String(cells.filter(cell => text(cell) !== '').length)
  const values = cells.map(number).filter(value => value !== null)
  return values.length === 0 ? null : formatAggNumber(aggregate(kind, values), locale)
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
