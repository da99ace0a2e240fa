import type { Node } from 'prosemirror-model'
import { cellAround } from 'prosemirror-tables'
import type { EditorView } from 'prosemirror-view'
import { zelkoraTableDomAttrs } from '../../../../shared/editor/schema/table-nodes'
import { featuresOf } from '../contents/table-attrs'
import { tablesIn } from '../contents/table-place'

// From what the pointer meets to the cells of the page.

// As thick as the strips beside a table; the style sheet says the same.
export const GUTTER_SIZE = 12
export const STICKY_CLONE_CLASS = 'note-table-sticky-clone'

export function isInStickyClone(target: EventTarget | null): boolean {
  return target instanceof Element && target.closest(`.${STICKY_CLONE_CLASS}`) !== null
}

// None in the totals and in the copy of the header: they are no cells of the page.
export function dataCellAround(view: EditorView, target: EventTarget | null): HTMLElement | null {
  const cell = target instanceof Element ? target.closest<HTMLElement>('td, th') : null
  const isData = cell && view.dom.contains(cell) && cell.closest('.note-table-frame tbody')
  return isData && !isInStickyClone(cell) ? cell : null
}

// Null: the cell has left the page.
export function cellDocPos(view: EditorView, cell: Element): number | null {
  if (!view.dom.contains(cell)) return null
  return cellAround(view.state.doc.resolve(view.posAtDOM(cell, 0)))?.pos ?? null
}

// Also of a table whose cells can't be asked, as from its totals.
export function tablePosFromElement(view: EditorView, table: Element): number | null {
  const frame = table.closest('.note-table-frame')
  const place = tablesIn(view.state.doc).find(({ tablePos }) => view.nodeDOM(tablePos) === frame)
  return frame && place ? place.tablePos : null
}

// Where a table shows: the box in which it scrolls sideways.
export function tableBandRect(table: Element): DOMRect | null {
  return table.closest('.tableWrapper')?.getBoundingClientRect() ?? null
}

// The same without what lies under a column that stays in place.
export function columnBandRect(table: Element): DOMRect | null {
  const band = tableBandRect(table)
  const isScrolled = (table.closest('.tableWrapper')?.scrollLeft ?? 0) > 0
  const pinned = [...table.querySelectorAll<HTMLElement>('.note-table-stickycol-cell')].find(
    ({ offsetHeight }) => offsetHeight > 0,
  )
  const edge = pinned?.getBoundingClientRect().right ?? 0
  if (!band || !isScrolled || edge <= band.left) return band
  return new DOMRect(edge, band.top, band.right - edge, band.height)
}

export function rectIntersection(a: DOMRect, b: DOMRect): DOMRect | null {
  const [left, top] = [Math.max(a.left, b.left), Math.max(a.top, b.top)]
  const width = Math.min(a.right, b.right) - left
  const height = Math.min(a.bottom, b.bottom) - top
  return width > 0 && height > 0 ? new DOMRect(left, top, width, height) : null
}

export function placeAt(element: HTMLElement, { left, top, width, height }: DOMRect): void {
  Object.assign(element.style, {
    left: `${left}px`,
    top: `${top}px`,
    width: `${width}px`,
    height: `${height}px`,
  })
}

// What the page stores with a table is also what the style sheet goes by.
export function syncTableDomAttrs(element: HTMLElement, table: Node): void {
  const { rowNumbers } = featuresOf(table)
  if (rowNumbers) {
    element.style.setProperty('--number-chars', String(Math.max(2, `${table.childCount}`.length)))
  }
  for (const [name, value] of Object.entries(zelkoraTableDomAttrs(table))) {
    const wanted = name === 'class' && rowNumbers ? `${value} note-table--rownum` : value
    if (wanted === element.getAttribute(name)) continue
    if (wanted === null) element.removeAttribute(name)
    else element.setAttribute(name, wanted)
  }
}
