import type { loadPersistedEditorHistory, NoteHistoryState, NoteStepLog } from '../../workspace'

// Where the undo history of a page waits while the page is closed.
export interface PageUndoCache {
  getNoteHistory(): NoteHistoryState | undefined
  getNoteStepLog(): NoteStepLog | undefined
  setNoteHistoryFromStepLog(log: NoteStepLog | null, state: NoteHistoryState | null): void
  loadPersisted(): ReturnType<typeof loadPersistedEditorHistory>
  // Answers how to stop.
  onFlush(flush: () => void): () => void
}
