import type { Store } from '../store/store'

// A store that came from a backup is older than what its fleet has. The user says which of the two
// states counts (docs/sync.md: D8).

const KEY = 'restored'
const CHANGES = 'restored changes'

// Whose state counts, until all that the others wrote was read once. 'asked': the user hasn't said it.
export type Counting = 'asked' | 'own' | 'others'

export function countingIn(store: Store): Counting | null {
  return read(store, KEY) as Counting | null
}

export function setCounting(store: Store, counting: Counting): void {
  write(store, KEY, counting)
}

// In what the store differs from the one that it took the place of.
export interface RestoredChanges {
  // As which devices this computer has exchanged before.
  nodes: string[]
  // By the ids of records the names of their fields, as `sync_changes` has them.
  fields: Record<string, string>
}

// null: the program was older when it was restored.
export function restoredChanges(store: Store): RestoredChanges | null {
  const changes = read(store, CHANGES)
  return changes === null ? null : (JSON.parse(changes) as RestoredChanges)
}

export function keepRestoredChanges(store: Store, changes: RestoredChanges): void {
  write(store, CHANGES, JSON.stringify(changes))
}

export function endRestored(store: Store): void {
  store.run('DELETE FROM meta WHERE key IN (?, ?)', KEY, CHANGES)
}

// By `--restore`, on the computer that had exchanged as this device: nobody is that any more, should it have
// written since the backup (N1).
const BROUGHT_BACK = 'brought back'

export function noteBroughtBack(store: Store): void {
  write(store, BROUGHT_BACK, '')
}

export function isBroughtBack(store: Store): boolean {
  return read(store, BROUGHT_BACK) !== null
}

export function endBroughtBack(store: Store): void {
  store.run('DELETE FROM meta WHERE key = ?', BROUGHT_BACK)
}

// Among the names of changed fields: what they hold is older than what others know.
export const RESTORED = 'restored'

function read(store: Store, key: string): string | null {
  const row = store.get<{ value: string }>('SELECT value FROM meta WHERE key = ?', key)
  return row?.value ?? null
}

function write(store: Store, key: string, value: string): void {
  store.run('INSERT OR REPLACE INTO meta (key, value) VALUES (?, ?)', key, value)
}
