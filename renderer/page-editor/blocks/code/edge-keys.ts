/*
 * Lets the caret leave a code editor that sits in a page, and removes an empty block with
 * Backspace. Each handler checks its conditions and returns false when one fails, so that the key
 * goes on to CodeMirror's other bindings. When they hold, a transaction goes to the page, which
 * then takes the focus.
 */
import { type Extension, Prec } from '@codemirror/state'
import { type EditorView as CodeView, keymap } from '@codemirror/view'
import { TextSelection } from 'prosemirror-state'
import type { EditorView } from 'prosemirror-view'
import { lineBesideBlockTr } from '../../core/document-rules'
import { isNoteCodePlaceholderDocument } from './source'

type GetPos = () => number | undefined

// At the very edge of a code block an arrow leads on into the page, unless the block covers it.
export function codeBoundaryEscapeKeymap(
  view: EditorView,
  getPos: GetPos,
  coversPage: () => boolean,
): Extension {
  const leaveAt = (dir: -1 | 1, isAtEdge: (code: CodeView) => boolean) => (code: CodeView) =>
    code.state.selection.main.empty &&
    isAtEdge(code) &&
    !coversPage() &&
    moveSelectionOutOfCode(view, getPos, dir)
  const headOf = (code: CodeView) => code.state.selection.main.head
  const lineOf = (code: CodeView) => code.state.doc.lineAt(headOf(code)).number
  // Ahead of the default keymap, whose own arrows and Backspace would take the key first.
  return Prec.highest(
    keymap.of([
      { key: 'ArrowUp', run: leaveAt(-1, code => lineOf(code) === 1) },
      { key: 'ArrowDown', run: leaveAt(1, code => lineOf(code) === code.state.doc.lines) },
      { key: 'ArrowLeft', run: leaveAt(-1, code => headOf(code) === 0) },
      { key: 'ArrowRight', run: leaveAt(1, code => headOf(code) === code.state.doc.length) },
      { key: 'Mod-Enter', run: leaveAt(1, () => true) },
      { key: 'Backspace', run: code => !coversPage() && deleteEmptyBlock(view, getPos, code) },
    ]),
  )
}

/**
 * False when the block has no position or there is no transaction to go by; the caret then stays
 * in the code.
 */
export function moveSelectionOutOfCode(view: EditorView, getPos: GetPos, dir: -1 | 1): boolean {
  const pos = getPos()
  const tr = pos === undefined ? null : lineBesideBlockTr(view.state, pos, dir)
  if (!tr) return false
  view.dispatch(tr)
  view.focus()
  return true
}

function deleteEmptyBlock(view: EditorView, getPos: GetPos, code: CodeView): boolean {
  const { doc, selection } = code.state
  // A text that is only the placeholder counts as empty too, but the caret must be at 0; further
  // on, Backspace is left to the code editor.
  const isEmpty = doc.length === 0 || isNoteCodePlaceholderDocument(doc.toString())
  const pos = getPos()
  if (!isEmpty || !selection.main.empty || selection.main.head > 0 || pos === undefined)
    return false
  const block = view.state.doc.nodeAt(pos)
  const paragraph = view.state.schema.nodes.paragraph?.create()
  // The other half of a comparison may hold a text.
  if (block?.type.name !== 'code_block' || !paragraph) return false
  const tr = view.state.tr.replaceWith(pos, pos + block.nodeSize, paragraph)
  // The paragraph starts at pos, so pos + 1 is the place inside it.
  view.dispatch(tr.setSelection(TextSelection.create(tr.doc, pos + 1)))
  view.focus()
  return true
}
