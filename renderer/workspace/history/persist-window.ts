import { EDITOR_HISTORY_STATE_LIMIT, NOTE_PERSIST_ENTRIES } from '../../../shared/limits'
import type { NoteHistoryState } from './undo-cache'

export function newestEntries(state: NoteHistoryState): NoteHistoryState {
  const dropped = state.stack.length - NOTE_PERSIST_ENTRIES
  if (dropped <= 0) return state
  return { stack: state.stack.slice(dropped), pointer: Math.max(0, state.pointer - dropped) }
}

// The largest part around the current entry whose JSON text fits. What undo needs goes
// before what redo needs. Null: not even the current entry fits.
export function fitNoteHistoryPersistWindow(
  state: NoteHistoryState,
  limit = EDITOR_HISTORY_STATE_LIMIT,
): NoteHistoryState | null {
  const { stack, pointer } = state
  if (stack.length === 0) return state
  const sizes = stack.map(entry => JSON.stringify(entry).length)
  let from = pointer
  let to = pointer
  let size = sizes[pointer] ?? 0
  // Counted, not written out: each entry holds a whole page.
  const fits = (entriesSize: number, first: number, last: number) =>
    '{"stack":[],"pointer":}'.length +
      String(pointer - first).length +
      entriesSize +
      (last - first) <=
    limit

  if (!fits(size, from, to)) return null
  while (from > 0 && fits(size + sizes[from - 1]!, from - 1, to)) {
    from -= 1
    size += sizes[from]!
  }
  while (to < stack.length - 1 && fits(size + sizes[to + 1]!, from, to + 1)) {
    to += 1
    size += sizes[to]!
  }
  if (from === 0 && to === stack.length - 1) return state
  return { stack: stack.slice(from, to + 1), pointer: pointer - from }
}
