import { Slice } from 'prosemirror-model'
import { Plugin, TextSelection } from 'prosemirror-state'
import type { EditorView } from 'prosemirror-view'
import { deleteAcrossCells } from '../blocks/layout/layout-cells'
import { parseClipboardGrid } from '../clipboard-grid'
import { emptyParagraph } from '../core/document-rules'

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

// Lists, tables and the like would tear a frame in two: the caret goes on behind it first. Comes
// before whatever pastes.
export function behindFramesPlugin(): Plugin {
  return new Plugin({
    props: {
      handlePaste(view, { clipboardData }, slice) {
        const tr = deleteAcrossCells(view.state) ?? view.state.tr.deleteSelection()
        const { $from } = tr.selection
        if ($from.depth <= 1 || !$from.node(-1).type.spec.traits?.isFrame) return false
        const html = clipboardData?.getData('text/html') ?? ''
        const text = clipboardData?.getData('text/plain') ?? ''
        if (holdsOnlyLines(slice) && parseClipboardGrid(html, text) === null) return false
        const behind = $from.after(-1)
        tr.insert(behind, emptyParagraph(view.state.schema))
        view.dispatch(tr.setSelection(TextSelection.create(tr.doc, behind + 1)))
        return false
      },
    },
  })
}

function holdsOnlyLines({ content, openStart, openEnd }: Slice): boolean {
  const only = content.childCount === 1 ? content.firstChild : null
  if (only && openStart > 1 && openEnd > 1) {
    return holdsOnlyLines(new Slice(only.content, openStart - 1, openEnd - 1))
  }
  return content.content.every(
    ({ type, isInline, isTextblock }, index) =>
      isInline || type.name === 'paragraph' || (isTextblock && index === 0 && openStart > 0),
  )
}

function clear(view: EditorView): boolean {
  const tr = deleteAcrossCells(view.state)
  if (tr) view.dispatch(tr)
  return tr !== null
}
