import type { EditorView } from 'prosemirror-view'
import { isFocusLost } from '../../ui'

// For blocks with an editor of their own: there is one history, the page's. False: the key is
// for something else.
export function undoInPage(view: EditorView, event: KeyboardEvent): boolean {
  const isHistoryKey = event.code === 'KeyZ' || event.code === 'KeyY'
  if (!isHistoryKey || !(event.ctrlKey || event.metaKey)) return false
  view.someProp('handleKeyDown', handle => handle(view, event))
  // The block itself may be what was undone.
  if (isFocusLost()) view.focus()
  return true
}
