import { registerEditorHistoryFlusher } from '../editor-histories'
import * as cache from '../history/undo-cache'

export type UndoCache = ReturnType<typeof undoCacheOf>

// The undo history of one item, for the editor that shows it. An editor takes its history
// from here when it mounts, and hands it back when it goes and when `onFlush` asks.
export function undoCacheOf(itemId: string) {
  return {
    // Of this run.
    getNoteHistory: () => cache.getNoteHistory(itemId),
    getNoteStepLog: () => cache.getNoteStepLog(itemId),
    getCodeHistory: () => cache.getCodeHistory(itemId),
    // Of an earlier one. It may belong to an older text.
    loadPersisted: () => cache.loadPersistedEditorHistory(itemId),

    setNoteHistory: (state: cache.NoteHistoryState) => cache.setNoteHistory(itemId, state),
    setNoteHistoryFromStepLog: (
      log: cache.NoteStepLog | null,
      state: cache.NoteHistoryState | null,
    ) => cache.setNoteHistoryFromStepLog(itemId, log, state),
    setCodeHistory: (state: cache.CodeHistoryState) => cache.setCodeHistory(itemId, state),

    // Answers how to stop.
    onFlush: (flush: () => unknown) => registerEditorHistoryFlusher(itemId, flush),
  }
}
