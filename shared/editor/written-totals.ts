import { type CellText, cellTextOf } from '../cells/cell-text'
import { ColumnReader } from '../cells/column-values'
import { formatNumericText } from '../cells/grouped-number'
import { decodeHtmlEntities } from '../items/links'
import { MAX_CELL_SPAN } from '../limits'
import { tokenizeHtml } from '../pages/rich-to-text'
import type { Locale } from '../settings/record'
import { boxSign } from '../text/list-signs'
import { t } from '../translate'
import { columnTotal, parseColumnList, parseTableAggs } from './column-totals'
import { escapeText } from './html-text'
import { cellMatchesFilter, parseTableFilters } from './row-filters'
import { TOTALS_CLASS } from './schema/table-nodes'

// A stored page for people who read it elsewhere: its tables have their totals as a last row, and
// amounts that stay in one line. All rows are there, also those that a filter hides in the window,
// and so they all count.
export function withTotals(html: string, locale: Locale): string {
  return withTablesOf(html, { locale, hasHidden: true })
}

// The same as it looks in the window: without what a filter hides, in the totals too, with the numbers of
// rows, and with columns of numbers as the language writes them.
export function asShown(html: string, locale: Locale): string {
  return withTablesOf(html, { locale, hasHidden: false })
}

const SHOWS_TOTALS = ' data-table-summary="true"'
const IS_FILTERED = ' data-table-filter="true"'
const HAS_ROW_NUMBERS = ' data-row-numbers="true"'

interface Manner {
  locale: Locale
  // Whether rows that a filter hides are there.
  hasHidden: boolean
}

// Takes the place of a part of the page.
interface Edit {
  from: number
  to: number
  text: string
}

function withTablesOf(html: string, manner: Manner): string {
  if (!html.includes('<table')) return html
  // One in another is a part of its cell.
  const tables: WrittenTable[] = []
  const edits: Edit[] = []
  let at = 0
  for (const { kind, value, tag } of tokenizeHtml(html)) {
    const [from, to] = [at, at + value.length]
    at = to
    if (kind === 'text') continue
    if (tag === 'table' && kind === 'open') tables.push(new WrittenTable(value, html, manner))
    else if (tag === 'table') edits.push(...(tables.pop()?.edits(from) ?? []))
    else if (kind === 'open') tables.at(-1)?.open(tag, value, from, to)
    else tables.at(-1)?.close(tag, from, to)
  }
  let written = ''
  let done = 0
  for (const { from, to, text } of edits.sort((a, b) => a.from - b.from)) {
    // With a row goes the table in it.
    if (from < done) continue
    written += html.slice(done, from) + text
    done = to
  }
  return written + html.slice(done)
}

// Where something stands in the page.
interface Range {
  from: number
  to: number
}

interface WrittenRow extends Range {
  // Where its cells begin.
  start: number
}

interface WrittenCell extends Range {
  row: number
  rows: number
  column: number
  text?: CellText
}

class WrittenTable {
  private readonly rows: WrittenRow[] = []
  // By column, the cells that stand in it. A merged one stands in several.
  private readonly columns: WrittenCell[][] = []
  // By column, the first row that no cell from above reaches into.
  private readonly free: number[] = []
  private cell: WrittenCell | null = null
  private column = 0
  private firstBodyRow = 0
  private hasMergedCells = false
  private readonly formats: readonly unknown[]
  private readonly readers: ColumnReader[] = []

  constructor(
    private readonly tag: string,
    private readonly html: string,
    private readonly manner: Manner,
  ) {
    this.formats = parseColumnList(listIn(tag, 'formats'), format => format)
  }

  open(tag: string, value: string, from: number, to: number): void {
    if (tag === 'tr') {
      this.rows.push({ from, to, start: to })
      this.column = 0
    }
    if (tag !== 'td' && tag !== 'th') return
    const row = this.rows.length - 1
    if (tag === 'th' && row === 0) this.firstBodyRow = 1
    while ((this.free[this.column] ?? 0) > row) this.column += 1
    const rows = spanIn(value, ROWSPAN)
    this.cell = { row, rows, column: this.column, from: to, to }
    const columns = spanIn(value, COLSPAN)
    this.hasMergedCells ||= rows > 1 || (columns > 1 && row >= this.firstBodyRow)
    for (let left = columns; left > 0; left--) {
      this.columns[this.column] ??= []
      this.columns[this.column]?.push(this.cell)
      this.free[this.column++] = row + rows
    }
  }

