// Undo histories belong to the editors and to the cache that keeps them. Here both learn
// when the workspace needs a history written, and when one is no longer wanted.

const flushers = new Map<string, () => unknown>()

// One an item. Answers how to take it back; a newer one stays.
export function registerEditorHistoryFlusher(itemId: string, flush: () => unknown): () => void {
  flushers.set(itemId, flush)
  return () => {
    if (flushers.get(itemId) === flush) flushers.delete(itemId)
  }
}

export function hasEditor(itemId: string): boolean {
  return flushers.has(itemId)
}

// What an undo could bring back is worth less than the save that waits for it: a failure
// stops nothing.
export function flushEditorHistories(): void {
  for (const flush of [...flushers.values()]) {
    try {
      Promise.resolve(flush()).catch(() => {})
    } catch {}
  }
}

// Null: those of all items.
type DropHistory = (itemId: string | null) => void

const droppers = new Set<DropHistory>()

export function onEditorHistoryDropped(drop: DropHistory): () => void {
  droppers.add(drop)
  return () => droppers.delete(drop)
}

export function dropEditorHistory(itemId: string | null): void {
  for (const drop of droppers) drop(itemId)
}
