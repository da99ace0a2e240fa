import { readCellValue } from '../../cells/cell-value'
import { textsIn } from './lines'

// Spreadsheets show numbers and days as their own language writes them, and tell beside that what
// they mean. A page keeps the text alone, so it gets one that every language of the window reads
// alike: a blank parts thousands, and the year stands in front. What can't be read stays as shown.

export function settleSpreadsheetValues(root: Element): void {
  for (const cell of root.querySelectorAll('[sdval], [data-sheets-value]')) {
    const sheetsValue = cell.getAttribute('data-sheets-value') ?? ''
    const told =
      cell.getAttribute('sdval') ?? /"3":(-?[\d.]+(?:E[+-]?\d+)?)/i.exec(sheetsValue)?.[1]
    // It has the decimal mark of its language.
    const value = Number(told?.replace(',', '.'))
    if (!Number.isNaN(value)) rewrite(cell, text => toldValue(text, value))
  }
  for (const { textContent } of root.querySelectorAll('style')) {
    const sheet = textContent ?? ''
    const [, mark] = /mso-displayed-decimal-separator:\s*"\\?([.,])/.exec(sheet) ?? []
    if (!mark) continue
    const [, groupMark = '.,'] = /mso-displayed-thousand-separator:\s*"\\?(.)/.exec(sheet) ?? []
    const ownMarks = mark + groupMark
    // Texts that were put at the right say so by their class. Amounts that fill the cell, with the
    // currency at its beginning, have their format alone.
    const cellsOf = (format: RegExp) => [...sheet.matchAll(format)].map(([, name]) => `td.${name}`)
    const numbers = ['td[align=right]', ...cellsOf(NUMBER_FORMAT)]
    const owed = cellsOf(RED_FORMAT)
      .map(cell => `${cell} ${RED}`)
      .join()
    for (const cell of root.querySelectorAll(numbers.join())) {
      const sign = owed && cell.querySelector(owed) ? -1 : 1
      rewrite(cell, text => {
        // "12.500" of a Russian sheet is a text: its numbers have other marks.
        const marks = text.match(/(?<=\d)[.,](?=\d)/g) ?? []
        if (marks.some(each => !ownMarks.includes(each))) return text
        return alikeNumber(withMinus(text.replace(OWED, '-$1'), sign), mark) ?? text
      })
    }
  }
}

const NUMBER_FORMAT = /\.(xl\w+)\s*\{[^}]*mso-number-format:(?!\s*(?:General|"?\\@))/g
// Of what is owed some show the colour alone. It is an element in the cell: one that the user chose isn't.
// With a condition, as in "[Green][>=50]0;[Red]0", it says something else.
const RED_FORMAT = /\.(xl\w+)\s*\{[^}<>=]*;\\?\[Red\b/g
const RED = 'font:is([color="#FF0000" i], [color=red i])'

// A sign and its distance from the number can have elements of their own. Figures in several are a text:
// two lines, or a price beside one that is struck out.
function rewrite(cell: Element, write: (text: string) => string): void {
  const parts = [...textsIn(cell)]
  const [figure, ...others] = parts.filter(({ nodeValue }) => /\d/.test(nodeValue ?? ''))
  if (!figure || others.length > 0) return
  const text = parts.map(({ nodeValue }) => nodeValue).join('')
  const shown = text.replace(/\s+/g, ' ').trim()
  const written = write(shown)
  if (written === shown) return
  for (const part of parts) part.nodeValue = part === figure ? written : ''
}

// `text` is what the spreadsheet shows of the value, with units that it may have.
export function toldValue(text: string, value: number): string {
  return toldDay(text, value) ?? toldNumber(text, value)
}

// With points between them the day comes first everywhere.
const DATE = /(?<!\d)\d{1,4}([/-])\d{1,2}\1\d{1,4}(?!\d)/
const FIRST_DAY = Date.UTC(1899, 11, 30)

// Null: the number doesn't name the day that is shown.
function toldDay(text: string, value: number): string | null {
  const [shown = ''] = DATE.exec(text) ?? []
  const figures = shown.split(/\D/).map(figure => Number(figure) % 100)
  // Hours that were added up can miss midnight by a hair.
  const day = new Date(FIRST_DAY + Math.floor(value + 1e-6) * 86_400_000)
  const told = [day.getUTCFullYear() % 100, day.getUTCMonth() + 1, day.getUTCDate()]
  const isShown = told.every(figure => figures.includes(figure))
  if (isShown) return text.replace(shown, day.toISOString().slice(0, 10))
  // Of "1853" the number lies below zero.
  return text.includes(`${day.getUTCFullYear()}`) ? text : null
}

function toldNumber(text: string, value: number): string {
  const [, , figure = ''] = NUMBER.exec(text) ?? []
  const digits = Number(figure.replace(/\D/g, ''))
  const size = Math.abs(value) * (text.includes('%') ? 100 : 1)
  // "1.250M" and "1,250K" can be the same.
  if (size > digits * 2 && /\p{L}/u.test(text)) return text
  // What is shown can be rounded, but not to its thousandth.
  const isWhole = /^[1-9].*[.,]\d{3}$/.test(figure) && size > digits / 2
  const [mark = ''] = isWhole ? [] : (/[.,](?=\d+$)/.exec(figure) ?? [])
  const signed = withMinus(text, value)
  return alikeNumber(signed, mark) ?? partThousands(signed, mark)?.text ?? signed
}

// Null: it says more than a number that pages can read.
export function alikeNumber(text: string, decimalMark: string): string | null {
  const parted = partThousands(text, decimalMark)
  if (!parted) return null
  const isAlike = (each: string) =>
    (['ru', 'en'] as const).every(locale => {
      const read = readCellValue(each, locale)
      return read?.kind === 'number' && Math.abs(read.value) === parted.size
    })
  // One more digit tells "1,250" from a thousand.
  return [parted.text, parted.text.replace(/(?<=\d)(?=\D*$)/, '0')].find(isAlike) ?? null
}

const NUMBER = /^(\D*?)(\d(?:[\d.,'’\s]*\d)?)(\D*)$/
// Indian ones have two digits, and commas.
const GROUPS = /^\d{1,3}(?:([.,'’\s])(?:(?<=,)\d\d\1)*\d{3})+$/

function partThousands(text: string, decimalMark: string): { text: string; size: number } | null {
  const [, before = '', figure = '', behind = ''] = NUMBER.exec(text) ?? []
  const [whole = '', fraction = '', ...more] = decimalMark ? figure.split(decimalMark) : [figure]
  const digits = whole.replace(/\D/g, '')
  const isGrouped = digits !== whole
  if (!whole || more.length > 0 || (isGrouped && !GROUPS.test(whole))) return null
  const parted = isGrouped ? digits.replace(/\B(?=(?:\d{3})+$)/g, '\u00a0') : digits
  return {
    text: before + parted + (fraction && decimalMark + fraction) + behind,
    size: Number(`${digits}.${fraction}`),
  }
}

// Accountants put brackets around what is owed.
const OWED = /^\s*\((.*)\)\s*$/

// Others only write it red.
export function withMinus(text: string, value: number): string {
  if (value >= 0) return text
  // "1'250" and "1.467.062" are no numbers of a page yet: only the sign is asked for.
  const shown = readCellValue(text.replace(/(?<=\d)[.,'’\s](?=\d{3}(?!\d))/g, ''), 'en')
  const isRed = shown?.kind === 'number' && shown.value > 0
  return isRed ? `-${text}` : text.replace(OWED, '-$1')
}
