import type { Node } from 'prosemirror-model'
import { Plugin, Selection, TextSelection } from 'prosemirror-state'
import { CellSelection, cellAround, moveCellForward, nextCell } from 'prosemirror-tables'
import type { EditorView } from 'prosemirror-view'
import { asEntered } from './entered-cells'
import { visibleCells } from './feature-commands'
import { extendToCells } from './table-editing'

// Keys over selected cells, as spreadsheets have them. Stands before table editing and the
// keymap, which treat the cells as one text: Enter or a letter would empty them all.
export function cellKeysPlugin(): Plugin {
  return new Plugin({
    props: {
      handleKeyDown(view, event) {
        if (extendToCells(view, event)) return true
        const isCells = view.state.selection instanceof CellSelection
        if (isCells && (event.key === 'Backspace' || event.key === 'Delete'))
          return emptyCells(view)
        const hasModifier = event.ctrlKey || event.metaKey || event.altKey || event.shiftKey
        return event.key === 'Enter' && !hasModifier && leaveSelected(view)
      },
      // What is typed is for the cell where the selection began.
      handleTextInput(view, _from, _to, text) {
        const { selection, schema, tr } = view.state
        if (!(selection instanceof CellSelection)) return false
        const { pos, nodeAfter: cell } = selection.$anchorCell
        if (!cell) return false
        const line = schema.node('paragraph', firstLineOf(cell)?.attrs, schema.text(text))
        tr.replaceWith(pos + 1, pos + cell.nodeSize - 1, line)
        const caret = TextSelection.create(tr.doc, pos + 2 + text.length)
        view.dispatch(tr.setSelection(caret).scrollIntoView())
        return true
      },
      handleDOMEvents: {
        cut(view, event) {
          const { clipboardData } = event
          const { selection } = view.state
          if (!(selection instanceof CellSelection) || !clipboardData || !view.editable)
            return false
          const { dom, text } = view.serializeForClipboard(selection.content())
          event.preventDefault()
          clipboardData.clearData()
          clipboardData.setData('text/html', dom.innerHTML)
          clipboardData.setData('text/plain', text)
          return emptyCells(view)
        },
      },
    },
  })
}

export function emptyCells({ state, dispatch }: Pick<EditorView, 'state' | 'dispatch'>): boolean {
  const { tr, schema } = state
  for (const { cell, pos } of visibleCells(state).reverse()) {
    const first = firstLineOf(cell)
    const isEmpty = cell.childCount === 1 && first?.childCount === 0
    const line = schema.node('paragraph', { align: first?.attrs.align ?? null })
    if (!isEmpty) tr.replaceWith(pos + 1, pos + cell.nodeSize - 1, line)
  }
  if (tr.docChanged) dispatch(tr)
  return true
}

// A picture is no line, and stands otherwise than text does.
function firstLineOf({ firstChild }: Node): Node | null {
  return firstChild?.isTextblock ? firstChild : null
}

// Tab selects what a cell holds, and Enter goes on below it. From several selected cells it goes
// into the first.
function leaveSelected({ state, dispatch }: EditorView): boolean {
  const { selection, tr, doc } = state
  const $cell = selection.empty ? null : cellAround(selection.$from)
  const isWhole = $cell && TextSelection.between($cell, moveCellForward($cell)).eq(selection)
  if (!$cell || !(isWhole || selection instanceof CellSelection)) return false
  const $below = isWhole ? nextCell($cell, 'vert', 1) : null
  const end = doc.resolve($cell.pos + ($cell.nodeAfter?.nodeSize ?? 0) - 1)
  const next = $below
    ? TextSelection.between($below, moveCellForward($below))
    : Selection.near(end, -1)
  tr.setSelection(next).scrollIntoView()
  dispatch($below ? asEntered(tr) : tr)
  return true
}
