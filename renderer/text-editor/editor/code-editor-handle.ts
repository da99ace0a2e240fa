import type { StateEffect } from '@codemirror/state'
import type { EditorView } from '@codemirror/view'

// How toolbars, the palette and other panes drive a code editor: that of a text page, or a code
// block shown at full size. Without a view every operation does nothing.
export interface CodeEditorHandle {
  getView(): EditorView | null
  getValue(): string
  focus(): void
  // One step of the undo history.
  replaceContent(text: string, effects?: StateEffect<unknown>[]): void
  formatJson(): { ok: true } | { ok: false; error: string }
  computeHeavyStats(): void
  openSearch(): void
  toggleSearch(): void
  foldAll(): void
  unfoldAll(): void
  // Answers whether lines wrap now: a line that is too long prevents it.
  setLineWrap(isOn: boolean): boolean
}

const byItem = new Map<string, CodeEditorHandle>()

export function registerCodeEditorForItem(itemId: string, handle: CodeEditorHandle): void {
  byItem.set(itemId, handle)
}

// A later editor of the same item stays.
export function unregisterCodeEditorForItem(itemId: string, handle: CodeEditorHandle): void {
  if (byItem.get(itemId) === handle) byItem.delete(itemId)
}

export function getCodeEditorForItem(itemId: string): CodeEditorHandle | null {
  return byItem.get(itemId) ?? null
}
