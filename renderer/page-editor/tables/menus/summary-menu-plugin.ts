/*
 * Turns a press on a total into a request that says which table and column it belongs to and where
 * on the screen a menu fits. Pressing down only claims the event; the click or right click after
 * it finds the cell and calls onRequest.
 */
import { Plugin } from 'prosemirror-state'
import type { EditorView } from 'prosemirror-view'
import { tablePosFromElement } from '../chrome/table-dom'
import type { TableRequest } from './table-requests'

const MENU_GAP = 4

// A press on a total chooses what the column adds up to. Stands before table editing, which would
// take it for the beginning of a selection.
export function tableContextMenuPlugin(onRequest: (request: TableRequest) => void): Plugin {
  const open = (view: EditorView, event: MouseEvent) => {
    const cell = summaryCellFromEvent(event)
    const table = cell?.closest('table')
    const tablePos = table ? tablePosFromElement(view, table) : null
    if (!cell) return false
    event.preventDefault()
    // The event is used up even when no request follows, so a page that can't be edited shows no
    // native menu here either.
    if (tablePos === null || !view.editable) return true
    const { left, top, bottom } = cell.getBoundingClientRect()
    const column = Number(cell.dataset.col)
    const place = { x: left, y: bottom + MENU_GAP, top: top - MENU_GAP }
    onRequest({ kind: 'summary', tablePos, column, ...place })
    return true
  }
  return new Plugin({
    props: {
      handleDOMEvents: {
        mousedown(view, event) {
          if (event.button !== 0 || !summaryCellFromEvent(event)) return false
          // This also stops the browser from moving the focus, so the view is focused by hand.
          event.preventDefault()
          view.focus()
          return true
        },
        click: (view, event) => event.button === 0 && open(view, event),
        contextmenu: open,
      },
    },
  })
}

function summaryCellFromEvent({ target }: Event): HTMLElement | null {
  if (!(target instanceof Element)) return null
  return target.closest<HTMLElement>('.note-table-summary td')
}
