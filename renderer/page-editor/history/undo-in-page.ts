import type { EditorView } from 'prosemirror-view'
import { isFocusLost } from '../../ui'

// Captions and titles don't follow the page while one writes in them. This tells the one with the
// caret that it has to, as something was undone or done again.
const HISTORY_EVENT = 'page-history'

export function tellOfHistory(view: EditorView): void {
  const { activeElement } = document
  if (view.dom.contains(activeElement)) activeElement?.dispatchEvent(new Event(HISTORY_EVENT))
}

export function onHistory(field: HTMLElement, show: () => void): void {
  field.addEventListener(HISTORY_EVENT, show)
}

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
