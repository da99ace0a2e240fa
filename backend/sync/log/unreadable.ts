import type { Store } from '../../store/store'
import type { Exchange } from '../fleet'

// F5. A file can have its name and length in the storage and be worthless: damaged, or under a key
// that nobody has any more. Only who wants it finds out, and only others can write it anew.

const MINUTE_MS = 60 * 1000
const DAY_MS = 24 * 60 * MINUTE_MS
const MOST_TOLD = 100

export function noteUnreadableBlob({ store, now }: Exchange, hash: string): void {
  store.run(
    `INSERT INTO sync_unreadable_blobs (hash, first_at, last_at) VALUES (:hash, :now, :now)
     ON CONFLICT (hash) DO UPDATE SET last_at = :now`,
    { hash, now: now() },
  )
}

// What no record names any more is wanted by nobody.
export function forgetUnreadableBlobs(store: Store, named: Set<string>): void {
  for (const { hash } of store.all<{ hash: string }>('SELECT hash FROM sync_unreadable_blobs')) {
    if (!named.has(hash)) store.run('DELETE FROM sync_unreadable_blobs WHERE hash = ?', hash)
  }
}

// For this device's head: attachments by their hashes, and segments. At first they, or the head with
// their key, may still be on their way.
export function unreadableFiles({ store, now }: Exchange): string[] {
  const rows = [
    ...store.all<{ name: string }>(
      `SELECT hash AS name FROM sync_unreadable_blobs
       WHERE abs(last_at - first_at) >= ${10 * MINUTE_MS} AND hash NOT IN (SELECT hash FROM blobs)
       ORDER BY first_at DESC, hash LIMIT ${MOST_TOLD}`,
    ),
    ...store.all<{ name: string }>(
      `SELECT value AS name FROM sync_read_heads, json_each(spoiled)
       WHERE late_since <= ? AND time IS NOT NULL ORDER BY value LIMIT ${MOST_TOLD}`,
      now() - 60 * MINUTE_MS,
    ),
  ]
  return rows.map(({ name }) => name)
}

// What another device's head names. Each time an attachment's pause until the next one is twice as
// long: nobody uploads for ever into a storage that spoils everything. Segments wait for the daily
// look (W4).
export function writeAnew({ store, now }: Exchange, names: string[]): void {
  for (const name of names.slice(0, 2 * MOST_TOLD)) {
    store.run('UPDATE sync_own_segments SET is_spoiled = 1 WHERE name = ?', name)
    store.run(
      `INSERT INTO sync_blobs (hash, state, spoiled_at, spoiled_times)
       SELECT hash, 'spoiled', :now, 1 FROM blobs WHERE hash = :name
       ON CONFLICT (hash) DO UPDATE SET state = 'spoiled', parts_left = NULL,
         spoiled_at = :now, spoiled_times = spoiled_times + 1
       WHERE spoiled_times = 0 OR abs(:now - spoiled_at) >= (${DAY_MS} << (spoiled_times - 1))`,
      { name, now: now() },
    )
  }
}
