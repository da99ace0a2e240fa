import type { EditorView } from 'prosemirror-view'

// The browser tells a moment later that it has moved the caret. While the window is busy the
// next key comes first, and would delete or split where the caret stood before.
export function readLateCaret(view: EditorView): void {
  // Not among the view's types: what it does itself once it is told.
  const { domObserver, input } = view as EditorView & {
    domObserver: { flush(): void }
    input: { lastFocus: number }
  }
  if (!view.composing) domObserver.flush()
  // Soon after the focus a caret at the very start counts as the browser's and is put back. Once
  // a key was pressed, it is the user's.
  input.lastFocus = 0
  leaveTickBox()
}

// Before the box of a task there is a place for the browser's caret too. The editor takes it for
// the beginning of the text, but what is written there is lost.
function leaveTickBox(): void {
  const selection = getSelection()
  const item = selection?.isCollapsed ? selection.anchorNode : null
  if (item instanceof Element && item.matches('.note-checklist > li') && item.lastChild) {
    selection?.collapse(item.lastChild, 0)
  }
}
