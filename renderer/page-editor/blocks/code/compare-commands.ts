import type { EditorView } from 'prosemirror-view'
import type { CodeBlockAttrs } from '../../../../shared/editor/schema/code-block'
import { comparisonHtml, emptyPane } from '../../../../shared/editor/schema/html-block'
import { replaceNodeSelectionWithCaret } from '../../core/document-rules'
import { isNoteCodeMaximized, setNoteCodeMaximized } from './maximize'
import { codePanesAt, sheetOf } from './registry'
import { noteCodeEmptyDocument } from './source'

// A block of code becomes the left half of a comparison, and again a block when that is closed.
// What covered the page goes on covering it.

export function openCodeCompare(view: EditorView, pos: number | undefined): void {
  const block = pos === undefined ? null : view.state.doc.nodeAt(pos)
  if (pos === undefined || block?.type.name !== 'code_block') return
  const left = block.attrs as CodeBlockAttrs
  const html = comparisonHtml({
    panes: [
      { ...left, folds: null },
      { ...emptyPane(left.language), source: noteCodeEmptyDocument() },
    ],
    isDiffShown: false,
    diffIndex: null,
  })
  replaceBlock(view, pos, 'html_block', { html })
  // The other version takes the place of the empty lines.
  const right = codePanesAt(view, pos)[1]?.code
  right?.focus()
  right?.dispatch({ selection: { anchor: 0, head: right.state.doc.length } })
}

// The right half goes. Undoing brings it back.
export function closeCodeCompare(
  view: EditorView,
  pos: number | undefined,
  left: CodeBlockAttrs,
): void {
  if (pos === undefined || view.state.doc.nodeAt(pos)?.type.name !== 'html_block') return
  replaceBlock(view, pos, 'code_block', left)
  codePanesAt(view, pos)[0]?.code.focus()
}

function replaceBlock(
  view: EditorView,
  pos: number,
  type: 'code_block' | 'html_block',
  attrs: object,
): void {
  const { doc, schema, tr } = view.state
  const before = doc.nodeAt(pos)
  if (!before) return
  const wasMaximized = isNoteCodeMaximized(sheetOf(view.nodeDOM(pos)))
  const block = schema.node(type, { ...attrs, anchorId: before.attrs.anchorId })
  tr.replaceWith(pos, pos + before.nodeSize, block)
  view.dispatch(replaceNodeSelectionWithCaret(tr))
  const sheet = sheetOf(view.nodeDOM(pos))
  if (sheet && wasMaximized) setNoteCodeMaximized(sheet, true)
}
