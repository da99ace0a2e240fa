import { NodeSelection, Plugin } from 'prosemirror-state'
import { CellSelection, tableEditingKey } from 'prosemirror-tables'
import type { EditorView } from 'prosemirror-view'
import { readCaretAlone } from '../../core/late-caret'
import { cellDocPos, dataCellAround } from './table-dom'

const CELL_SELECTION_THRESHOLD = 8

// A hand that slips a little while it selects a word at the edge of a cell means the word. Table
// editing hears of the pointer only when it has gone some way.
export function tableSelectThresholdPlugin(): Plugin {
  // Null: table editing doesn't hear of the press. Code and other parts keep theirs to themselves.
  let pressed: HTMLElement | null = null
  return new Plugin({
    view(view) {
      let armed: AbortController | null = null
      const disarm = () => armed?.abort()

      function onPress(event: MouseEvent) {
        disarm()
        const cell = pressed
        pressed = null
        // The editor's own listeners came first: a press on a border of a column is taken.
        if (event.button !== 0 || event.shiftKey || event.defaultPrevented) return
        leaveSelectedCells(view, event)
        if (event.ctrlKey || event.metaKey || !cell) return
        armed = new AbortController()
        const options = { capture: true, signal: armed.signal }
        const root = view.root as Document // it is one, or behaves as one
        let hasMoved = false
        root.addEventListener(
          'mousemove',
          move => {
            const way = Math.hypot(move.clientX - event.clientX, move.clientY - event.clientY)
            // With the first move the browser takes up what is selected under the pointer. A cell that a
            // quick hand has just left would be dragged away instead of selected.
            if (!hasMoved || way < CELL_SELECTION_THRESHOLD) move.stopPropagation()
            else if (dataCellAround(view, move.target) !== cell) {
              disarm()
              selectFrom(view, cell)
            }
            hasMoved = true
          },
          options,
        )
        root.addEventListener('mouseup', disarm, options)
        root.addEventListener('dragstart', disarm, options)
      }

      view.dom.addEventListener('mousedown', onPress)
      return {
        destroy() {
          view.dom.removeEventListener('mousedown', onPress)
          disarm()
        },
      }
    },
    props: {
      handleDOMEvents: {
        mousedown(view, event) {
          pressed = dataCellAround(view, event.target)
          return false
        },
        // Of a file that is dragged at once the editor would take what was selected before the press.
        dragstart(view) {
          readCaretAlone(view)
          return false
        },
      },
    },
  })
}

// Table editing would look for the first cell where it was pressed. Meanwhile rows above it can be gone that
// stood there only as long as they were selected.
function selectFrom(view: EditorView, cell: HTMLElement): void {
  const pos = cellDocPos(view, cell)
  if (pos === null) return
  const { doc, tr } = view.state
  view.dispatch(tr.setSelection(new CellSelection(doc.resolve(pos))).setMeta(tableEditingKey, pos))
}

// Chromium would carry away what is selected where one presses, and tear cells from their rows. Only a
// picture or file is still dragged by itself.
function leaveSelectedCells({ state }: EditorView, { target }: MouseEvent): void {
  const selection = getSelection()
  const isOne = state.selection instanceof NodeSelection
  if (isOne || !(target instanceof Element) || !selection?.containsNode(target, true)) return
  const ends = [target, selection.anchorNode, selection.focusNode]
  if (ends.some(isInTable)) selection.collapseToStart()
}

function isInTable(node: Node | null): boolean {
  const element = node instanceof Element ? node : node?.parentElement
  return !!element?.closest('.note-table-frame')
}
