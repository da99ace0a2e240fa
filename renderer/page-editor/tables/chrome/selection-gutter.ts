/*
 * Turns presses and drags on two strips at a table's edges into selections of whole columns or
 * rows. The pointer's coordinate finds a cell on the page, the cell gives a position in the
 * document, and the selection runs from the anchor kept at the press to the cell now under the
 * pointer. A mark in the strip follows the pointer also without a press. Whoever creates the
 * gutter must call destroy.
 */
import { CellSelection } from 'prosemirror-tables'
import type { EditorView } from 'prosemirror-view'
import { SCROLL_SUPPRESS_TR } from '../../core/transaction-metas'
import { tableAround } from '../contents/table-place'
import { cellDocPos, GUTTER_SIZE } from './table-dom'

type Axis = 'col' | 'row'

// Strips along the upper and the left edge of a table: a press selects the column below it or the
// row beside it, a drag selects several.
export function createTableGutter(view: EditorView, wrapper: HTMLElement, table: HTMLTableElement) {
  const strips = { col: strip('col'), row: strip('row') }
  const mark = document.createElement('div')
  mark.className = 'note-table-gutter-mark'
  mark.hidden = true
  wrapper.prepend(strips.col, strips.row, mark)

  // The anchor is the document position of a cell. Null while no press is being followed.
  let drag: { axis: Axis; anchor: number } | null = null
  const listeners = new AbortController()
  const { signal } = listeners

  const endDrag = () => {
    drag = null
    window.removeEventListener('mouseup', endDrag, true)
  }

  function showMark(axis: Axis, cell: Element) {
    // The mark scrolls with the wrapper's content, so what is scrolled away is added: a cell at
    // 250 in a wrapper at 100 that is scrolled by 40 gets 190.
    const [own, box] = [cell.getBoundingClientRect(), wrapper.getBoundingClientRect()]
    const isColumn = axis === 'col'
    Object.assign(mark.style, {
      left: `${isColumn ? own.left - box.left + wrapper.scrollLeft : 0}px`,
      top: `${isColumn ? 0 : own.top - box.top + wrapper.scrollTop}px`,
      width: `${isColumn ? own.width : GUTTER_SIZE}px`,
      height: `${isColumn ? GUTTER_SIZE : own.height}px`,
    })
    mark.hidden = false
  }

  function select(axis: Axis, anchor: number, head: number) {
    const { doc, tr } = view.state
    const [$anchor, $head] = [doc.resolve(anchor), doc.resolve(head)]
    const selection =
      axis === 'col'
        ? CellSelection.colSelection($anchor, $head)
        : CellSelection.rowSelection($anchor, $head)
    // The pointer moves many times within one cell, and each time would else dispatch a
    // transaction.
    if (selection.eq(view.state.selection)) return
    // A long column ends far below.
    view.dispatch(tr.setSelection(selection).setMeta(SCROLL_SUPPRESS_TR, true))
  }

  // With Shift a selection of this table goes on from where it began.
  function anchorFor(event: MouseEvent, cellPos: number): number {
    const { selection, doc } = view.state
    if (!event.shiftKey || !(selection instanceof CellSelection)) return cellPos
    const own = tableAround(doc.resolve(cellPos))?.tablePos
    const isSame = tableAround(selection.$anchorCell)?.tablePos === own
    return isSame ? selection.$anchorCell.pos : cellPos
  }

  for (const axis of ['col', 'row'] as const) {
    const segmentAt = (event: MouseEvent) => {
      // Along one axis only: how high the pointer is within the upper strip makes no difference.
      const cell = cellUnder(table, axis, axis === 'col' ? event.clientX : event.clientY)
      const pos = cell && cellDocPos(view, cell)
      return cell && pos !== null ? { cell, pos } : null
    }
    strips[axis].addEventListener(
      'mousemove',
      event => {
        // The button went up outside the window.
        if (drag && event.buttons === 0) endDrag()
        const segment = view.editable ? segmentAt(event) : null
        mark.hidden = !segment
        if (!segment) return
        showMark(axis, segment.cell)
        // A drag that strays over the other strip moves the mark there, but not the selection.
        if (drag?.axis === axis) select(axis, drag.anchor, segment.pos)
      },
      { signal },
    )
    strips[axis].addEventListener(
      'mousedown',
      event => {
        // Comes before the checks, so that no press on a strip moves the focus or selects text.
        // That is why the editor is focused by hand below.
        event.preventDefault()
        const segment = event.button === 0 && view.editable ? segmentAt(event) : null
        if (!segment) return
        drag = { axis, anchor: anchorFor(event, segment.pos) }
        select(axis, drag.anchor, segment.pos)
        view.focus()
        // On the window, as the button can go up anywhere. The signal doesn't cover this listener:
        // endDrag removes it itself, and destroy has to call it.
        window.addEventListener('mouseup', endDrag, true)
      },
      { signal },
    )
    // The drag outlives this, and goes on when the pointer comes back with the button down.
    strips[axis].addEventListener('mouseleave', () => (mark.hidden = true), { signal })
  }

  return {
    // The style sheet stretches the strips.
    update() {},
    destroy() {
      listeners.abort()
      endDrag()
    },
  }
}

function strip(axis: Axis): HTMLElement {
  const element = document.createElement('div')
  element.className = `note-table-gutter note-table-gutter--${axis}`
  return element
}

/**
 * For a column the cell comes from the first row in sight, for a row it is the row's first cell.
 * Null where nothing lies under the pointer or the table has no body.
 */
export function cellUnder(table: HTMLTableElement, axis: Axis, at: number): HTMLElement | null {
  const rows = [...(table.tBodies[0]?.rows ?? [])]
  if (axis === 'col') {
    // A hidden row has no height, and its cells would have no width to compare with.
    const row = rows.find(({ offsetHeight }) => offsetHeight > 0)
    return [...(row?.cells ?? [])].find(cell => isWithin(cell, axis, at)) ?? null
  }
  return rows.find(row => row.offsetHeight > 0 && isWithin(row, axis, at))?.cells[0] ?? null
}

function isWithin(element: Element, axis: Axis, at: number): boolean {
  const { left, right, top, bottom } = element.getBoundingClientRect()
  // Both edges belong to the cell. At 200, between cells at 100–200 and 200–300, find takes the
  // first.
  return axis === 'col' ? left <= at && at <= right : top <= at && at <= bottom
}
