import type { EditorSession } from '../editor/editor-session'

// The document that the user has before him, in the pane with the focus.
let active: EditorSession | null = null

export function setActiveRichEditor(session: EditorSession | null): void {
  active = session
}

export function getActiveRichEditor(): EditorSession | null {
  return active
}
