import type { Node } from 'prosemirror-model'
import type { Locale } from '../../../../shared/settings/record'
import { localeTag } from '../../../../shared/translate'

// Numbers as the language of the interface writes them. What was typed stays in the page.

// More than a number can hold.
const MAX_SIGNIFICANT_DIGITS = 15
const MAX_DISPLAY_FRACTION_DIGITS = 15
// Codes, telephone numbers and what is grouped already are no numbers here.
const STRICT_NUMERIC = /^-?(?:0|[1-9]\d*)(?:[.,]\d+)?$/

const formatters = new Map<string, Intl.NumberFormat>()
const separators = new Map<string, string>()

export function strictNumericValue(text: string): number | null {
  const bare = text.trim()
  if (!STRICT_NUMERIC.test(bare)) return null
  const digits = bare.replace(/\D/g, '').replace(/^0+/, '')
  return digits.length > MAX_SIGNIFICANT_DIGITS ? null : Number(bare.replace(',', '.'))
}

// None when the number is shown as it was typed.
export function formatNumericText(text: string, locale: Locale): string | null {
  const bare = text.trim()
  const value = strictNumericValue(bare)
  const fractionDigits = bare.split(/[.,]/)[1]?.length ?? 0
  if (value === null || fractionDigits > MAX_DISPLAY_FRACTION_DIGITS) return null
  const tag = localeTag(locale)
  // Grouped, or not to be told from it.
  const separator = groupSeparator(tag)
  if (separator !== '' && bare.includes(separator)) return null
  const shown = numberFormatter(tag, fractionDigits).format(value)
  return shown === bare ? null : shown
}

// Of a cell that holds a plain number and nothing else.
export function numericCellDisplay(cell: Node, locale: Locale): string | null {
  const line = cell.childCount === 1 ? cell.firstChild : null
  const run = line?.type.name === 'paragraph' && line.childCount === 1 ? line.firstChild : null
  if (!run?.isText || run.marks.length > 0) return null
  return formatNumericText(run.text ?? '', locale)
}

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
