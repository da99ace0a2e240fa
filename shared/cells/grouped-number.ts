import type { Locale } from '../settings/record'
import { localeTag } from '../translate'
import type { CellText } from './cell-text'
import { readCellValue } from './cell-value'
import type { ColumnReader } from './column-values'

// Numbers as the language of the interface writes them. What was typed stays in the page.

const MAX_DISPLAY_FRACTION_DIGITS = 15

const formatters = new Map<string, Intl.NumberFormat>()
const separators = new Map<string, string>()

// None when the number is shown as it was typed: it is written already as it should be, or is more
// than plain digits. Codes and telephone numbers are no numbers here.
export function formatNumericText(cell: CellText, column: ColumnReader): string | null {
  const bare = cell.written.trim()
  const written = PLAIN.test(bare) ? column.read(cell) : null
  if (written?.kind !== 'number' || !written.isWhole) return null
  const { value, fraction } = written
  if (fraction > MAX_DISPLAY_FRACTION_DIGITS) return null
  const tag = localeTag(column.locale)
  // Grouped, or not to be told from it.
  const separator = groupSeparator(tag)
  if (separator !== '' && bare.includes(separator)) return null
  const sign = value < 0 ? bare.charAt(0) : ''
  const shown = sign + numberFormatter(tag, fraction).format(Math.abs(value))
  return shown === bare ? null : shown
}

// Spreadsheets take an amount with the true minus for a text, and English ones "85 000" and "12,5", too.
export function textForSheets(text: string, locale: Locale): string {
  const written = readCellValue(text, locale)
  if (written?.kind !== 'number') return text
  const signed = written.value < 0 ? text.replace(/[\p{Pd}\u2212]/u, '-') : text
  if (locale !== 'en' || /[.,]/.test(written.groupMark)) return signed
  return signed.replace(',', '.').replace(/(?<=\d)\s(?=\d)/g, ',')
}

// Plain digits, perhaps with a sign of any kind in front.
const PLAIN = /^[\p{Pd}\u2212]?\d+(?:[.,]\d+)?$/u

function numberFormatter(tag: string, fractionDigits: number): Intl.NumberFormat {
  const key = `${tag}|${fractionDigits}`
  let formatter = formatters.get(key)
  if (!formatter) {
    formatter = new Intl.NumberFormat(tag, {
      minimumFractionDigits: fractionDigits,
      maximumFractionDigits: fractionDigits,
    })
    formatters.set(key, formatter)
  }
  return formatter
}

function groupSeparator(tag: string): string {
  let separator = separators.get(tag)
  if (separator === undefined) {
    const parts = numberFormatter(tag, 0).formatToParts(1_000_000)
    separator = parts.find(({ type }) => type === 'group')?.value ?? ''
    separators.set(tag, separator)
  }
  return separator
}
