import { EditorState, type Extension } from '@codemirror/state'
import { EditorView } from '@codemirror/view'
import { MAX_EDIT_TEXT_BYTES } from '../../../shared/limits'
import { utf8ByteLength } from '../../../shared/text/utf8'
import { pushBodyOverCapToast } from '../../items'

// What is pasted or dropped must not make a text page too large, nor a block of code, which may
// become one. Typing is never refused.
export function pasteGuard(): Extension {
  return [
    // Before the editor takes megabytes apart.
    EditorView.domEventHandlers({
      paste(event, view) {
        const text = event.clipboardData && insertedText(event.clipboardData)
        if (!text || !view.contentDOM.contains(event.target as Node)) return false
        const { doc, selection } = view.state
        const replaced = selection.ranges.map(({ from, to }) => view.state.sliceDoc(from, to))
        const size =
          utf8ByteLength(doc.toString()) -
          utf8ByteLength(replaced.join('')) +
          insertedBytes(text, selection.ranges.length)
        if (size <= MAX_EDIT_TEXT_BYTES) return false
        event.preventDefault()
        pushBodyOverCapToast()
        return true
      },
    }),
    EditorState.transactionFilter.of(transaction => {
      const isInserted = ['input.paste', 'input.drop'].some(each => transaction.isUserEvent(each))
      if (!transaction.docChanged || !isInserted) return transaction
      if (utf8ByteLength(transaction.newDoc.toString()) <= MAX_EDIT_TEXT_BYTES) return transaction
      pushBodyOverCapToast()
      return []
    }),
  ]
}

function insertedText(data: DataTransfer): string {
  return (data.getData('text/plain') || data.getData('text/uri-list')).replace(/\r\n?/g, '\n')
}

// As many lines as carets are spread, one for each. Anything else goes in at every caret.
export function insertedBytes(text: string, carets: number): number {
  const bytes = utf8ByteLength(text)
  if (carets === 1) return bytes
  return hasLines(text, carets) ? bytes - (carets - 1) : bytes * carets
}

function hasLines(text: string, count: number): boolean {
  let lines = 1
  for (let at = text.indexOf('\n'); at >= 0 && lines <= count; at = text.indexOf('\n', at + 1)) {
    lines += 1
  }
  return lines === count
}
