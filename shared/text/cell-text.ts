import { looksLikeAmount, readCellValue } from './cell-value'

// What stands in a table's cell. Who looks for words, shows or copies them takes all that was written, who
// counts and compares takes what counts.
export interface CellText {
  written: string
  // Without an amount that is struck out beside the one that holds now.
  counted: string
}

// `struck` is what is struck out of it, `left` the rest.
export function cellTextOf(written: string, struck = '', left = ''): CellText {
  return { written, counted: isAmount(struck) && looksLikeAmount(left) ? left : written }
}

// Without a word beside it: "9:00 call Anna" is none.
function isAmount(text: string): boolean {
  return /\d/.test(text) && (!/\p{L}/u.test(text) || readCellValue(text, 'ru') !== null)
}
