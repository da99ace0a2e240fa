// Where one was in a page, for the next time it opens.
export interface EditorSessionRecord {
  scrollTop?: number
  pos?: number
  // Before `pos`. The page comes back without them once it is read from the store.
  droppedSpaces?: number
  maximizedCodeIndex?: number | null
}

const STORAGE_PREFIX = 'zelkora-editor-session:'

export function loadSession(itemId: string): EditorSessionRecord | null {
  try {
    const record = JSON.parse(localStorage.getItem(STORAGE_PREFIX + itemId) ?? 'null')
    return record && typeof record === 'object' ? record : null
  } catch {
    return null
  }
}

// Leaves what other parts keep there.
export function saveSession(itemId: string, fields: EditorSessionRecord): void {
  try {
    const record = { ...loadSession(itemId), ...fields }
    localStorage.setItem(STORAGE_PREFIX + itemId, JSON.stringify(record))
  } catch {}
}

// Save where one is in the pages that are open.
export const openPlaces = new Set<() => void>()

// Whoever closes the window has often just typed.
export function saveOpenPlaces(): void {
  for (const save of openPlaces) save()
}
