import type { CellText } from '../../../../shared/cells/cell-text'
import type { WrittenDay, WrittenNumber } from '../../../../shared/cells/cell-value'
import type { ColumnReader } from '../../../../shared/cells/column-values'
import type { XlsxCell } from '../../../../shared/channels/export'
import type { Locale } from '../../../../shared/settings/record'

// A cell for programs that calculate: what was written as a number, an amount, a percentage or a
// day is one there, and looks as it was written. All else stays the text that it is.
export function sheetCell(cell: CellText, column: ColumnReader): XlsxCell {
  const { written, counted, box } = cell
  const value = column.read(cell)
  if (value?.kind === 'day') {
    return dayCell(value, quoted(box) + dayFormat(counted, value, column.locale)) ?? written
  }
  return value?.isWhole ? numberCell({ ...value, before: box + value.before }) : written
}

function numberCell(written: WrittenNumber): XlsxCell {
  const { fraction, groupMark, isPercent, hasPlus, before, behind } = written
  const value = isPercent ? Number((written.value / 100).toPrecision(15)) : written.value
  const isGrouped = groupMark !== ''
  const isPlain = !isGrouped && !isPercent && !hasPlus && before + behind === ''
  const shownFraction = String(value).split('.')[1]?.length ?? 0
  if (isPlain && fraction <= shownFraction) return value
  const digits = (isGrouped ? '#,##0' : '0') + (fraction > 0 ? `.${'0'.repeat(fraction)}` : '')
  const format = `${quoted(before)}${digits}${isPercent ? '%' : ''}${quoted(behind)}`
  return { value, format: hasPlus ? `+${format};-${format};${format}` : format }
}

function quoted(unit: string): string {
  return unit && `"${unit}"`
}

// Spreadsheets count days from the end of 1899, and 1900 has one too many there.
const FIRST_DAY = 25_569
const FIRST_RIGHT_DAY = 61

function dayCell({ day, time }: WrittenDay, format: string): XlsxCell | null {
  const value = day + FIRST_DAY
  if (value < FIRST_RIGHT_DAY) return null
  return time === null ? { value, format } : { value: value + time, format: `${format} hh:mm` }
}

function dayFormat(text: string, { first }: WrittenDay, locale: Locale): string {
  if (/^\d{4}/.test(text)) return 'yyyy-mm-dd'
  // A bare point would be that of a number.
  if (locale !== 'en') return 'dd\\.mm\\.yyyy'
  // Where the month had its name, nobody has to guess which number it is.
  if (/[a-z]{3}/i.test(text)) return 'd mmm yyyy'
  return first === 'month' ? 'mm/dd/yyyy' : 'dd/mm/yyyy'
}
