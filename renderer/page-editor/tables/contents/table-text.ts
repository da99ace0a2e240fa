/*
 * Writes a table node out as Markdown, tab-separated text, CSV or the rows and merges of a
 * spreadsheet sheet. Each export first has the table laid out as a grid of cell lines, then joins,
 * escapes or converts the cells in its own way. The tab and CSV forms share one locale-dependent
 * conversion of the text, while the sheet form picks a converter for each column.
 */
import type { Node } from 'prosemirror-model'
import { TableMap } from 'prosemirror-tables'
import type { CellText } from '../../../../shared/cells/cell-text'
import { readDaysOfYear } from '../../../../shared/cells/cell-value'
import { textForSheets } from '../../../../shared/cells/grouped-number'
import type { XlsxSheet } from '../../../../shared/channels/export'
import { columnRule } from '../../../../shared/editor/markdown/column-rule'
import { cellLines, tabbedRows, tableGrid } from '../../clipboard-text'
import { columnReader, readCell, shownLocale } from './cells'
import { sheetCell } from './sheet-cell'
import { tableHasHeaderRow } from './table-attrs'

// A table as other programs read it.

export function tableToMarkdown(table: Node): string {
  // A cell has to stay on one line of Markdown, so its lines are joined with spaces, and a pipe
  // inside it is escaped since it would end the cell.
  const rows = tableGrid(table, cellLines).map(row =>
    row.map(lines => lines.join(' ').replaceAll('|', '\\|')),
  )
  // Read before the header is shifted off: a table that is only a header would have no row left to
  // measure.
  const width = rows[0]?.length ?? 0
  const header = tableHasHeaderRow(table) ? rows.shift() : undefined
  const line = (cells: readonly string[]) => `| ${cells.join(' | ')} |`
  const map = TableMap.get(table)
  const rule = Array.from({ length: width }, (_, column) => {
    const places = map.cellsInRect({ left: column, right: column + 1, top: 0, bottom: map.height })
    return columnRule(places.flatMap(place => table.nodeAt(place) ?? []))
  })
  // Markdown wants a header above the rule, so a table without one gets blank cells: with two
  // columns, `|  |  |`.
  return [header ?? Array<string>(width).fill(''), rule, ...rows].map(line).join('\n')
}

export function tableToTsv(table: Node): string {
  return tabbedRows(table, forSheets)
}

/**
 * The text is converted before it is escaped, so the quoting judges what is really written.
 */
export function tableToCsv(table: Node): string {
  return tableGrid(table, cellLines)
    .map(row => row.map(lines => csvEscape(forSheets(lines.join('\n')))).join(','))
    .join('\r\n')
}

function forSheets(text: string): string {
  return textForSheets(text, shownLocale())
}

/**
 * `5" pipe, long` becomes `"5"" pipe, long"`.
 */
function csvEscape(text: string): string {
  return /[",\r\n]/.test(text) ? `"${text.replaceAll('"', '""')}"` : text
}

export function tableToXlsxSheet(table: Node): Omit<XlsxSheet, 'name'> {
  const locale = shownLocale()
  const texts = tableGrid(table, cell => readCell(cell, each => cellLines(each).join('\n')))
  const map = TableMap.get(table)
  const columns = Array.from({ length: map.width }, (_, column) => {
    const cells = texts.map(row => row[column]?.counted ?? '')
    // Judged over the whole column, since one cell alone doesn't settle how it is read.
    const days = readDaysOfYear(cells, locale)
    const reader = columnReader(table, column)
    return (text: CellText) =>
      // A date there has a year.
      days?.has(text.counted) ? text.written : sheetCell(text, reader)
  })
  const rows = texts.map(row => row.map((text, column) => columns[column]?.(text) ?? text.written))
  // The map repeats a merged cell's position in every place it covers, so the set leaves one of
  // each. Right and bottom are exclusive there but inclusive in a merge: a cell over columns 1 and
  // 2 of row 0 has left 1 and right 3, and ends at c 2.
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
  // Null comes out both for a table with no row and for a first row of blank cells.
  const texts = table.firstChild?.children.map(cell => cell.textContent.trim())
  return texts?.find(Boolean) ?? null
}
