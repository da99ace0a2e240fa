/*
 * Turns tables from the clipboard into a grid of cells or a table node, and puts them into the
 * page. Parsing tries an HTML table first, then text with tabs, then Markdown, and pads the result
 * to a rectangle. A grid becomes a table node, which either replaces the selection as a new table
 * or is written over the cells of the table around the selection. Tables in page content take a
 * path of their own, as nodes, so that their formatting survives. Functions that take a dispatch
 * follow the ProseMirror convention: without it they change nothing and still answer whether they
 * apply.
 */
import {
  type Attrs,
  Fragment,
  type Node,
  type NodeType,
  type Schema,
  Slice,
} from 'prosemirror-model'
import { type EditorState, Selection, type Transaction } from 'prosemirror-state'
import { isInTable, selectedRect, TableMap } from 'prosemirror-tables'
import { styleOf } from '../../shared/editor/css-value'
import { safeColor } from '../../shared/editor/foreign/paper-look'
import { standaloneWriter } from '../../shared/editor/foreign/standalone-cells'
import {
  collapsedText,
  hasSignificantContent,
  parseHtmlPayload,
} from '../../shared/editor/html-payload'
import { withWholeTables } from '../../shared/editor/table-places'
import { MAX_CELL_SPAN } from '../../shared/limits'
import { putOver } from './input/across-cells'
import { shownLocale } from './tables/contents/cells'
import { isRowHidden } from './tables/contents/filter-plugin'
import { withCellsWritten } from './tables/contents/write-cells'

// Tables that come by the clipboard: from spreadsheets and word processors, as text with
// tabs, or as Markdown.

export interface GridCell {
  text: string
  /**
   * Null where the source names no usable color.
   */
  background: string | null
  // Instead of the text: it keeps its marks.
  content?: Node | Fragment
}

/**
 * Rows first, then cells. Parsers may give rows of different lengths; normalizeGrid evens them
 * out.
 */
export type ClipboardGrid = GridCell[][]

/**
 * The difference decides what follows: with none the plain text is still tried, with dirty it is
 * not, as a grid would lose what stands around the table.
 */
export type HtmlTable =
  | { state: 'none' }
  // A table among other things, or one without rows.
  | { state: 'dirty' }
  | { state: 'clean'; grid: ClipboardGrid }

/**
 * Counted in UTF-16 units, 2,097,152 of them, and compared with the longer of the HTML and the
 * text.
 */
export const NOTE_PASTE_PAGE_CHARS = 2 * 1024 * 1024

/**
 * Null means that the clipboard is not taken as a grid. With isForCells, lines that merely begin
 * with a tab may count as rows too.
 */
export function parseClipboardGrid(
  html: string,
  text: string,
  isForCells = false,
): ClipboardGrid | null {
  // Copied from a page: the editor knows more about it than this.
  if (html.includes('data-pm-slice')) return null
  if (Math.max(html.length, text.length) > NOTE_PASTE_PAGE_CHARS) return null
  const table: HtmlTable = html ? analyzeHtmlTable(html) : { state: 'none' }
  if (table.state === 'dirty') return null
  // Runs only when there is no HTML table. HTML that looks like written text rules out the reading
  // by tabs, but not the one as Markdown.
  const textGrid = () =>
    (WRITTEN_TEXT.test(html) ? null : parseTsv(text, isForCells)) ?? parseMarkdownTable(text)
  const grid = table.state === 'clean' ? table.grid : textGrid()
  return grid && grid.length > 0 ? withStandaloneTexts(normalizeGrid(grid)) : null
}

/**
 * The writer is made from all texts of the grid together, before any one of them is rewritten.
 */
function withStandaloneTexts(grid: ClipboardGrid): ClipboardGrid {
  const texts = grid.flat().map(({ text }) => text)
  const write = standaloneWriter(texts, shownLocale())
  return grid.map(row => row.map(cell => ({ ...cell, text: write(cell.text) })))
}

// Tabs part the marks of lists from their items there, or are distances within a line.
const WRITTEN_TEXT = /<(?:p|li|h[1-6])[\s>]|mso-tab-count|Apple-tab-span/i

export function analyzeHtmlTable(html: string): HtmlTable {
  if (!/<table/i.test(html)) return { state: 'none' }
  const { body } = parseHtmlPayload(html, new DOMParser())
  // Nested tables are found here as well, so a table within a cell makes the result dirty.
  const [table, ...others] = body.querySelectorAll('table')
  if (!table) return { state: 'none' }
  // Taken out first, so that the check for other content sees just what stood around it.
  table.remove()
  // A grid holds the texts of cells only: pictures and a caption would be lost.
  const hasMore = table.querySelector('img') !== null || hasText(table.querySelector('caption'))
  if (others.length > 0 || hasMore || hasSignificantContent(body)) return { state: 'dirty' }
  const grid = gridFromTableElement(table)
  return grid ? { state: 'clean', grid } : { state: 'dirty' }
}

