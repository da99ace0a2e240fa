/*
 * Sorts entries by the text of one cell each. The column is first read as a whole, as days without
 * their year or as periods among days; failing that, a unit shared by its amounts is cut off. What
 * those readings do not settle goes through a ColumnReader, so that a cell means what its
 * neighbours tell. Each entry then gets a key of its written text and its value, compared by kind
 * first, then by size or wording. Clicks on a heading get their direction from a separate step.
 */
import { type CellText, cellTextOf } from '../../../../shared/cells/cell-text'
import {
  type CellValue,
  readCellValue,
  readDaysOfYear,
  readPeriod,
} from '../../../../shared/cells/cell-value'
import { ColumnReader } from '../../../../shared/cells/column-values'
import type { Locale } from '../../../../shared/settings/record'
import { collator } from '../../../../shared/text/collator'

export type SortDirection = 'asc' | 'desc'

const words = collator(undefined, { numeric: true, sensitivity: 'base' })

interface SortKey {
  text: string
  value: CellValue | null
}

// Numbers by their value, however they are written, then days, then texts. What compares equal
// stays in its order.
export function sortedByText<Entry>(
  entries: readonly Entry[],
  textOf: (entry: Entry) => CellText,
  direction: SortDirection,
  locale: Locale,
): Entry[] {
  const texts = entries.map(textOf)
  const column = texts.map(({ counted }) => counted)
  const known = readDaysOfYear(column, locale) ?? readPeriods(column, locale)
  const cells = (known ? null : withoutUnit(texts, locale)) ?? texts
  const reader = new ColumnReader(() => cells, locale)
  // The map is keyed by the counted text, so equal cells share a value. Full days and plain texts
  // are not in a map of periods and fall to the reader.
  const values = cells.map(cell => known?.get(cell.counted) ?? reader.read(cell))
  const keyed = entries.map((entry, at) => ({
    entry,
    text: texts[at]?.written ?? '',
    value: values[at] ?? null,
  }))
  const sign = direction === 'asc' ? 1 : -1
  return keyed.sort((a, b) => sign * compareKeys(a, b)).map(({ entry }) => entry)
}

function readPeriods(column: readonly string[], locale: Locale): Map<string, CellValue> | null {
  const periods = new Map<string, CellValue>()
  let hasDay = false
  for (const text of column) {
    const value = readCellValue(text, locale)
    const first = readPeriod(text)
    if (first) periods.set(text, first)
    else if (value?.kind === 'number') return null
    hasDay ||= value?.kind === 'day'
  }
  // Without one real day, "1790" and "1850" stay plain numbers.
  return hasDay ? periods : null
}

const AMOUNT = /^([\p{Pd}\u2212]?[\d\s.,]*\d)\s*([^\d\s.,].*)$/u

// "0,5 мг" and "0,125 мг" are told apart by their numbers, as long as the whole column has one unit.
function withoutUnit(cells: readonly CellText[], locale: Locale): CellText[] | null {
  const amounts: CellText[] = []
  const units = new Set<string>()
  for (const cell of cells) {
    const [, digits = '', unit = ''] = AMOUNT.exec(cell.counted) ?? []
    const isAmount = readCellValue(digits, locale) !== null
    // "0,5 мг" gives the unit "мг" and leaves "0,5" to be read. A cell with a digit that is no
    // such amount, even a bare "5", gives up the whole column.
    if (isAmount) units.add(unit)
    else if (/\d/.test(cell.counted)) return null
    amounts.push(isAmount ? cellTextOf(digits) : cell)
  }
  return units.size === 1 ? amounts : null
}

// Each kind stands together. Compared by their texts, a few cells could chase each other round:
// 300 < 1 500 < "20 шт." < 300.
function compareKeys(a: SortKey, b: SortKey): number {
  const [left, right] = [a.value, b.value]
  // A missing value leaves just rank and wording, and "item 9" comes before "item 10" because the
  // collator compares digits as numbers.
  if (!left || !right) return rankOf(a) - rankOf(b) || words.compare(a.text, b.text)
  return rankOf(a) - rankOf(b) || sizeOf(left) - sizeOf(right)
}

function rankOf({ text, value }: SortKey): number {
  if (text === '') return 0
  return value ? { number: 1, day: 2 }[value.kind] : 3
}

function sizeOf(value: CellValue): number {
  // The time is a fraction of a day: 9:00 adds 0.375.
  return value.kind === 'number' ? value.value : value.day + (value.time ?? 0)
}

// Up, down, and back to the order of before.
export function nextSortDirection(
  sorted: number | null,
  direction: SortDirection | null,
  clicked: number,
): SortDirection | null {
  if (sorted !== clicked || direction === null) return 'asc'
  return direction === 'asc' ? 'desc' : null
}
