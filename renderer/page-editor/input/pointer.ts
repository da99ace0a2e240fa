import { NodeSelection, Plugin, Selection } from 'prosemirror-state'
import type { EditorView } from 'prosemirror-view'
import { undoInPage } from '../history/undo-in-page'
import { cellUnder } from '../tables/chrome/selection-gutter'
import { cellDocPos, tableBandRect } from '../tables/chrome/table-dom'
import { selectInsideCell } from '../tables/commands/structure-commands'
import { behindLastBlock } from './key-commands'

const CLOSE_BELOW_PX = 4

// A press into the empty room below the last block writes on at the end.
export function activationPlugin(): Plugin {
  return new Plugin({
    props: {
      // With it a link opens. By itself the editor would also select the whole paragraph, which
      // the next key would take away.
      handleClickOn: (_view, _pos, { isTextblock }, _at, { ctrlKey, metaKey }) =>
        isTextblock && (ctrlKey || metaKey),
      handleDOMEvents: {
        mousedown(view, event) {
          // Three presses select a line. With a fourth the browser takes the beginning of the
          // next block too, which the next letter would join to it.
          if (event.detail > 3 && !view.state.selection.empty) {
            event.preventDefault()
            return true
          }
          if (event.button !== 0) return false
          leaveSelectedBlock(view, event)
          if (event.target !== view.dom) return false
          const room = view.dom.getBoundingClientRect()
          const isHandled = handleEditorPaddingClick(view, event.clientX, event.clientY, room)
          if (isHandled) event.preventDefault()
          return isHandled
        },
        click: goIntoRowBeside,
        contextmenu: goIntoRowBeside,
      },
    },
  })
}

// Of a table or frame that is selected as a whole the library would drag the line or cell that is
// pressed. Whoever goes over them by the mouse means to select them.
function leaveSelectedBlock(view: EditorView, { clientX, clientY, shiftKey }: MouseEvent): void {
  const { doc, selection, tr } = view.state
  if (!(selection instanceof NodeSelection) || selection.node.isLeaf || shiftKey) return
  const pos = view.posAtCoords({ left: clientX, top: clientY })?.pos ?? -1
  if (pos <= selection.from || pos >= selection.to) return
  view.dispatch(tr.setSelection(Selection.near(doc.resolve(pos))))
}

// Left of a table the browser goes to its first cell, however far above that is.
function goIntoRowBeside(view: EditorView, { target, clientX, clientY }: MouseEvent): void {
  if (target !== view.dom || !getSelection()?.isCollapsed) return
  const tables = view.dom.querySelectorAll<HTMLTableElement>(':scope > * > .tableWrapper > table')
  const cell = [...tables].map(table => cellUnder(table, 'row', clientY)).find(Boolean)
  const band = cell && tableBandRect(cell)
  const pos = band && clientX < band.left ? cellDocPos(view, cell) : null
  if (pos !== null) selectInsideCell(view, pos)
}

export function handleEditorPaddingClick(
  view: EditorView,
  x: number,
  y: number,
  room: DOMRect,
): boolean {
  const last = view.dom.lastElementChild
  if (!last || y <= last.getBoundingClientRect().bottom + CLOSE_BELOW_PX) return false
  const isInside = x >= room.left && x <= room.right && y >= room.top && y <= room.bottom
  if (!isInside) return false
  view.dispatch(view.state.tr.setSelection(behindLastBlock(view.state.doc)))
  view.focus()
  return true
}

// The browser has ticked the box already; the page follows.
export function checklistPlugin(onChange: () => void): Plugin {
  return new Plugin({
    props: {
      handleDOMEvents: {
        // The box would take the focus, and with it the next key from the page.
        mousedown(view, event) {
          if (!isTickBox(event.target)) return false
          event.preventDefault()
          view.focus()
          return true
        },
        click(view, { target }) {
          const element = isTickBox(target) ? target.closest('li') : null
          if (!isTickBox(target) || !element) return false
          const $inside = view.state.doc.resolve(view.posAtDOM(element, 0))
          if ($inside.parent.type.name !== 'checklist_item') return false
          view.dispatch(view.state.tr.setNodeAttribute($inside.before(), 'done', target.checked))
          onChange()
          return true
        },
      },
    },
  })
}

// Tab leads to boxes and other controls in a page. What is pressed there is none of the text's but to
// take something back: it would be written where the caret is.
export function controlKeysPlugin(): Plugin {
  const keepFromText = (view: EditorView, event: KeyboardEvent) => {
    if (event.target === view.dom) return false
    if (undoInPage(view, event)) event.preventDefault()
    return true
  }
  return new Plugin({
    props: { handleDOMEvents: { keydown: keepFromText, keypress: keepFromText } },
  })
}

function isTickBox(target: EventTarget | null): target is HTMLInputElement {
  return target instanceof HTMLInputElement && target.matches('.note-checklist [type=checkbox]')
}