/**
 * Rows without any cell are dropped; if none is left the result is null, which the caller reports
 * as dirty.
 */
function gridFromTableElement(table: Element): ClipboardGrid | null {
  const rows = [...table.querySelectorAll('tr')]
    .map(row => [...row.children].filter(cell => cell.matches('td, th')).flatMap(cellsOf))
    .filter(row => row.length > 0)
  return rows.length > 0 ? rows : null
}

/**
 * A grid knows no merged cells, so a colspan of 3 becomes the text and two empty cells with the
 * same background. That keeps the following cells in their columns.
 */
function cellsOf(cell: Element): GridCell[] {
  const background = cellBackground(cell)
  const span = Number.parseInt(cell.getAttribute('colspan') ?? '', 10) || 1
  // A missing or unreadable colspan counts as 1. The limit keeps a huge number in the HTML from
  // creating as many cells.
  const rest = Math.min(MAX_CELL_SPAN, Math.max(1, span)) - 1
  return [
    { text: cellText(cell), background },
    ...Array.from({ length: rest }, () => ({ text: '', background })),
  ]
}

function hasText(element: Element | null): boolean {
  return element !== null && collapsedText(element) !== ''
}

// The words of two lines must not become one, nor those of one line two: programs break
// the lines of their HTML anywhere.
function cellText(cell: Element): string {
  // The spaces go into a copy, so the parsed table stays as it was.
  const copy = cell.cloneNode(true) as Element
  for (const line of copy.querySelectorAll('br, div, li, p')) line.after(' ')
  return collapsedText(copy).replace(/\s+/g, ' ')
}

/**
 * The style goes before the old bgcolor attribute, and a value that safeColor does not accept
 * gives way to the next.
 */
function cellBackground(cell: Element): string | null {
  const style = styleOf(cell)
  return (
    safeColor(style.get('background-color')) ??
    safeColor(style.get('background')) ??
    safeColor(cell.getAttribute('bgcolor'))
  )
}

const plainCell = (text: string): GridCell => ({ text, background: null })

/**
 * Null unless the text as a whole reads as rows. One line of prose without a tab is enough to
 * refuse it.
 */
export function parseTsv(text: string, isForCells = false): ClipboardGrid | null {
  if (!text.includes('\t')) return null
  // Quoted cells are flattened before the split, as their inner line breaks would tear rows apart.
  // Line breaks at the end go too, or they would add empty rows.
  const lines = withPlainCells(text.replace(/\r\n?/g, '\n')).replace(/\n+$/, '').split('\n')
  // A tab at the beginning is an indentation, or an empty cell before others.
  const hasCells = (line: string) => /^[ \t]*[^ \t].*\t/.test(line)
  const isRow = (line: string) => hasCells(line) || (isForCells && line.includes('\t'))
  // At least one line needs a tab behind some text: "a⇥b" has one, "⇥a" does not. So text that is
  // merely indented is no grid, even with isForCells.
  const isGrid = lines.some(hasCells) && lines.every(line => line.trim() === '' || isRow(line))
  return isGrid ? lines.map(line => line.split('\t').map(plainCell)) : null
}

// Spreadsheets put quotes around a cell of several lines.
function withPlainCells(text: string): string {
  // Only quotes that enclose a tab or a line break are taken as packing: a cell "a ""b"" with c on
  // a second line becomes a "b" c, while a plain "x" keeps its quotes.
  return text.replace(/(?<=^|[\t\n])"((?:[^"]|"")*)"(?=[\t\n]|$)/g, (quoted, cell: string) =>
    /[\t\n]/.test(cell) ? cell.replaceAll('""', '"').replace(/[\t\n]+/g, ' ') : quoted,
  )
}

/**
 * Needs a header, a separator and a pipe in every line, so a blank line between rows already
 * refuses it. The separator is left out of the grid, and a header of one column is not enough.
 */
export function parseMarkdownTable(text: string): ClipboardGrid | null {
  const lines = text.replace(/\r\n?/g, '\n').trim().split('\n')
  const [header, separator, ...rows] = lines
  if (header === undefined || separator === undefined) return null
  if (!lines.every(line => line.includes('|')) || !isMarkdownSeparatorRow(separator)) return null
  const grid = [header, ...rows].map(splitMarkdownRow)
  return (grid[0]?.length ?? 0) >= 2 ? grid : null
}

/**
 * The outer pipes may be missing, but one pipe has to be there: "--- | :-:" passes, a bare "---"
 * is a rule and does not.
 */
function isMarkdownSeparatorRow(line: string): boolean {
  const text = line.trim()
  return text.includes('|') && /^\|?(?: *:?-+:? *\|)* *:?-+:? *\|?$/.test(text)
}

