import { looksLikeAmount, readCellValue } from './cell-value'

// What stands in a table's cell. Who looks for words, shows or copies them takes all that was written, who
// counts and compares takes what counts.
export interface CellText {
  written: string
  // Without boxes to tick, and without an amount that is struck out beside the one that holds now.
  counted: string
  // The box in front of what counts.
  box: string
}

// Alone they are all that a line says.
const BOXES = /^\[[ x]\] (?=.*\S)/gm

// `struck` is what is struck out of it, `left` the rest.
export function cellTextOf(written: string, struck = '', left = ''): CellText {
  const isReplaced = isAmount(withoutBoxes(struck)) && looksLikeAmount(withoutBoxes(left))
  const valid = isReplaced ? left : written
  const counted = withoutBoxes(valid)
  return { written, counted, box: valid.slice(0, valid.length - counted.length) }
}

function withoutBoxes(text: string): string {
  return text.replace(BOXES, '')
}

// Without a word beside it: "9:00 call Anna" is none.
function isAmount(text: string): boolean {
  return /\d/.test(text) && (!/\p{L}/u.test(text) || readCellValue(text, 'ru') !== null)
}
