import { setImmediate as nextTurn } from 'node:timers/promises'
import { goneForGood } from '../../blobs/destroyed-blobs'
import { agreedTime, latestTime } from '../../store/agreed-time'
import type { Exchange } from '../fleet'
import { forgetUnreadableBlobs } from '../log/unreadable'
import { hasReadAll } from '../notices'
import { allNamedBlobs } from './named'
import { BLOBS, blobNamer, partCount, partFile, storedPartLength } from './parts'

const DAY_MS = 24 * 60 * 60 * 1000
const UNNAMED_DAYS = 90
const HASHES_AT_ONCE = 500

// W4: learns which attachments lie in the storage. What got lost there goes up again, and what no
// record has named for 90 days goes, by more clocks than this one (D5). What the user destroyed goes
// at once.
export async function lookAfterBlobs(exchange: Exchange): Promise<void> {
  const { store, storage, now } = exchange
  const files = await storage.list(BLOBS)
  const lengths = new Map(files.map(({ name, length }) => [name, length]))
  const nameOf = blobNamer(store)
  const destroyed = goneForGood(store)
  const allNamed = allNamedBlobs(store)
  // Older versions still name them.
  for (const hash of destroyed) allNamed.delete(hash)
  forgetUnreadableBlobs(store, allNamed)
  const named = [...allNamed]
  const names = new Set<string>()
  for (let start = 0; start < named.length; start += HASHES_AT_ONCE) {
    store.write(() => {
      for (const hash of named.slice(start, start + HASHES_AT_ONCE)) {
        names.add(nameOf(hash))
        compare(hash, nameOf(hash))
      }
    })
    await nextTurn()
  }

  const firstParts = files.map(({ name }) => name).filter(name => /^[0-9a-f]{40}$/.test(name))
  const unnamed = firstParts.filter(name => !names.has(name))
  const due = store.write(() => {
    store.run(
      'DELETE FROM sync_unnamed_blobs WHERE name NOT IN (SELECT value FROM json_each(?))',
      JSON.stringify(unnamed),
    )
    const latest = latestTime(store, new Date(now()))
    for (const name of unnamed) {
      const sql = 'INSERT OR IGNORE INTO sync_unnamed_blobs (name, since) VALUES (?, ?)'
      store.run(sql, name, latest)
    }
    // By a clock that was ahead: it would stay for years.
    store.run('UPDATE sync_unnamed_blobs SET since = :latest WHERE since > :latest', { latest })
    store.run('UPDATE sync_storage SET blobs_looked_at = ?', now())
    const oldest = agreedTime(store, new Date(now())) - UNNAMED_DAYS * DAY_MS
    for (const hash of destroyed) store.run('DELETE FROM sync_blobs WHERE hash = ?', hash)
    return store.all<{ name: string }>(
      `SELECT name FROM sync_unnamed_blobs
       WHERE since <= ? OR name IN (SELECT value FROM json_each(?))`,
      ...[oldest, JSON.stringify(destroyed.map(nameOf))],
    )
  })
  // Somebody may name it in what hasn't come yet.
  if (due.length === 0 || !hasReadAll(exchange) || !knowsAllPages()) return
  for (const { name } of due) {
    let parts = 1
    while (lengths.has(partFile(name, parts))) parts++
    // The first part says that the others are there: it goes last.
    while (parts-- > 0) await storage.remove(`${BLOBS}/${partFile(name, parts)}`)
    // Whoever still needs it brings it up again, for another 90 days.
    store.run('DELETE FROM sync_unnamed_blobs WHERE name = ?', name)
  }

  function compare(hash: string, name: string): void {
    const blob = store.get<{ state: string | null; size: number | null }>(
      `SELECT state, coalesce(size, (SELECT size FROM files WHERE hash = :hash LIMIT 1)) AS size
       FROM blobs LEFT JOIN sync_blobs USING (hash) WHERE hash = :hash`,
      { hash },
    )
    if (!blob) return
    const isThere = isWhole(name, blob.size)
    // What lies there spoiled has its length too.
    if (isThere && blob.state !== 'stored' && blob.state !== 'spoiled') {
      store.run(
        `INSERT INTO sync_blobs (hash, state) VALUES (?, 'stored')
         ON CONFLICT (hash) DO UPDATE SET state = 'stored'`,
        hash,
      )
    } else if (!isThere && blob.state !== 'wanted') {
      store.run('REPLACE INTO sync_blobs (hash) VALUES (?)', hash)
    }
  }

  // Of what was never exchanged with this device the length isn't known.
  function isWhole(name: string, size: number | null): boolean {
    if (size === null) return lengths.has(name)
    const parts = Array.from({ length: partCount(size) }, (_, part) => part)
    return parts.every(part => lengths.get(partFile(name, part)) === storedPartLength(size, part))
  }

  // A page that came sealed, or can't be shown here yet, may name any of them.
  function knowsAllPages(): boolean {
    const hidden = store.get(
      `SELECT 1 FROM sync_records WHERE id GLOB 'item/*' AND (
         instr(state, '"sealed":"') > 0 OR (
           (is_unsettled OR waits_for IS NOT NULL) AND substr(id, 6) NOT IN (SELECT id FROM items)
         )) LIMIT 1`,
    )
    return hidden === undefined
  }
}
