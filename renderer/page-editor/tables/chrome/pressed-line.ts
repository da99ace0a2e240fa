/*
 * Turns a mouse event on a part beside the cells into a selection of a whole row or column, or
 * null when no cell matches.
 */
import { CellSelection } from 'prosemirror-tables'
import type { EditorView } from 'prosemirror-view'
import { cellUnder } from './selection-gutter'
import { cellDocPos, STICKY_CLONE_CLASS } from './table-dom'

// The row or column that something beside the cells stands for: a number, a strip, the copy of
// the head.
export function lineOfPart(view: EditorView, event: MouseEvent): CellSelection | null {
  const { target, clientX, clientY } = event
  if (!(target instanceof Element)) return null
  const isRow = target.closest('.note-table-rownum-badge, .note-table-gutter--row')
  const isColumn = target.closest(`.note-table-gutter--col, .${STICKY_CLONE_CLASS}`)
  // Both kinds of part are traced to the frame around them, and from there to the real table.
  const frame = isRow || isColumn ? target.closest('.note-table-frame') : null
  const table = frame?.querySelector<HTMLTableElement>('.tableWrapper > table')
  // A row is found by the pointer's height, a column by its horizontal place.
  const cell =
    table && (isRow ? cellUnder(table, 'row', clientY) : cellUnder(table, 'col', clientX))
  const pos = cell ? cellDocPos(view, cell) : null
  if (pos === null) return null
  const $cell = view.state.doc.resolve(pos)
  return isRow ? CellSelection.rowSelection($cell) : CellSelection.colSelection($cell)
}
