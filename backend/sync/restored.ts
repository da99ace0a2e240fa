import type { Store } from '../store/store'
import { kindNamed, kindNames } from '../store/synced-tables'
import { rememberStamp } from './self'
import type { Stamp } from './stamps'

// A store that came from a backup is older than what its fleet has. The user says which of the two
// states counts (docs/sync.md: D8).

const KEY = 'restored'

// Whose state counts, until all that the others wrote was read once. 'asked': the user hasn't said it.
export type Counting = 'asked' | 'own' | 'others'

export function countingIn(store: Store): Counting | null {
  const row = store.get<{ value: Counting }>('SELECT value FROM meta WHERE key = ?', KEY)
  return row?.value ?? null
}

// `former`: what it takes the place of. Where nobody can look at that, it was shared.
export function noteRestored(store: Store, former?: Store): void {
  const isShared = (each: Store) => countingIn(each) || each.get('SELECT 1 FROM sync_fleet')
  if (former && !isShared(store) && !isShared(former)) return
  // An emptied one has no state to go back to.
  if (!store.get('SELECT 1 FROM items')) return
  // None where the former one was emptied, or comes from a backup that is older than sync.
  const latest = former ? lastStampIn(former) : ''
  if (!latest || lastStampIn(store) < latest) setCounting(store, 'asked')
  // The next one that is restored is compared with what stood here first, too.
  if (latest) rememberStamp(store, latest)
}

function lastStampIn(store: Store): Stamp {
  const sql = 'SELECT last_stamp FROM sync_self'
  return store.get<{ last_stamp: Stamp }>(sql)?.last_stamp ?? ''
}

export function endRestored(store: Store): void {
  store.run('DELETE FROM meta WHERE key = ?', KEY)
}

export const RESTORED = 'restored'

export function choose(store: Store, counting: 'own' | 'others'): void {
  store.write(() => {
    if (counting === 'own') {
      for (const kind of kindNames) {
        // A picture can have been put in anew since.
        if (kind === 'destroyed-blob') continue
        // Nobody here can read what another device has locked.
        store.run(
          `INSERT INTO sync_changes (record, fields)
           SELECT '${kind}/' || id, '* ${RESTORED}' FROM ${kindNamed(kind).table} AS own
           WHERE NOT EXISTS (SELECT 1 FROM sync_records
             WHERE id = '${kind}/' || own.id AND lock_key IS NOT NULL)`,
        )
      }
    }
    setCounting(store, counting)
  })
}

function setCounting(store: Store, counting: Counting): void {
  store.run('INSERT OR REPLACE INTO meta (key, value) VALUES (?, ?)', KEY, counting)
}
