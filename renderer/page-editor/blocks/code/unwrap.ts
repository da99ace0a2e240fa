/*
 * Replaces a code block with paragraphs, one for each line of its source. The transaction is built
 * first, and comes back either ready or with a reason for refusal, so a refused block stays
 * untouched. Only then is it dispatched and the page focused.
 */
import { type EditorState, TextSelection, type Transaction } from 'prosemirror-state'
import type { EditorView } from 'prosemirror-view'
import { NOTE_CODE_UNWRAP_MAX_PARAGRAPHS } from '../../../../shared/limits'
import { translateCached, useToastStore } from '../../../ui'

type Unwrapping =
  { ok: true; tr: Transaction } | { ok: false; reason: 'not-code-block' | 'too-many-paragraphs' }

// The block gives way to its lines, as paragraphs.
function unwrapCodeBlockTr({ doc, schema, tr }: EditorState, pos: number): Unwrapping {
  const block = doc.nodeAt(pos)
  const { paragraph } = schema.nodes
  if (block?.type.name !== 'code_block' || !paragraph)
    return { ok: false, reason: 'not-code-block' }
  // An empty source still gives one line, '', so at least one paragraph takes the block's place
  // and the caret has somewhere to go.
  const lines = codeBlockSourceToParagraphLines(block.attrs.source)
  if (lines.length > NOTE_CODE_UNWRAP_MAX_PARAGRAPHS) {
    return { ok: false, reason: 'too-many-paragraphs' }
  }
  // Links that lead to the block go on leading to its text.
  const { anchorId } = block.attrs
  // Only the first paragraph takes the id, which keeps it unique. A blank line gets null, as
  // ProseMirror allows no empty text nodes.
  const paragraphs = lines.map((line, index) =>
    paragraph.create(
      index === 0 && typeof anchorId === 'string' ? { anchorId } : null,
      line ? schema.text(line) : null,
    ),
  )
  tr.replaceWith(pos, pos + block.nodeSize, paragraphs)
  return { ok: true, tr: tr.setSelection(TextSelection.create(tr.doc, pos + 1)) }
}

/**
 * Indentation is lost: '\tif  (x)' becomes 'if (x)'. Blank lines at the end are dropped but inner
 * ones stay, so 'a\n\nb\n\n' gives 'a', '' and 'b'.
 */
function codeBlockSourceToParagraphLines(source: string): string[] {
  const lines = source
    .split(/\r\n?|\n/)
    .map(line => line.replace(/[ \t\f]+/g, ' ').replace(/^ | $/g, ''))
  while (lines.length > 1 && lines.at(-1) === '') lines.pop()
  return lines
}

export function unwrapNoteCodeBlockToText(
  view: EditorView,
  getPos: () => number | undefined,
): boolean {
  const pos = getPos()
  if (pos === undefined) return false
  const unwrapping = unwrapCodeBlockTr(view.state, pos)
  if (unwrapping.ok) {
    view.dispatch(unwrapping.tr)
    view.focus()
  } else if (unwrapping.reason === 'too-many-paragraphs') {
    useToastStore.getState().push(translateCached('noteCode.unwrapTooLarge'), 'warn')
  }
  return unwrapping.ok
}
