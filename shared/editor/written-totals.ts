import { decodeHtmlEntities } from '../items/links'
import { MAX_CELL_SPAN } from '../limits'
import { tokenizeHtml } from '../pages/rich-to-text'
import type { Locale } from '../settings/record'
import { t } from '../translate'
import { type AggKind, columnTotal, parseNumericCell, parseTableAggs } from './column-totals'
import { escapeText } from './html-text'
import { TOTALS_CLASS } from './schema/table-nodes'

// A stored page for people who read it elsewhere: its tables have their totals as a last row. Such
// a page shows all rows, also those that a filter hides in the window, and so they all count.
export function withTotals(html: string, locale: Locale): string {
  if (!html.includes(SHOWS_TOTALS)) return html
  // One in another is a part of its cell.
  const tables: WrittenTable[] = []
  let written = ''
  let [start, at] = [0, 0]
  for (const { kind, value, tag } of tokenizeHtml(html)) {
    const [from, to] = [at, at + value.length]
    at = to
    if (kind === 'text') continue
    if (tag === 'table' && kind === 'open') tables.push(new WrittenTable(value))
    else if (tag === 'table') {
      written += html.slice(start, from) + (tables.pop()?.totals(html, locale) ?? '')
      start = from
    } else if (kind === 'open') tables.at(-1)?.open(tag, value, to)
    else tables.at(-1)?.close(tag, from)
  }
  return written + html.slice(start)
}

const SHOWS_TOTALS = ' data-table-summary="true"'

// Where the text of a cell stands in the page.
interface WrittenCell {
  row: number
  from: number
  to: number
}

class WrittenTable {
  private readonly kinds: readonly AggKind[]
  // A merged cell stands in its first column.
  private readonly columns: WrittenCell[][] = []
  // By column, the first row that no cell from above reaches into.
  private readonly free: number[] = []
  private cell: WrittenCell | null = null
  private row = -1
  private column = 0
  private firstBodyRow = 0

  constructor(tag: string) {
    const aggs = / data-note-aggs="([^"]*)"/.exec(tag)?.[1] ?? ''
    this.kinds = tag.includes(SHOWS_TOTALS) ? parseTableAggs(decodeHtmlEntities(aggs)) : []
  }

  open(tag: string, value: string, to: number): void {
    if (tag === 'tr') {
      this.row += 1
      this.column = 0
    }
    if (tag !== 'td' && tag !== 'th') return
    if (tag === 'th' && this.row === 0) this.firstBodyRow = 1
    while ((this.free[this.column] ?? 0) > this.row) this.column += 1
    this.cell = { row: this.row, from: to, to }
    this.columns[this.column] ??= []
    this.columns[this.column]?.push(this.cell)
    const free = this.row + spanIn(value, ROWSPAN)
    for (let left = spanIn(value, COLSPAN); left > 0; left--) this.free[this.column++] = free
  }

  close(tag: string, from: number): void {
    if (this.cell && (tag === 'td' || tag === 'th')) this.cell.to = from
  }

  totals(html: string, locale: Locale): string {
    const reading = { text: (text: string) => text, number: parseNumericCell }
    const totals = Array.from(this.free, (_, column) => {
      const kind = this.kinds[column] ?? 'none'
      if (kind === 'none') return ''
      const cells = (this.columns[column] ?? []).filter(({ row }) => row >= this.firstBodyRow)
      const texts = cells.map(({ from, to }) => textOf(html.slice(from, to)))
      const total = columnTotal(kind, texts, reading, locale)
      return total === null ? '' : `${t(locale, `tableAgg.${kind}.prefix`)} ${total}`
    })
    if (totals.every(total => total === '')) return ''
    const cells = totals.map(total => `<td>${escapeText(total)}</td>`)
    return `<tfoot class="${TOTALS_CLASS}"><tr>${cells.join('')}</tr></tfoot>`
  }
}

const ROWSPAN = / rowspan="(\d+)"/
const COLSPAN = / colspan="(\d+)"/

function spanIn(tag: string, side: RegExp): number {
  return Math.min(MAX_CELL_SPAN, Number(side.exec(tag)?.[1] ?? 1))
}

// What was typed into a cell, its lines apart. Code, captions and the names of files and sections
// are no text there.
function textOf(cell: string): string {
  const text = cell
    .replace(/<(span|figcaption) class="note-[^"]*">[^<]*<\/\1>/g, '')
    .replace(/<\/?(?:br|p|h[1-6]|li|td|th)\b[^>]*>/g, '\n')
    .replace(/<[^">]*(?:"[^"]*"[^">]*)*>/g, '')
  return decodeHtmlEntities(text).trim()
}
