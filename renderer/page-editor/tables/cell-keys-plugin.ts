import { Plugin, Selection, TextSelection } from 'prosemirror-state'
import { CellSelection } from 'prosemirror-tables'
import type { EditorView } from 'prosemirror-view'
import { visibleCells } from './feature-commands'

// Keys over selected cells, as spreadsheets have them. Stands before table editing and the
// keymap, which treat the cells as one text: Enter or a letter would empty them all.
export function cellKeysPlugin(): Plugin {
  return new Plugin({
    props: {
      handleKeyDown(view, event) {
        const { selection } = view.state
        if (!(selection instanceof CellSelection)) return false
        if (event.key === 'Backspace' || event.key === 'Delete') return emptyCells(view)
        if (event.key !== 'Enter' || event.ctrlKey || event.metaKey) return false
        const cell = selection.$anchorCell.nodeAfter
        const end = selection.$anchorCell.pos + (cell?.nodeSize ?? 0) - 1
        const { doc, tr } = view.state
        view.dispatch(tr.setSelection(Selection.near(doc.resolve(end), -1)).scrollIntoView())
        return true
      },
      // What is typed is for the cell where the selection began.
      handleTextInput(view, _from, _to, text) {
        const { selection, schema, tr } = view.state
        if (!(selection instanceof CellSelection)) return false
        const { pos, nodeAfter: cell } = selection.$anchorCell
        if (!cell) return false
        const line = schema.node('paragraph', cell.firstChild?.attrs, schema.text(text))
        tr.replaceWith(pos + 1, pos + cell.nodeSize - 1, line)
        const caret = TextSelection.create(tr.doc, pos + 2 + text.length)
        view.dispatch(tr.setSelection(caret).scrollIntoView())
        return true
      },
    },
  })
}

// Those that a filter hides between them stay.
function emptyCells({ state, dispatch }: EditorView): boolean {
  const { tr, schema } = state
  for (const { cell, pos } of visibleCells(state).reverse()) {
    const isEmpty = cell.childCount === 1 && cell.firstChild?.content.size === 0
    const line = schema.node('paragraph', { align: cell.firstChild?.attrs.align ?? null })
    if (!isEmpty) tr.replaceWith(pos + 1, pos + cell.nodeSize - 1, line)
  }
  if (tr.docChanged) dispatch(tr)
  return true
}
