/*
 * Works out pixel widths for the columns of a pasted HTML table, or answers null when it should
 * get none. Widths come from the col elements first, then from the cells of the first row; they
 * are clamped, summed and compared with the available width.
 */
import { parseHtmlPayload } from '../../../shared/editor/html-payload'
import { MAX_CELL_SPAN } from '../../../shared/limits'
import { TABLE_COL_MAX_WIDTH, TABLE_COL_MIN_WIDTH } from '../tables/contents/table-attrs'

// A wide table from elsewhere keeps the widths of its columns; one that fits finds its own.

const PT_TO_PX = 4 / 3

type Width = number | null

export function parseClipboardColWidths(
  html: string,
  colCount: number,
  bandWidth: number,
): Width[] | null {
  // Widths stand before and in the first row: a long table need not be read for them.
  const end = html.search(/<\/tr>/i)
  const start = end < 0 ? html : html.slice(0, end)
  const table = start ? parseHtmlPayload(start, new DOMParser()).querySelector('table') : null
  if (!table || bandWidth <= 0) return null
  const fromCols = [...table.querySelectorAll('col')].flatMap(col =>
    Array<Width>(spanOf(col, 'span')).fill(elementWidth(col)),
  )
  // The nulls keep later cells in place: after a colspan of 3 the next cell stands at index 3.
  const fromCells = [...(table.querySelector('tr')?.children ?? [])].flatMap(cell => [
    elementWidth(cell),
    ...Array<Width>(spanOf(cell, 'colspan') - 1).fill(null),
  ])
  const widths = Array.from({ length: colCount }, (_, at) => {
    const width = fromCols[at] ?? fromCells[at] ?? null
    return width && Math.min(TABLE_COL_MAX_WIDTH, Math.max(TABLE_COL_MIN_WIDTH, width))
  })
  // Columns of unknown width count with the minimum, so the sum is a lower estimate.
  const sum = widths.reduce<number>((total, width) => total + (width ?? TABLE_COL_MIN_WIDTH), 0)
  return widths.some(width => width !== null) && sum > bandWidth ? widths : null
}

function spanOf(element: Element, attribute: string): number {
  // A missing, unreadable or zero span becomes 1; the upper limit bounds the arrays filled from
  // it.
  const span = Number.parseInt(element.getAttribute(attribute) ?? '1', 10) || 1
  return Math.min(MAX_CELL_SPAN, Math.max(1, span))
}

function elementWidth(element: Element): Width {
  const style = element.getAttribute('style') ?? ''
  // The last declaration wins, as in CSS, and max-width doesn't match.
  const declared = [...style.matchAll(/(?:^|;)\s*width\s*:([^;]*)/gi)].at(-1)?.[1]
  return parseLength(declared) ?? parseLength(element.getAttribute('width'))
}

function parseLength(raw: string | null | undefined): Width {
  const found = /^(\d+(?:\.\d+)?)(px|pt)?$/i.exec(raw?.trim() ?? '')
  // 72pt gives 96; a percentage finds nothing, so the length is NaN and the answer null.
  const length = Number(found?.[1]) * (found?.[2]?.toLowerCase() === 'pt' ? PT_TO_PX : 1)
  return length > 0 ? length : null
}
