import type { Store } from '../../store/store'
import type { Exchange } from '../fleet'

// B4. A file can have its name and length in the storage and be worthless: damaged, or under a key
// that nobody has any more. Only who wants it finds out, and only who has the content can help.

const MINUTE_MS = 60 * 1000
const DAY_MS = 24 * 60 * MINUTE_MS
const MOST_TOLD = 100

export function noteUnreadable({ store, now }: Exchange, hash: string): void {
  store.run(
    `INSERT INTO sync_unreadable_blobs (hash, first_at, last_at) VALUES (:hash, :now, :now)
     ON CONFLICT (hash) DO UPDATE SET last_at = :now`,
    { hash, now: now() },
  )
}

// For this device's head. At the first try the file, or the head with its key, may still be on its
// way.
export function unreadableBlobs(store: Store): string[] {
  const rows = store.all<{ hash: string }>(
    `SELECT hash FROM sync_unreadable_blobs
     WHERE abs(last_at - first_at) >= ${10 * MINUTE_MS} AND hash NOT IN (SELECT hash FROM blobs)
     ORDER BY first_at DESC, hash LIMIT ${MOST_TOLD}`,
  )
  return rows.map(({ hash }) => hash)
}

// What another device's head names. Each time the pause until the next one is twice as long: nobody
// uploads for ever into a storage that spoils everything.
export function bringUpAgain({ store, now }: Exchange, hashes: string[]): void {
  for (const hash of hashes.slice(0, MOST_TOLD)) {
    store.run(
      `INSERT INTO sync_blobs (hash, state, spoiled_at, spoiled_times)
       SELECT hash, 'spoiled', :now, 1 FROM blobs WHERE hash = :hash
       ON CONFLICT (hash) DO UPDATE SET state = 'spoiled', parts_left = NULL,
         spoiled_at = :now, spoiled_times = spoiled_times + 1
       WHERE spoiled_times = 0 OR abs(:now - spoiled_at) >= (${DAY_MS} << (spoiled_times - 1))`,
      { hash, now: now() },
    )
  }
}

// What no record names any more is wanted by nobody.
export function forgetUnreadable(store: Store, named: Set<string>): void {
  for (const { hash } of store.all<{ hash: string }>('SELECT hash FROM sync_unreadable_blobs')) {
    if (!named.has(hash)) store.run('DELETE FROM sync_unreadable_blobs WHERE hash = ?', hash)
  }
}
