import { Fragment, type Node, Slice } from 'prosemirror-model'
import { TableMap } from 'prosemirror-tables'
import type { CellText } from '../../../../shared/cells/cell-text'
import { readCellValue, readDaysOfYear } from '../../../../shared/cells/cell-value'
import { readAmong } from '../../../../shared/cells/column-values'
import type { XlsxSheet } from '../../../../shared/channels/export'
import { columnRule } from '../../../../shared/editor/markdown/column-rule'
import { comparedCode } from '../../../../shared/editor/schema/html-block'
import { zelkoraSchema } from '../../../../shared/editor/schema/schema'
import { boxSign, numberSign } from '../../../../shared/text/list-signs'
import { readBlockText } from '../../search/block-texts'
import { isCovered, readCell, shownLocale } from './cells'
import { sheetCell } from './sheet-cell'
import { isNoteTable, tableHasHeaderRow } from './table-attrs'

// A table as other programs read it. A merged cell stands in its first place, the others that it
// covers are empty.

// Row by row, what stands in each place.
function tableGrid<Content>(table: Node, read: (cell: Node | null) => Content): Content[][] {
  const map = TableMap.get(table)
  return Array.from({ length: map.height }, (_, row) =>
    Array.from({ length: map.width }, (_, column) => {
      // A selection that ends inside a table leaves its last row short.
      const pos = map.map[row * map.width + column]
      return read(!pos || isCovered(map, row, column) ? null : table.nodeAt(pos))
    }),
  )
}

// Entries of a list are lines too, with their ticks, and a file is its name.
function cellLines(cell: Node | null): string[] {
  return blocksOf(new Slice(cell?.content ?? Fragment.empty, 0, 0), ['checklist'])
    .join('\n')
    .split('\n')
    .map(line => line.trim())
    .filter(Boolean)
}

// What a block writes for itself, like the title of a section or the lines of code.
function ownText(node: Node): string {
  if (node.type.name !== 'html_block') return readBlockText(node)?.text ?? ''
  return comparedCode(node.attrs.html)
    .map(({ source }) => source)
    .join('\n\n')
}

// What is copied, for programs that take nothing but text: cells as spreadsheets write them.
export function plainTextOf(slice: Slice): string {
  const { content } = slice
  // A range of cells comes without its table.
  if (content.firstChild?.type.spec.tableRole === 'row') {
    return tableToTsv(zelkoraSchema.node('zelkora_table', null, content))
  }
  let lineCount = 0
  content.descendants(({ isTextblock }) => {
    if (isTextblock) lineCount += 1
    return lineCount < 2
  })
  // Words out of one entry are no list.
  return blocksOf(slice, lineCount > 1 ? LISTS : []).join('\n\n')
}

const LISTS = ['bullet_list', 'ordered_list', 'checklist']

// `signed`: the lists that have their numbers, dots and ticks.
function blocksOf({ content, openStart }: Slice, signed: readonly string[]): string[] {
  // The selection begins in them, behind their titles.
  const entered = new Set<Node>()
  for (let node = content.firstChild; node && entered.size < openStart; node = node.firstChild) {
    entered.add(node)
  }
  const blocks: string[] = []
  content.nodesBetween(0, content.size, node => {
    if (signed.includes(node.type.name)) {
      blocks.push(listLines(node).join('\n'))
      return false
    }
    const isGrid = isNoteTable(node) && TableMap.get(node).map.length > 1
    const text = entered.has(node) ? '' : ownText(node)
    if (isGrid) blocks.push(tableToTsv(node))
    else if (node.isTextblock) blocks.push(node.textBetween(0, node.content.size, '', '\n'))
    else if (node.isBlock && text) blocks.push(text)
    return !isGrid && !node.isTextblock
  })
  return blocks
}

function isList({ type }: Node): boolean {
  return LISTS.includes(type.name)
}

// As the export to text writes them.
function listLines(list: Node, indent = ''): string[] {
  const { order, letters } = list.attrs
  return list.children.flatMap((entry, index) => {
    const { done } = entry.attrs
    const number = list.type.name === 'ordered_list' && numberSign(order + index, letters)
    const sign = number || (done === undefined ? '-' : boxSign(done))
    const blocks = entry.isTextblock ? [entry] : entry.children
    const lines = blocks.flatMap(block =>
      isList(block)
        ? listLines(block, `${indent}  `)
        : blocksOf(new Slice(Fragment.from(block), 0, 0), LISTS).join('\n'),
    )
    // A selection can begin below the text of an entry.
    const [first, ...others] = blocks[0] && isList(blocks[0]) ? [] : lines
    return first === undefined ? lines : [`${indent}${sign} ${first}`, ...others]
  })
}

export function tableToMarkdown(table: Node): string {
  const rows = tableGrid(table, cellLines).map(row =>
    row.map(lines => lines.join(' ').replaceAll('|', '\\|')),
  )
  const width = rows[0]?.length ?? 0
  const header = tableHasHeaderRow(table) ? rows.shift() : undefined
  const line = (cells: readonly string[]) => `| ${cells.join(' | ')} |`
  const map = TableMap.get(table)
  const rule = Array.from({ length: width }, (_, column) => {
    const places = map.cellsInRect({ left: column, right: column + 1, top: 0, bottom: map.height })
    return columnRule(places.flatMap(place => table.nodeAt(place) ?? []))
  })
  return [header ?? Array<string>(width).fill(''), rule, ...rows].map(line).join('\n')
}

export function tableToCsv(table: Node): string {
  return tableGrid(table, cellLines)
    .map(row => row.map(lines => csvEscape(withPlainMinus(lines.join('\n')))).join(','))
    .join('\r\n')
}

function csvEscape(text: string): string {
  return /[",\r\n]/.test(text) ? `"${text.replaceAll('"', '""')}"` : text
}

export function tableToTsv(table: Node): string {
  return tableGrid(table, cellLines)
    .map(row =>
      row.map(lines => withPlainMinus(lines.join(' ').replace(/[\t\r\n]+/g, ' '))).join('\t'),
    )
    .join('\r\n')
}

// Spreadsheets take an amount with the true minus for a text.
function withPlainMinus(text: string): string {
  const written = readCellValue(text, shownLocale())
  const isBelowZero = written?.kind === 'number' && written.value < 0
  return isBelowZero ? text.replace(/[\p{Pd}\u2212]/u, '-') : text
}

export function tableToXlsxSheet(table: Node): Omit<XlsxSheet, 'name'> {
  const locale = shownLocale()
  const texts = tableGrid(table, cell => readCell(cell, each => cellLines(each).join('\n')))
  const map = TableMap.get(table)
  const columns = Array.from({ length: map.width }, (_, column) => {
    const cells = texts.map(row => row[column]?.counted ?? '')
    const days = readDaysOfYear(cells, locale)
    const read = readAmong(() => cells.map(text => readCellValue(text, locale)))
    return (text: CellText) =>
      // A date there has a year.
      days?.has(text.counted)
        ? text.written
        : sheetCell(text, read(readCellValue(text.counted, locale)), locale)
  })
  const rows = texts.map(row => row.map((text, column) => columns[column]?.(text) ?? text.written))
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
