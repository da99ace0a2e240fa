import type { Store } from '../store/store'

// What the window remembers, as it wrote it.

const ROW = 'places'

export function readPlaces(store: Store): Record<string, string> {
  const row = store.get<{ value: string }>('SELECT value FROM meta WHERE key = ?', ROW)
  // Nothing but `keepPlace` writes it.
  return row ? (JSON.parse(row.value) as Record<string, string>) : {}
}

// Each opened page changes it, and none may wait for the disk.
export function keepPlace(store: Store, key: string, text: string): void {
  store.writeBehind(() => {
    const places = JSON.stringify({ ...readPlaces(store), [key]: text || undefined })
    store.run('INSERT OR REPLACE INTO meta (key, value) VALUES (?, ?)', ROW, places)
  })
}
