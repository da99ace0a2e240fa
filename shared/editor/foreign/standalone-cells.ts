import { Fragment, type Node } from 'prosemirror-model'
import { readCellValue } from '../../cells/cell-value'
import type { Locale } from '../../settings/record'

// Only other cells tell that "3/4/2026" is in March, and "1,250" more than a thousand. In a page they can be
// deleted, and the rest would turn silently: so it is written down when a table comes in, as
// `spreadsheet-values.ts` does it. In doubt a table stays as it is.

export function withStandaloneCells(node: Node, locale: Locale): Node {
  if (node.isTextblock || node.isLeaf) return node
  const own = node.copy(
    Fragment.from(node.children.map(child => withStandaloneCells(child, locale))),
  )
  return own.type.spec.tableRole === 'table' ? standaloneTable(own, locale) : own
}

function standaloneTable(table: Node, locale: Locale): Node {
  const texts = table.children.map(row => row.children.map(textOf))
  const write = standaloneWriter(texts.flat(), locale)
  const rows = table.children.map((row, at) => {
    const cells = row.children.map((cell, column) =>
      withTexts(cell, text => write(text, texts[at]?.[column])),
    )
    return row.copy(Fragment.from(cells))
  })
  return table.copy(Fragment.from(rows))
}

function textOf(cell: Node): string {
  return cell.textBetween(0, cell.content.size, '\n', '\n')
}

function withTexts(node: Node, write: (text: string) => string): Node {
  if (!node.isText) {
    return node.copy(Fragment.from(node.children.map(child => withTexts(child, write))))
  }
  const text = write(node.text ?? '')
  return text === node.text ? node : node.type.schema.text(text, node.marks)
}

// For the texts of a table's cells. What is written can be a part of one, like a price that is struck out
// beside the one that holds.
export function standaloneWriter(
  cells: readonly string[],
  locale: Locale,
): (text: string, cell?: string) => string {
  const isMonthFirst = tellMonthFirst(cells)
  const arePartingCommas = locale !== 'en' && tellThousands(cells)
  return (text, cell = text) => {
    const isTold = isMonthFirst || arePartingCommas
    if (!isTold || (/[\p{L}№#]/u.test(cell) && !readCellValue(cell, 'en'))) return text
    // "1,920 × 1,080" and "11:52:14,199" are none.
    const isAmount = arePartingCommas && readCellValue(text, 'en')?.kind === 'number'
    if (isAmount) return text.replaceAll(',', ' ')
    return isMonthFirst ? text.replace(DAY, isoDay) : text
  }
}

// With its whole year: "7/14/30" are days of a plan, and "10-11-0002" is a code.
const DAY = /(?<![\d/-])(\d\d?)([/-])(\d\d?)\2((?:1\d|20)\d\d)(?![\d/-])/g

// Empty for what is no day.
function firstOf(text: string): string {
  const value = readCellValue(text, 'en')
  return value?.kind === 'day' ? value.first : ''
}

function tellMonthFirst(cells: readonly string[]): boolean {
  const firsts = new Set(cells.flatMap(text => text.match(DAY) ?? []).map(firstOf))
  // Where the day comes first as well, one is a slip. "4/48/2026" is the number of a document.
  return firsts.size === 2 && firsts.has('month') && firsts.has('either')
}

function isoDay(_text: string, month: string, _mark: string, day: string, year: string): string {
  return [year, month.padStart(2, '0'), day.padStart(2, '0')].join('-')
}

const FIGURE = /\d[\d.,]*\d/g
const GROUPED = /^[1-9]\d{0,2}(?:,\d{3})+(?:\.\d+)?$/
// "2,400.50", "1,277,850". "101,102,103" can be rooms.
const CLEAR = /,\d{3}\.\d|(?<!\d)\d\d?,\d{3},\d/

// "0,125", "12,5", "1 250,125" and "80,443,8080" say that commas part no thousands.
function tellThousands(cells: readonly string[]): boolean {
  const isClear = (text: string) => CLEAR.test(text) && readCellValue(text, 'en')?.kind === 'number'
  const isFitting = (figure: string) => !figure.includes(',') || GROUPED.test(figure)
  const areFitting = (text: string) =>
    !/\d[^\S\n]\d{3},\d/.test(text) && (text.match(FIGURE) ?? []).every(isFitting)
  return cells.some(isClear) && cells.every(areFitting)
}
