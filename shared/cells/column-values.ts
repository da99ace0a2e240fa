import type { Locale } from '../settings/record'
import type { CellText } from './cell-text'
import { type CellValue, readCellValue } from './cell-value'

// What the cells of a column say. Of "1,250" alone nobody knows whether it is more than a thousand: "2,400.50"
// beside it tells. Whoever adds up, compares, shows or hands on what stands in a column reads it here, so
// that it means the same everywhere.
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
    return value
  }

  // All that the cells tell of each other: what parts thousands. While it is the same, so is what each of
  // them says.
  get told(): string {
    if (this.signs !== undefined) return this.signs
    const signs = new Set<string>()
    for (const cell of this.cells()) {
      const value = readAlone(cell, this.locale)
      if (value?.kind === 'number') signs.add(value.groupMark)
    }
    this.signs = ['.', ','].filter(mark => signs.has(mark)).join('')
    return this.signs
  }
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
