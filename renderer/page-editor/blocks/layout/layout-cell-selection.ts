/*
 * Keeps the cells chosen by dragging as the state of a ProseMirror plugin. A press in a cell of a
 * layout in its editing mode starts to follow the pointer, and moves to another cell of the same
 * layout write both ends into the state through transaction meta, from which the decorations are
 * drawn. The release ends the listening and leaves the choice standing, so that a later command
 * can use it; a release without a drag clears it. A change of the document that sets no choice
 * itself drops it, because positions and places in the grid may no longer hold.
 */
import { type EditorState, Plugin, PluginKey, Selection } from 'prosemirror-state'
import { Decoration, DecorationSet, type EditorView } from 'prosemirror-view'
import { cellAtPos, type LayoutCellHit } from './layout-cells'
import { type LayoutCellCoord, resolveMergeRect } from './layout-grid'

// Cells of a layout that are chosen to be merged, by dragging from one to another while the layout
// is being changed.
export interface LayoutCellSelection {
  layoutPos: number
  /**
   * The cell where the drag began. It may stand behind the head: the rectangle is worked out from
   * both, whichever comes first.
   */
  anchor: LayoutCellCoord
  head: LayoutCellCoord
}

export const layoutCellSelKey = new PluginKey<LayoutCellSelection | null>('layoutCellSel')

export const LAYOUT_CHROME = 'note-layout-chrome-wrap'
export const LAYOUT_EDITING = 'note-layout-editing'
export const LAYOUT_HANDLE = 'note-layout-resize-handle'

const DRAGGING = 'note-layout-cell-dragging'

export function layoutCellSelectionPlugin(): Plugin<LayoutCellSelection | null> {
  return new Plugin<LayoutCellSelection | null>({
    key: layoutCellSelKey,
    state: {
      init: () => null,
      apply(tr, selection) {
        const meta = tr.getMeta(layoutCellSelKey) as LayoutCellSelection | 'clear' | undefined
        // Clearing needs a word of its own, since a transaction without meta means that the choice
        // is to stay.
        if (meta === 'clear') return null
        return meta ?? (tr.docChanged ? null : selection)
      },
    },
    props: {
      decorations: markChosenCells,
      // The key is used up only when there was a choice to clear. Backspace then drops the choice
      // and deletes nothing; without one it goes on to the other handlers.
      handleKeyDown: (view, { key }) =>
        ['Escape', 'Backspace', 'Delete'].includes(key) && clearIfSet(view),
      handleDOMEvents: {
        mousedown(view, event) {
          const anchor = cellFromEvent(view, event)
          if (anchor) followPointer(view, anchor, event)
          else clearIfSet(view)
          // The caret is placed as ever.
          return false
        },
      },
    },
  })
}

function clearIfSet(view: EditorView): boolean {
  if (!layoutCellSelKey.getState(view.state)) return false
  view.dispatch(view.state.tr.setMeta(layoutCellSelKey, 'clear'))
  return true
}

function followPointer(view: EditorView, anchor: LayoutCellHit, event: MouseEvent): void {
  const pressed = view.posAtCoords({ left: event.clientX, top: event.clientY })?.pos ?? 0
  const listening = new AbortController()
  const { signal } = listening
  const owner = view.root
  let isDragging = false
  owner.addEventListener(
    'mousemove',
    event => {
      const head = cellFromEvent(view, event as MouseEvent)
      // Outside the layout, or in one nested in it, the last head stays.
      if (head?.layoutPos !== anchor.layoutPos) return
      // Within the first cell the drag still selects text. Once another cell was reached, coming
      // back counts too, so the choice can shrink to one cell again.
      if (!isDragging && head.r === anchor.r && head.c === anchor.c) return
      isDragging = true
      view.dom.classList.add(DRAGGING)
      event.preventDefault()
      window.getSelection()?.removeAllRanges()
      const selection = { layoutPos: anchor.layoutPos, anchor, head }
      view.dispatch(view.state.tr.setMeta(layoutCellSelKey, selection))
    },
    { signal },
  )
  // A native drag of selected text would take the place of the mouse moves.
  owner.addEventListener('dragstart', event => event.preventDefault(), { signal })
  // Also when it is let go outside the window.
  window.addEventListener(
    'mouseup',
    () => {
      listening.abort()
      view.dom.classList.remove(DRAGGING)
      if (view.isDestroyed) return
      if (isDragging) putCaretBack(view, pressed)
      else clearIfSet(view)
    },
    { signal, capture: true },
  )
}

// The browser has selected the text between the cells, or nothing: then it writes at the start of
// the page.
function putCaretBack(view: EditorView, pressed: number): void {
  const { doc, tr } = view.state
  // The document may have become shorter since the press, and resolving beyond its end throws.
  const $pressed = doc.resolve(Math.min(pressed, doc.content.size))
  view.dispatch(tr.setSelection(Selection.near($pressed)).setMeta('pointer', true))
  view.focus()
}

function cellFromEvent(view: EditorView, event: MouseEvent): LayoutCellHit | null {
  const { target } = event
  if (!(target instanceof Element) || target.closest(`.${LAYOUT_HANDLE}, .${LAYOUT_CHROME}`)) {
    return null
  }
  if (!target.closest(`.${LAYOUT_EDITING}`)) return null
  const at = view.posAtCoords({ left: event.clientX, top: event.clientY })
  const hit = at && cellAtPos(view.state.doc, at.pos)
  // The coordinates may lead to a place outside the cells; then the element under the pointer
  // tells the cell.
  if (hit) return hit
  const cell = target.closest('.note-layout-col')
  return cell && view.dom.contains(cell) ? cellAtPos(view.state.doc, view.posAtDOM(cell, 0)) : null
}

function markChosenCells(state: EditorState): DecorationSet | null {
  const selection = layoutCellSelKey.getState(state)
  const layout = selection && state.doc.nodeAt(selection.layoutPos)
  if (!selection || layout?.type.name !== 'layout') return null
  const rect = resolveMergeRect(layout, selection.anchor, selection.head)
  const marks: Decoration[] = []
  layout.forEach((row, rowOffset, r) => {
    row.forEach((cell, cellOffset, c) => {
      if (!rect?.cells.some(each => each.r === r && each.c === c)) return
      // The two ones step into the layout and into the row. With the layout at 10, a first row of
      // size 10 and a first cell of size 4, the second cell of the second row begins at 10 + 1 +
      // 10 + 1 + 4 = 26.
      const from = selection.layoutPos + 1 + rowOffset + 1 + cellOffset
      marks.push(
        Decoration.node(from, from + cell.nodeSize, { class: 'note-layout-cell-selected' }),
      )
    })
  })
  return DecorationSet.create(state.doc, marks)
}
