import type { EditorView } from 'prosemirror-view'

// The browser tells a moment later that it has moved the caret. While the window is busy the
// next key comes first, and would delete or split where the caret stood before.
export function readLateCaret(view: EditorView): void {
  // Not among the view's types: what it does itself once it is told.
  const { domObserver } = view as EditorView & { domObserver: { flush(): void } }
  if (!view.composing) domObserver.flush()
}
