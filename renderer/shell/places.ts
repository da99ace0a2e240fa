import { invoke, pageBridge } from '../ui'

// What the window remembers over restarts. It lies in the store, which a password covers: the
// browser's profile is new with each run.

// The last places come with the page when the store is open.
const given = pageBridge()?.places ?? null
const texts = new Map(Object.entries(given ?? {}))
// What this window has read or kept last. The store tells by it what is new, and what others wrote.
const kept = new Map(texts)
const readers = new Set<() => void>()
let areRead = given !== null

// Used like the browser's own storage.
export const places = {
  getItem: (key: string): string | null => texts.get(key) ?? null,
  setItem(key: string, text: string): void {
    if (texts.get(key) === text) return
    texts.set(key, text)
    // A failure costs nothing but the memory.
    keepPlace(key, text).catch(() => {})
  },
  removeItem: (key: string): void => places.setItem(key, ''),
}

export async function keepPlace(key: string, text: string): Promise<void> {
  const began = kept.get(key) ?? ''
  // Not only with the answer: the next text can follow before it.
  kept.set(key, text)
  try {
    await invoke('session:keep-place', { key, text, began })
  } catch (error) {
    if (kept.get(key) === text) kept.set(key, began)
    throw error
  }
}

// Each time that the store opens in this window.
export async function readPlaces(): Promise<void> {
  if (areRead) return
  const stored = await invoke('session:places')
  for (const [key, text] of Object.entries(stored)) {
    texts.set(key, text)
    kept.set(key, text)
  }
  areRead = true
  for (const reader of readers) reader()
}

export function forgetPlaces(): void {
  areRead = false
}

// Answers how to stop.
export function onPlacesRead(reader: () => void): () => void {
  readers.add(reader)
  return () => void readers.delete(reader)
}
