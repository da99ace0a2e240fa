import { invoke } from '../ui'

// What the window remembers of projects over restarts. Their ids hold their names, so it lies in
// the store, which a password covers, and not in the browser's profile.

const texts = new Map<string, string>()
const readers = new Set<() => void>()
let areRead = false

// Used like the browser's own storage.
export const places = {
  getItem: (key: string): string | null => texts.get(key) ?? null,
  setItem(key: string, text: string): void {
    if (texts.get(key) === text) return
    texts.set(key, text)
    // A failure costs nothing but the memory.
    invoke('session:keep-place', { key, text }).catch(() => {})
  },
  removeItem: (key: string): void => places.setItem(key, ''),
}

// Each time that the store opens.
export async function readPlaces(): Promise<void> {
  if (areRead) return
  const stored = await invoke('session:places')
  for (const [key, text] of Object.entries(stored)) texts.set(key, text)
  takeOverOlder()
  areRead = true
  for (const reader of readers) reader()
}

export function forgetPlaces(): void {
  areRead = false
}

export function onPlacesRead(reader: () => void): void {
  readers.add(reader)
}

// They lay in the browser's storage once.
function takeOverOlder(): void {
  for (const key of ['qz.sidebar.v2', 'zelkora-last-used', 'zelkora.kanban-board.v1']) {
    const text = localStorage.getItem(key)
    if (text === null) continue
    if (!texts.get(key)) places.setItem(key, text)
    localStorage.removeItem(key)
  }
}
