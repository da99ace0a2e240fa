import { REPORT_PLACES } from '../../shared/channels/session'
import type { Store } from '../store/store'

// What the window remembers, as it wrote it.

const ROW = 'places'

export function readPlaces(store: Store): Record<string, string> {
  const row = store.get<{ value: string }>('SELECT value FROM meta WHERE key = ?', ROW)
  // Nothing but `keepPlace` writes it.
  return row ? (JSON.parse(row.value) as Record<string, string>) : {}
}

// A report about the program isn't the store's, and may be why that is replaced.
export function keepReport(present: Store, next: Store): void {
  const isReport = ([key]: [string, string]) => key.startsWith(REPORT_PLACES)
  const report = Object.fromEntries(Object.entries(readPlaces(present)).filter(isReport))
  if (Object.keys(report).length > 0) writePlaces(next, { ...readPlaces(next), ...report })
}

// Each opened page changes it, and none may wait for the disk.
export function keepPlace(store: Store, key: string, text: string): void {
  store.writeBehind(() => writePlaces(store, { ...readPlaces(store), [key]: text || undefined }))
}

function writePlaces(store: Store, places: Record<string, string | undefined>): void {
  store.run('INSERT OR REPLACE INTO meta (key, value) VALUES (?, ?)', ROW, JSON.stringify(places))
}
