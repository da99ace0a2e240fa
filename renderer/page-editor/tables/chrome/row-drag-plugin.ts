/*
 * Lets a row of a table be dragged by its number to another place. A press on a number stores the
 * table's position and the bounds of its rows in one shared record, moves turn the pointer's
 * height into a place between rows and draw a line there, and the release hands that place to
 * execMoveRow. The listeners for moves, release and keys live on the window for one gesture, and
 * end() clears them together with the record, the line and the class.
 */
import { Plugin } from 'prosemirror-state'
import type { EditorView } from 'prosemirror-view'
import { execMoveRow } from '../contents/row-order'
import { placeAt, rectIntersection, tableBandRect, tablePosFromElement } from './table-dom'

/**
 * In pixels, up or down. Pressed at 100, a move to 103 does nothing and one to 104 starts the
 * drag. Once started, coming back to 100 doesn't stop it.
 */
const DRAG_THRESHOLD = 4
const INDICATOR_THICKNESS = 2

interface RowBounds {
  top: number
  bottom: number
  isShown: boolean
}

interface RowDrag {
  table: HTMLTableElement
  tablePos: number
  from: number
  startY: number
  rows: RowBounds[]
  isMoving: boolean
  insertBefore: number
}

// Rows are moved by their numbers.
export function tableRowDragPlugin(): Plugin {
  return new Plugin({ view: attachRowDrag })
}

function attachRowDrag(view: EditorView) {
  const line = document.createElement('div')
  line.className = 'note-table-row-drop-indicator'
  line.hidden = true
  document.body.append(line)
  let drag: RowDrag | null = null
  let gesture: AbortController | null = null

  function end() {
    gesture?.abort()
    drag = null
    line.hidden = true
    view.dom.classList.remove('note-table-row-dragging')
  }

  // The editor hears nothing of presses on a number.
  function onPress(event: MouseEvent) {
    const badge = event.target instanceof Element ? event.target.closest(MOVABLE) : null
    const table = badge?.closest('table')
    const tablePos = table ? tablePosFromElement(view, table) : null
    const isWanted = event.button === 0 && view.editable && badge instanceof HTMLElement
    if (!isWanted || !table || tablePos === null) return
    // An index as rowBounds counts, among all rows of data, hidden ones included.
    const from = Number(badge.dataset.bodyIndex)
    const rows = rowBounds(table)
    drag = {
      table,
      tablePos,
      from,
      startY: event.clientY,
      rows,
      isMoving: false,
      insertBefore: from,
    }
    // One signal for the three listeners on the window, so end() takes them off together.
    gesture = new AbortController()
    const options = { capture: true, signal: gesture.signal }
    window.addEventListener('mousemove', onMove, options)
    window.addEventListener('mouseup', onRelease, options)
    window.addEventListener('keydown', onKey, options)
  }

  function onMove(event: MouseEvent) {
    if (!drag) return
    // The button went up where no mouseup reached the window. The row stays where it was.
    if (event.buttons === 0) return end()
    if (!drag.isMoving && Math.abs(event.clientY - drag.startY) < DRAG_THRESHOLD) return
    drag.isMoving = true
    view.dom.classList.add('note-table-row-dragging')
    event.preventDefault()
    const { rows, table } = drag
    drag.insertBefore = insertIndexAt(rows, event.clientY)
    // The line stands at the top of the next row in sight, or under the last one if none follows.
    const next = rows.slice(drag.insertBefore).find(({ isShown }) => isShown)
    const y = next?.top ?? rows.findLast(({ isShown }) => isShown)?.bottom ?? 0
    const { left, width } = table.getBoundingClientRect()
    const wanted = new DOMRect(left, y - INDICATOR_THICKNESS / 2, width, INDICATOR_THICKNESS)
    const band = tableBandRect(table)
    // Outside the band the line hides, but the drag goes on and insertBefore still counts.
    const visible = band ? rectIntersection(wanted, band) : wanted
    line.hidden = !visible
    if (visible) placeAt(line, visible)
  }

  function onRelease() {
    // Kept aside, as end() clears the record.
    const done = drag
    end()
    if (!done?.isMoving) return
    // The click that follows would select the row.
    const swallow = (event: Event) => {
      event.preventDefault()
      event.stopPropagation()
    }
    window.addEventListener('click', swallow, { capture: true, once: true })
    // Without a click, the next one is meant.
    setTimeout(() => window.removeEventListener('click', swallow, true))
    execMoveRow(view, done.tablePos, done.from, done.insertBefore)
  }

  function onKey(event: KeyboardEvent) {
    // Before the drag has started, Escape belongs to the editor.
    if (event.key !== 'Escape' || !drag?.isMoving) return
    event.preventDefault()
    event.stopPropagation()
    end()
  }

  view.dom.addEventListener('mousedown', onPress)
  return {
    destroy() {
      view.dom.removeEventListener('mousedown', onPress)
      end()
      line.remove()
    },
  }
}

/**
 * Each row of data counts as a place, also one whose number can't be dragged.
 */
const BADGE = '.note-table-rownum-badge[data-body-index]'
const MOVABLE = '.note-table-rownum-badge--draggable'

// In the order of the rows of data. Those that a filter hides have no place.
function rowBounds(table: HTMLTableElement): RowBounds[] {
  return [...table.querySelectorAll(BADGE)].map(badge => {
    const { top, bottom, height } = (badge.closest('tr') ?? badge).getBoundingClientRect()
    return { top, bottom, isShown: height > 0 }
  })
}

// Before the first row whose middle lies below the pointer.
function insertIndexAt(rows: readonly RowBounds[], y: number): number {
  // Rows at 100–130 and 130–160 with a hidden one between: at 120 the first middle, 115, lies
  // above, the hidden row is skipped and 145 gives 2. At 150 none is left, and 3 means the end.
  const at = rows.findIndex(({ top, bottom, isShown }) => isShown && (top + bottom) / 2 >= y)
  return at < 0 ? rows.length : at
}
