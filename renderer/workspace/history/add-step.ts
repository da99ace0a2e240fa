import type { NoteHistoryState } from './undo-cache'

interface NoteHistoryCache {
  getNoteHistory(): NoteHistoryState | undefined
  setNoteHistory(state: NoteHistoryState): void
}

// What changed a page while no editor showed it is one step in its history.
export function addStep(cache: NoteHistoryCache, before: string, after: string): void {
  const { stack, pointer } = cache.getNoteHistory() ?? { stack: [], pointer: -1 }
  const steps = stack.slice(0, pointer + 1)
  if (steps.at(-1)?.html !== before) steps.push({ html: before, selection: null })
  cache.setNoteHistory({
    stack: [...steps, { html: after, selection: null }],
    pointer: steps.length,
  })
}