  close(tag: string, from: number, to: number): void {
    const row = this.rows.at(-1)
    if (tag === 'tr' && row) row.to = to
    if (this.cell && (tag === 'td' || tag === 'th')) this.cell.to = from
  }

  // `end` is where its rows end.
  edits(end: number): Edit[] {
    const hidden = this.manner.hasHidden ? new Set<number>() : this.hiddenRows()
    const cuts = [...hidden].flatMap(row => this.rows[row] ?? [])
    return [
      ...cuts.map(({ from, to }) => ({ from, to, text: '' })),
      ...this.rowNumbers(),
      ...this.columns.flatMap((cells, column) =>
        cells
          .filter(cell => cell.column === column)
          .flatMap(cell => [...this.heldTogether(cell), ...this.asNumber(cell)]),
      ),
      { from: end, to: end, text: this.totals(hidden) },
    ]
  }

  private hasRowNumbers(): boolean {
    return !this.manner.hasHidden && this.tag.includes(HAS_ROW_NUMBERS)
  }

  // A column of their own, since nothing can stand beside a cell there.
  private rowNumbers(): Edit[] {
    if (!this.hasRowNumbers()) return []
    // Where a merged cell reaches into the first column, none begins.
    const numbered = new Set(this.columns[0]?.map(({ row }) => row))
    let number = 0
    return this.rows.map(({ start }, row) => {
      const isBody = row >= this.firstBodyRow
      const text = isBody && numbered.has(row) ? ++number : ''
      const cell = isBody ? rowNumber('td', text) : rowNumber('th', '#')
      return { from: start, to: start, text: cell }
    })
  }

  // Where columns are narrow, "30 000" would be torn in two, which look like two amounts.
  private heldTogether(cell: WrittenCell): Edit[] {
    // First: in a long text each blank would be looked for in all that follows.
    if (!this.reader(cell.column).read(this.textOf(cell))) return []
    const blanks = [...this.html.slice(cell.from, cell.to).matchAll(BLANK_IN_TEXT)]
    return blanks.map(({ index }) => {
      const from = cell.from + index
      return { from, to: from + 1, text: '&nbsp;' }
    })
  }

  private asNumber(cell: WrittenCell): Edit[] {
    const { from, to, row, column } = cell
    const line = this.isOfNumbers(column) && LINE.exec(this.html.slice(from, to))
    if (!line) return []
    const [, tag = '', text = ''] = line
    const start = from + tag.length
    const isBody = row >= this.firstBodyRow
    const shown = isBody ? formatNumericText(this.textOf(cell), this.reader(column)) : null
    return [
      ...(tag === '<p>' ? [{ from, to: start, text: AT_RIGHT }] : []),
      ...(shown ? [{ from: start, to: start + text.length, text: escapeText(shown) }] : []),
    ]
  }

  // In a file they stay as they were typed.
  private isOfNumbers(column: number): boolean {
    return !this.manner.hasHidden && this.formats[column] === 'number'
  }

  private hiddenRows(): Set<number> {
    const hidden = new Set<number>()
    // Without the row in which a merged cell begins, the values beside it would slip into its column.
    const canFilter = this.firstBodyRow > 0 && !this.hasMergedCells
    const isFiltered = this.tag.includes(IS_FILTERED) && canFilter
    const filters = isFiltered ? parseTableFilters(listIn(this.tag, 'filters')) : []
    for (const [column, filter] of filters.entries()) {
      if (filter.trim() === '') continue
      const texts = this.rows.map(() => cellTextOf(''))
      for (const cell of this.columns[column] ?? []) {
        texts.fill(this.textOf(cell), cell.row, cell.row + cell.rows)
      }
      for (const [row, text] of texts.entries()) {
        const isBody = row >= this.firstBodyRow
        if (isBody && !cellMatchesFilter(text, filter, this.reader(column))) hidden.add(row)
      }
    }
    return hidden
  }