/**
 * One outer pipe goes at each end, else there would be empty cells there. An escaped pipe does not
 * split: "| a \| b | c |" gives "a | b" and "c".
 */
function splitMarkdownRow(line: string): GridCell[] {
  return line
    .trim()
    .replace(/^\|/, '')
    .replace(/(?<!\\)\|$/, '')
    .split(/(?<!\\)\|/)
    .map(cell => plainCell(cell.replaceAll('\\|', '|').trim()))
}

/**
 * Short rows are filled at the right: beside a row of 3, a row of 1 gets two empty cells.
 */
function normalizeGrid(grid: ClipboardGrid): ClipboardGrid {
  const width = widthOf(grid)
  return grid.map(row => [
    ...row,
    ...Array.from({ length: width - row.length }, () => plainCell('')),
  ])
}

function widthOf(grid: ClipboardGrid): number {
  return grid.reduce((width, row) => Math.max(width, row.length), 0)
}

// A table that was copied alone, as the page reads it: with links, formatting and merged
// cells. Only empty lines stand around it.
export function copiedTableOf(content: Fragment): Node | null {
  const { firstChild } = content
  // A range of cells comes without its table, and can be torn at its ends.
  const role = firstChild?.type.spec.tableRole
  if (firstChild && role && role !== 'table') {
    const { table_row, zelkora_table } = tableTypes(firstChild.type.schema)
    // Loose rows go straight into a new table; loose cells first need a row around them.
    const rows = role === 'row' ? content : table_row.create(null, content)
    return withWholeTables(zelkora_table.create(null, rows))
  }
  let table: Node | null = null
  for (const node of content.content) {
    const isBlank = node.isTextblock && node.textContent.trim() === ''
    // A second table, or anything else that is not an empty line, means the table was not copied
    // alone.
    if (!isBlank && (table || !isTable(node))) return null
    if (!isBlank) table = node
  }
  return table
}

export function isTable({ type }: Node): boolean {
  return type.spec.tableRole === 'table'
}

// Plain paragraphs pasted into a table: one below the other.
export function paragraphsAsColumnGrid(fragment: Fragment): ClipboardGrid | null {
  // A single paragraph gives null. Each row carries the paragraph node itself, so its marks reach
  // the cell.
  const grid: ClipboardGrid = []
  let isPlain = fragment.childCount >= 2
  fragment.forEach(node => {
    isPlain &&= node.type.name === 'paragraph'
    grid.push([{ text: node.textContent, background: null, content: node }])
  })
  return isPlain ? grid : null
}

/**
 * The grid should be even in width, as parseClipboardGrid leaves it, because rows are built just
 * as they come. With headerRow the first row gets header cells.
 */
export function gridToTableNode(
  grid: ClipboardGrid,
  schema: Schema,
  options: { headerRow?: boolean } = {},
): Node {
  const { table_cell, table_header, table_row, zelkora_table } = tableTypes(schema)
  const rows = grid.map((row, index) => {
    const type = options.headerRow && index === 0 ? table_header : table_cell
    return table_row.create(
      null,
      row.map(cell => makeCellNode(schema, type, cell)),
    )
  })
  return zelkora_table.create(null, rows)
}

function makeCellNode(schema: Schema, type: NodeType, cell: GridCell, base: Attrs = {}): Node {
  // ProseMirror refuses empty text nodes, so an empty cell gets a paragraph without content. Given
  // content takes precedence over the text.
  const text = cell.text ? schema.text(cell.text) : null
  const content = cell.content ?? schema.node('paragraph', null, text ?? [])
  return type.create({ ...base, background: cell.background }, content)
}

export function insertGridAsTable(
  state: EditorState,
  dispatch: ((tr: Transaction) => void) | undefined,
  grid: ClipboardGrid,
): boolean {
  return insertTable(state, dispatch, gridToTableNode(grid, state.schema))
}

export function insertTable(
  state: EditorState,
  dispatch: ((tr: Transaction) => void) | undefined,
  table: Node,
  colWidths?: readonly (number | null)[],
): boolean {
  // Widths are set before the insertion, on the node, so that both arrive in one transaction.
  const sized = colWidths ? withColumnWidths(table, colWidths) : table
  dispatch?.(putOver(state, new Slice(Fragment.from(sized), 0, 0)))
  return true
}

