import { type Selection, TextSelection, type Transaction } from 'prosemirror-state'
import { keptCount } from '../../../shared/editor/canonical'
import { emptyParagraph } from '../core/document-rules'
import { UNSTORED_TR } from '../core/transaction-metas'

// Neither the empty lines at the end of a page nor the blank typed last in a line are stored.
// Whoever goes on there once the page was read anew still counts on them.

// What of it stands before the caret: a line break for each line, or the blank.
export function unstoredBefore({ $from }: Selection): string {
  const lines = $from.depth > 0 ? $from.index(0) + 1 - keptCount($from.doc) : 0
  if (lines > 0) return '\n'.repeat(lines)
  return /\S $/.test(textBefore($from)) && isAtLineEnd($from) ? ' ' : ''
}

// Gives it back, with the caret behind it.
export function writeUnstored(tr: Transaction, unstored: string): Transaction {
  const { doc, selection } = tr
  if (unstored.startsWith('\n')) {
    const lines = unstored.length + keptCount(doc) - doc.childCount
    for (let line = 0; line < lines; line++) {
      tr.insert(tr.doc.content.size, emptyParagraph(doc.type.schema))
    }
    tr.setSelection(TextSelection.atEnd(tr.doc))
  } else if (unstored && /\S$/.test(textBefore(selection.$from)) && isAtLineEnd(selection.$from)) {
    tr.insertText(unstored)
  }
  return tr.setMeta(UNSTORED_TR, true)
}

function textBefore({ parent, parentOffset }: Selection['$from']): string {
  return parent.isTextblock ? parent.textBetween(0, parentOffset, '', '\n') : ''
}

function isAtLineEnd({ parent, parentOffset }: Selection['$from']): boolean {
  return !/^ *[^ \n]/.test(parent.textBetween(parentOffset, parent.content.size, '', '\n'))
}