  private totals(hidden: ReadonlySet<number>): string {
    if (!this.tag.includes(SHOWS_TOTALS)) return ''
    const { locale } = this.manner
    const kinds = parseTableAggs(listIn(this.tag, 'aggs'))
    const totals = Array.from(this.free, (_, column) => {
      const kind = kinds[column] ?? 'none'
      if (kind === 'none') return ''
      const shown = this.bodyCells(column).filter(({ row }) => !hidden.has(row))
      const texts = shown.map(cell => this.textOf(cell))
      const { value, leftOut } = columnTotal(kind, texts, this.reader(column))
      if (value === null) return ''
      const hint =
        leftOut.length > 0 ? ` (${t(locale, 'tableAgg.leftOut', { count: leftOut.length })})` : ''
      return `${t(locale, `tableAgg.${kind}.prefix`)} ${value}${hint}`
    })
    if (totals.every(total => total === '')) return ''
    const cells = totals.map((total, column) => {
      const text = escapeText(total)
      return `<td>${this.isOfNumbers(column) ? `${AT_RIGHT}${text}</p>` : text}</td>`
    })
    if (this.hasRowNumbers()) cells.unshift('<td></td>')
    return `<tfoot class="${TOTALS_CLASS}"><tr>${cells.join('')}</tr></tfoot>`
  }

  private bodyCells(column: number): WrittenCell[] {
    const cells = this.columns[column] ?? []
    return cells.filter(cell => cell.column === column && cell.row >= this.firstBodyRow)
  }

  private reader(column: number): ColumnReader {
    const cells = () => this.bodyCells(column).map(cell => this.textOf(cell))
    this.readers[column] ??= new ColumnReader(cells, this.manner.locale)
    return this.readers[column]
  }

  private textOf(cell: WrittenCell): CellText {
    cell.text ??= readText(this.html.slice(cell.from, cell.to))
    return cell.text
  }
}

function readText(cell: string): CellText {
  const struck = cell.match(STRUCK)?.join('') ?? ''
  const left = struck && textOf(cell.replace(STRUCK, ''))
  return cellTextOf(textOf(cell), textOf(struck), left)
}

function rowNumber(tag: 'td' | 'th', text: number | string): string {
  return `<${tag} class="note-table-row-number">${text}</${tag}>`
}

function listIn(tag: string, name: 'aggs' | 'filters' | 'formats'): string {
  return decodeHtmlEntities(new RegExp(` data-note-${name}="([^"]*)"`).exec(tag)?.[1] ?? '')
}

// None between the attributes of a tag.
const BLANK_IN_TEXT = / (?![^<>]*>)/g
// A cell that holds nothing else.
const LINE = /^(<p\b[^>]*>)([^<]*)<\/p>$/
const AT_RIGHT = '<p style="text-align: right">'
const ROWSPAN = / rowspan="(\d+)"/
const COLSPAN = / colspan="(\d+)"/

function spanIn(tag: string, side: RegExp): number {
  return Math.min(MAX_CELL_SPAN, Number(side.exec(tag)?.[1] ?? 1))
}

const TICKED = /<li\b[^>]* data-done="(\w+)"[^>]*>/g
const STRUCK = /<s>.*?<\/s>/gs

// What was typed into a cell, its lines apart. Code, captions and the names of files and sections
// are no text there.
function textOf(cell: string): string {
  const text = cell
    .replace(/<(span|figcaption) class="note-[^"]*">[^<]*<\/\1>/g, '')
    .replace(TICKED, (_, done) => `\n${boxSign(done === 'true')} `)
    .replace(/<\/?(?:br|p|h[1-6]|li|td|th)\b[^>]*>/g, '\n')
    .replace(/<[^">]*(?:"[^"]*"[^">]*)*>/g, '')
  return decodeHtmlEntities(text).trim()
}