function withColumnWidths(table: Node, widths: readonly (number | null)[]): Node {
  const { map, width } = TableMap.get(table)
  const columns = new Map<number, number>()
  // The map lists a merged cell once for each place it covers. Its first entry is its top left
  // corner, and the remainder gives the column: entry 4 at width 3 is column 1.
  for (const [at, pos] of map.entries()) if (!columns.has(pos)) columns.set(pos, at % width)
  const rows: Node[] = []
  table.forEach((row, rowPos) => {
    const cells: Node[] = []
    row.forEach((cell, cellPos) => {
      // Map positions count from inside the table; the 1 steps over the opening of the row.
      const column = columns.get(rowPos + 1 + cellPos) ?? 0
      // None is a zero among others.
      const own = widths.slice(column, column + cell.attrs.colspan).map(each => each ?? 0)
      // A cell needs one width for each column it spans: with widths 80, null, 120, a cell over
      // the last two gets 0 and 120. If none is known it stays null, without a fixed width.
      const colwidth = own.some(Boolean) ? own : null
      cells.push(cell.type.create({ ...cell.attrs, colwidth }, cell.content))
    })
    rows.push(row.copy(Fragment.from(cells)))
  })
  return table.copy(Fragment.from(rows))
}

// From the selected cell on; the table grows as needed. Rows that a filter hides keep what they
// hold.
export function pasteGridIntoTable(
  state: EditorState,
  dispatch: ((tr: Transaction) => void) | undefined,
  grid: ClipboardGrid,
  options: PasteOptions = {},
): boolean {
  return pasteCellsIntoTable(state, dispatch, gridToTableNode(grid, state.schema), options)
}

interface PasteOptions {
  // Repeated in all selected cells.
  fillsSelection?: boolean
  // Writes nothing at all where a cell holds something.
  onlyIntoEmpty?: boolean
}

/**
 * False means that nothing was written, either outside a table or because onlyIntoEmpty met a
 * filled cell. The caller can then treat the paste differently.
 */
export function pasteCellsIntoTable(
  state: EditorState,
  dispatch: ((tr: Transaction) => void) | undefined,
  cells: Node,
  { fillsSelection = false, onlyIntoEmpty = false }: PasteOptions = {},
): boolean {
  if (!isInTable(state)) return false
  // tableStart lies just inside the table, so the table node itself is at tableStart - 1.
  const { map, table, tableStart, top, left, bottom, right } = selectedRect(state)
  const size = TableMap.get(cells)
  // Nothing to write, yet the paste counts as handled.
  if (size.width === 0) return true
  // Rows below the present end are still to be added, so no filter hides them.
  const isShown = (row: number) => row >= map.height || !isRowHidden(state, tableStart - 1, row)
  const rows: number[] = []
  // Collects the target rows and passes over hidden ones: two rows pasted at row 1 with row 2
  // hidden go to 1 and 3. With fillsSelection it goes on to the end of the selection.
  for (let row = top; rows.length < size.height || (fillsSelection && row < bottom); row++) {
    if (isShown(row)) rows.push(row)
  }
  const width = Math.max(size.width, fillsSelection ? right - left : 0)
  // Places outside the present table are free. A cell counts as empty only if it holds a single
  // text block without content.
  const isTaken = (row: number, column: number) => {
    const isOld = row < map.height && column < map.width
    const cell = isOld ? table.nodeAt(map.map[row * map.width + column] ?? -1) : null
    // A picture has no content, but is one.
    const line = cell?.childCount === 1 ? cell.firstChild : null
    return cell !== null && !(line?.isTextblock && line.childCount === 0)
  }
  const columns = Array.from({ length: width }, (_, at) => left + at)
  // Checked for all targets before anything is written, so there is no half-finished paste.
  if (onlyIntoEmpty && rows.some(row => columns.some(column => isTaken(row, column)))) return false

  const grown = withCellsWritten(table, cells, { rows, left, width })
  // The whole table is exchanged in one step, so growing and writing are undone together.
  const tr = state.tr.replaceWith(tableStart - 1, tableStart - 1 + table.nodeSize, grown)
  // One writes on in what was pasted, not behind the table.
  const now = TableMap.get(grown)
  // Uses the map of the new table, as cells may have moved and rows been added. This is the last
  // target row at the last pasted column.
  const cell = now.map[(rows.at(-1) ?? 0) * now.width + left + width - 1] ?? 0
  // The position just before the closing of that cell; from there the selection is sought
  // backward, into its text.
  const end = tableStart + cell + (grown.nodeAt(cell)?.nodeSize ?? 0) - 1
  dispatch?.(tr.setSelection(Selection.near(tr.doc.resolve(end), -1)).scrollIntoView())
  return true
}

/**
 * Looks the four types up in one place, so that callers get them without checks of their own; a
 * schema that lacks one of them throws.
 */
function tableTypes(schema: Schema) {
  const { table_cell, table_header, table_row, zelkora_table } = schema.nodes
  if (!table_cell || !table_header || !table_row || !zelkora_table) {
    throw new Error("The page's schema has no tables")
  }
  return { table_cell, table_header, table_row, zelkora_table }
}
