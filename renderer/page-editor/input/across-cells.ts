import { Plugin } from 'prosemirror-state'
import type { EditorView } from 'prosemirror-view'
import { deleteAcrossCells } from '../blocks/layout/layout-cells'

// Whatever replaces a selection leaves the cells of a layout that it cuts where they are.
export function acrossCellsPlugin(): Plugin {
  return new Plugin({
    props: {
      handleKeyDown(view, { key }) {
        if (key === 'Enter') return clear(view)
        return (key === 'Backspace' || key === 'Delete') && clear(view)
      },
      handleTextInput(view, _from, _to, text) {
        const tr = deleteAcrossCells(view.state)
        if (tr) view.dispatch(tr.insertText(text))
        return tr !== null
      },
      // The text goes where the caret is then.
      handlePaste(view) {
        clear(view)
        return false
      },
      handleDOMEvents: {
        cut(view, event) {
          const { state } = view
          const tr = deleteAcrossCells(state)
          if (!tr || !event.clipboardData) return false
          const { dom, text } = view.serializeForClipboard(state.selection.content())
          event.preventDefault()
          event.clipboardData.clearData()
          event.clipboardData.setData('text/html', dom.innerHTML)
          event.clipboardData.setData('text/plain', text)
          view.dispatch(tr.setMeta('uiEvent', 'cut'))
          return true
        },
      },
    },
  })
}

function clear(view: EditorView): boolean {
  const tr = deleteAcrossCells(view.state)
  if (tr) view.dispatch(tr)
  return tr !== null
}
