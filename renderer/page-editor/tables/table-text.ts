/*
 * Writes a table as Markdown, CSV, TSV or a spreadsheet sheet, and finds a first text to call it
 * by. The four formats start from the same grid of lines, and each joins and escapes the lines by
 * its own rules.
 */
import type { Node } from 'prosemirror-model'
import { TableMap } from 'prosemirror-tables'
import type { XlsxSheet } from '../../../shared/channels/export'
import { isCovered } from './cells'
import { strictNumericValue } from './number-format'
import { tableHasHeaderRow } from './table-attrs'

// A table as other programs read it. A merged cell stands in its first place, the others that it
// covers are empty.

// Row by row, the lines of each place.
function tableLineGrid(table: Node): string[][][] {
  const map = TableMap.get(table)
  return Array.from({ length: map.height }, (_, row) =>
    Array.from({ length: map.width }, (_, column) => {
      // The map lists places row by row: with a width of 3, row 1 and column 2 are at 1 * 3 + 2 =
      // 5.
      const pos = map.map[row * map.width + column] ?? -1
      return isCovered(map, row, column) ? [] : cellLines(table.nodeAt(pos))
    }),
  )
}

function cellLines(cell: Node | null): string[] {
  return cell?.children.map(block => block.textContent.trim()).filter(Boolean) ?? []
}

export function tableToMarkdown(table: Node): string {
  const rows = tableLineGrid(table).map(row =>
    row.map(lines => lines.join(' ').replaceAll('|', '\\|')),
  )
  // Has to be read before shift takes the header away, or a table of only a header would get a
  // rule of no columns.
  const width = rows[0]?.length ?? 0
  const header = tableHasHeaderRow(table) ? rows.shift() : undefined
  const line = (cells: readonly string[]) => `| ${cells.join(' | ')} |`
  const rule = Array<string>(width).fill('---')
  // Markdown tables can't go without a header, so an empty one is written where the table has
  // none.
  return [header ?? Array<string>(width).fill(''), rule, ...rows].map(line).join('\n')
}

export function tableToCsv(table: Node): string {
  return tableLineGrid(table)
    .map(row => row.map(lines => csvEscape(lines.join('\n'))).join(','))
    .join('\r\n')
}

function csvEscape(text: string): string {
  // Quotes inside are doubled: a "b" becomes "a ""b""".
  return /[",\r\n]/.test(text) ? `"${text.replaceAll('"', '""')}"` : text
}

export function tableToTsv(table: Node): string {
  return tableLineGrid(table)
    .map(row => row.map(lines => lines.join(' ').replace(/[\t\r\n]+/g, ' ')).join('\t'))
    .join('\r\n')
}

export function tableToXlsxSheet(table: Node): Omit<XlsxSheet, 'name'> {
  const rows = tableLineGrid(table).map(row =>
    row.map(lines => {
      const text = lines.join('\n')
      return strictNumericValue(text) ?? text
    }),
  )
  const map = TableMap.get(table)
  // A merged cell is in the map once for each place it covers; the set leaves one.
  const merges = [...new Set(map.map)]
    .map(pos => map.findCell(pos))
    .filter(({ left, right, top, bottom }) => (right - left) * (bottom - top) > 1)
    .map(({ left, right, top, bottom }) => ({
      s: { r: top, c: left },
      e: { r: bottom - 1, c: right - 1 },
    }))
  return { rows, merges }
}

// By the first thing that its first row says.
export function firstWordsOf(table: Node): string | null {
  const texts = table.firstChild?.children.map(cell => cell.textContent.trim())
  return texts?.find(Boolean) ?? null
}
