import type { CellText } from '../../../../shared/cells/cell-text'
import {
  type CellValue,
  readCellValue,
  readDaysOfYear,
  readPeriod,
} from '../../../../shared/cells/cell-value'
import { readAmong } from '../../../../shared/cells/column-values'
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
  const known =
    readDaysOfYear(column, locale) ?? readPeriods(column, locale) ?? readAmounts(column, locale)
  const values = column.map(text => known?.get(text) ?? readCellValue(text, locale))
  const read = readAmong(() => values)
  const keyed = entries.map((entry, at) => ({
    entry,
    text: texts[at]?.written ?? '',
    value: read(values[at] ?? null),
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
  return hasDay ? periods : null
}

const AMOUNT = /^([\p{Pd}\u2212]?[\d\s.,]*\d)\s*([^\d\s.,].*)$/u

// "0,5 мг" and "0,125 мг" are told apart by their numbers, as long as the whole column has one unit.
function readAmounts(column: readonly string[], locale: Locale): Map<string, CellValue> | null {
  const amounts = new Map<string, CellValue>()
  const units = new Set<string>()
  for (const text of column) {
    const [, digits = '', unit = ''] = AMOUNT.exec(text) ?? []
    const value = readCellValue(digits, locale)
    if (value) {
      amounts.set(text, value)
      units.add(unit)
    } else if (/\d/.test(text)) return null
  }
  return units.size === 1 ? amounts : null
}

// Each kind stands together. Compared by their texts, a few cells could chase each other round:
// 300 < 1 500 < "20 шт." < 300.
function compareKeys(a: SortKey, b: SortKey): number {
  const [left, right] = [a.value, b.value]
  if (!left || !right) return rankOf(a) - rankOf(b) || words.compare(a.text, b.text)
  return rankOf(a) - rankOf(b) || sizeOf(left) - sizeOf(right)
}

function rankOf({ text, value }: SortKey): number {
  if (text === '') return 0
  return value ? { number: 1, day: 2 }[value.kind] : 3
}

function sizeOf(value: CellValue): number {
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
