import { Plugin } from 'prosemirror-state'
import { cellAround, columnResizingPluginKey, TableMap } from 'prosemirror-tables'
import type { EditorView } from 'prosemirror-view'
import { cellPosAt, tableAround } from '../contents/table-place'
import { autofitColumnAtCell } from './column-autofit'
import { dataCellAround, isInStickyClone } from './table-dom'

const NONE = -1

// Finds the borders between columns under the pointer. The library would change the editor's
// state at every border that is crossed, and with it draw the table anew; here it learns of a
// border when that is pressed. Stands before the library's own resizing.
export function zelkoraTableResizeHoverPlugin(handleWidth: number): Plugin {
  const hovered = new WeakMap<EditorView, number>()

  function setHover(view: EditorView, cellPos: number) {
    if (cellPos === NONE) clearStaleResizeHandle(view)
    if ((hovered.get(view) ?? NONE) === cellPos) return
    hovered.set(view, cellPos)
    view.dom.classList.toggle('resize-cursor', cellPos !== NONE)
  }

  return new Plugin({
    view: view => ({ destroy: () => setHover(view, NONE) }),
    props: {
      handleDOMEvents: {
        mousemove(view, event) {
          if (!view.editable) return false
          const isOverCell = dataCellAround(view, event.target) !== null
          if (isOverCell) setHover(view, resolveEdgeHandle(view, event, handleWidth))
          else if (!columnResizingPluginKey.getState(view.state)?.dragging) setHover(view, NONE)
          return isOverCell || isInStickyClone(event.target)
        },
        mouseleave(view) {
          setHover(view, NONE)
        },
        mousedown(view, event) {
          if (isInStickyClone(event.target)) return true
          const setHandle = hovered.get(view) ?? NONE
          const isBorder = setHandle !== NONE && event.button === 0
          if (isBorder) {
            // The library keeps the press from the browser, and Ctrl+Z would go elsewhere.
            view.focus()
            view.dispatch(view.state.tr.setMeta(columnResizingPluginKey, { setHandle }))
            forgetUnmovedPress(view, event)
          }
          return false
        },
        dblclick(view, event) {
          if (!view.editable) return false
          if (isInStickyClone(event.target)) return true
          const cellPos = resolveEdgeHandle(view, event, handleWidth)
          if (cellPos === NONE) return false
          // A word would be selected.
          event.preventDefault()
          autofitColumnAtCell(view, cellPos, 'last')
          return true
        },
      },
    },
  })
}

// The library would write down the width that the column has, as a change of the page.
function forgetUnmovedPress(view: EditorView, { clientX }: MouseEvent): void {
  const onRelease = (event: MouseEvent) => {
    if (event.clientX !== clientX || view.isDestroyed) return
    view.dispatch(view.state.tr.setMeta(columnResizingPluginKey, { setDragging: null }))
  }
  window.addEventListener('mouseup', onRelease, { capture: true, once: true })
}

function clearStaleResizeHandle(view: EditorView): void {
  const resizing = columnResizingPluginKey.getState(view.state)
  if (!resizing || resizing.activeHandle === NONE || resizing.dragging || view.isDestroyed) return
  view.dispatch(view.state.tr.setMeta(columnResizingPluginKey, { setHandle: NONE }))
}

// The cell whose right border is under the pointer.
function resolveEdgeHandle(view: EditorView, event: MouseEvent, handleWidth: number): number {
  const box = dataCellAround(view, event.target)?.getBoundingClientRect()
  if (!box) return NONE
  const isLeft = event.clientX - box.left <= handleWidth
  if (!isLeft && box.right - event.clientX > handleWidth) return NONE
  const left = event.clientX + (isLeft ? handleWidth : -handleWidth)
  const found = view.posAtCoords({ left, top: event.clientY })
  const $cell = found && cellAround(view.state.doc.resolve(found.pos))
  const place = $cell && tableAround($cell)
  if (!place) return NONE
  if (!isLeft) return $cell.pos
  const { left: column, top } = TableMap.get(place.table).findCell($cell.pos - place.tablePos - 1)
  return cellPosAt(place, top, column - 1) ?? NONE
}
