import type { CellText } from '../cells/cell-text'
import { looksLikeAmount, type WrittenNumber } from '../cells/cell-value'
import type { ColumnReader } from '../cells/column-values'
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

export interface ColumnTotal {
  // None where nothing can be worked out.
  value: string | null
  // What looks like an amount and can't be read as one. The total says so: it would else be wrong
  // without a hint.
  leftOut: readonly string[]
}

// With anything but boxes that nobody has ticked.
const FILLED = /^(?!\[ \]).*\S/m

// Of some cells of the column.
export function columnTotal(
  kind: AggKind,
  cells: readonly CellText[],
  column: ColumnReader,
): ColumnTotal {
  const counted = (count: number) => ({ value: String(count), leftOut: [] })
  if (kind === 'none') return { value: null, leftOut: [] }
  if (kind === 'count') return counted(cells.length)
  if (kind === 'filled') return counted(cells.filter(({ written }) => FILLED.test(written)).length)
  const numbers: WrittenNumber[] = []
  const percentages: string[] = []
  const leftOut: string[] = []
  for (const cell of cells) {
    const value = column.read(cell)
    if (value?.kind === 'number') {
      numbers.push(value)
      if (value.isPercent) percentages.push(cell.written)
    } else if (!value && looksLikeAmount(cell.counted)) leftOut.push(cell.written)
  }
  if (numbers.length === 0) return { value: null, leftOut: [] }
  const amounts = withoutPercentages(numbers)
  if (amounts.length < numbers.length) leftOut.push(...percentages)
  return { value: totalText(kind, amounts, column.locale), leftOut }
}

// Unless there is nothing else: one among amounts is none of them.
export function withoutPercentages(numbers: readonly WrittenNumber[]): readonly WrittenNumber[] {
  const amounts = numbers.filter(({ isPercent }) => !isPercent)
  return amounts.length > 0 ? amounts : numbers
}

type Calculated = 'sum' | 'avg' | 'min' | 'max'

// Of each currency, where there are several. One that stands at some of the amounts is that of all.
export function totalText(
  kind: Calculated,
  numbers: readonly WrittenNumber[],
  locale: Locale,
): string {
  const currencies = new Set<string>()
  for (const { currency } of numbers) currencies.add(currency)
  if (currencies.size - Number(currencies.has('')) < 2) return totalOfOne(kind, numbers, locale)
  return [...currencies]
    .map(currency => {
      const own = numbers.filter(number => number.currency === currency)
      return `${totalOfOne(kind, own, locale)}\u00a0${currency}`.trim()
    })
    .join(', ')
}

// With two decimals, or as many as the numbers themselves have.
function totalOfOne(kind: Calculated, numbers: readonly WrittenNumber[], locale: Locale): string {
  const decimals = numbers.reduce((most, number) => Math.max(most, decimalsOf(number)), 2)
  const values = numbers.map(({ value }) => value)
  const shown = kind === 'avg' && decimals > 2 ? decimals + 2 : decimals
  return numberText(aggregate(kind, values, decimals), shown, locale)
}

function decimalsOf({ value, fraction }: WrittenNumber): number {
  if (fraction > 0 || Number.isInteger(value)) return fraction
  // "1.2E-5"
  const [digits = '', power] = Math.abs(value).toExponential().split('e')
  return digits.slice(2).length - Number(power)
}

function aggregate(kind: Calculated, values: readonly number[], decimals: number): number {
  if (kind === 'min') return values.reduce((least, value) => Math.min(least, value))
  if (kind === 'max') return values.reduce((most, value) => Math.max(most, value))
  const added = values.reduce((total, value) => total + value, 0)
  // In binary digits 0.1 + 0.2 - 0.3 isn't quite 0.
  const sum = Number(added.toFixed(Math.min(decimals, 100))) || 0
  return kind === 'sum' ? sum : sum / values.length
}

const formatters = new Map<string, Intl.NumberFormat>()

function numberText(value: number, decimals: number, locale: Locale): string {
  const power = value && Math.floor(Math.log10(Math.abs(value)))
  // Nothing is 0 that isn't, and nobody has to count zeros.
  const maximumSignificantDigits = Math.min(Math.max(decimals + power + 1, 2), 21)
  const notation = power < -6 ? 'scientific' : 'standard'
  const key = `${locale} ${notation} ${maximumSignificantDigits}`
  let formatter = formatters.get(key)
  if (!formatter) {
    formatter = new Intl.NumberFormat(localeTag(locale), { notation, maximumSignificantDigits })
    formatters.set(key, formatter)
  }
  return formatter.format(value)
}
