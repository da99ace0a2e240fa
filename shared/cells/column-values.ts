import type { Locale } from '../settings/record'
import type { CellText } from './cell-text'
import { type CellValue, readCellValue, type WrittenDay } from './cell-value'

// What the cells of a column say. Of "1,250" alone nobody knows whether it is more than a thousand, nor of
// "3/4/2026" whether that is in March: "2,400.50" and "12/31/2025" beside them tell. Whoever adds up,
// compares, shows or hands on what stands in a column reads it here, so that it means the same everywhere.
export class ColumnReader {
  private signs: string | undefined

  constructor(
    private readonly cells: () => Iterable<CellText>,
    readonly locale: Locale,
  ) {}

  // A cell of the column, or what is compared with them, like the number that a filter names.
  read(cell: CellText): CellValue | null {
    const value = readAlone(cell, this.locale)
    if (value?.kind === 'number' && value.openMark !== '' && this.told.includes(value.openMark)) {
      const { openMark, value: size } = value
      return { ...value, value: Math.round(size * 1000), fraction: 0, groupMark: openMark }
    }
    const isOpen = value?.kind === 'day' && value.first === 'either'
    return isOpen && this.told.includes(MONTH_FIRST) ? withMonthFirst(value) : value
  }

  // All that the cells tell of each other: what parts thousands, and whether months come first. While it
  // is the same, so is what each of them says.
  get told(): string {
    if (this.signs !== undefined) return this.signs
    const signs = new Set<string>()
    for (const cell of this.cells()) {
      const value = readAlone(cell, this.locale)
      if (value) signs.add(value.kind === 'number' ? value.groupMark : value.first)
      // Beside "12 400.50" a comma is no decimal mark.
      const isGrouped = value?.kind === 'number' && value.groupMark === ' '
      if (isGrouped && /\.\d/.test(cell.counted)) signs.add(',')
    }
    // Where days come first as well, one of them is a slip.
    const isMonthFirst = signs.has('month') && !signs.has('day')
    const marks = ['.', ','].filter(mark => signs.has(mark))
    this.signs = marks.join('') + (isMonthFirst ? MONTH_FIRST : '')
    return this.signs
  }
}

const MONTH_FIRST = 'm'
const DAY_MS = 86_400_000

function withMonthFirst(written: WrittenDay): WrittenDay {
  const date = new Date(written.day * DAY_MS)
  const [year, month, day] = [date.getUTCFullYear(), date.getUTCDate(), date.getUTCMonth() + 1]
  return { ...written, day: Date.UTC(year, month - 1, day) / DAY_MS, first: 'month' }
}

// All cells of a column are asked at every key, when one has changed.
const known = new WeakMap<CellText, { locale: Locale; value: CellValue | null }>()

function readAlone(cell: CellText, locale: Locale): CellValue | null {
  let reading = known.get(cell)
  if (reading?.locale !== locale) {
    reading = { locale, value: readCellValue(cell.counted, locale) }
    known.set(cell, reading)
  }
  return reading.value
}
