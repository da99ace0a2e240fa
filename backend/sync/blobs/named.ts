import { namedBlobs } from '../../blobs/blob-refs'
import type { Store } from '../../store/store'
import type { RecordState } from '../merge'
import { blobsOf } from '../records/named-blobs'

// Which attachments records name.

// Whether attachments that the record names have yet to go up; they are noted for that.
export function wantsBlobs(store: Store, state: RecordState): boolean {
  let isAny = false
  for (const hash of blobsOf(state)) {
    const blob = store.get<{ is_settled: number }>(
      `SELECT coalesce(state <> 'wanted', 0) AS is_settled
       FROM blobs LEFT JOIN sync_blobs USING (hash) WHERE hash = ?`,
      hash,
    )
    // What isn't here can't go up.
    if (!blob || blob.is_settled) continue
    store.run('INSERT OR IGNORE INTO sync_blobs (hash) VALUES (?)', hash)
    isAny = true
  }
  return isAny
}

// Pictures that pages show: their records have gone ahead.
export function countPicturesToSend(store: Store): number {
  const sql = `SELECT count(*) AS count FROM sync_blobs
    WHERE state = 'wanted' AND NOT EXISTS (SELECT 1 FROM files WHERE files.hash = sync_blobs.hash)`
  return store.get<{ count: number }>(sql)?.count ?? 0
}

// All that anything here names, older versions too.
export function allNamedBlobs(store: Store): Set<string> {
  const rows = store.all<{ hash: string }>('SELECT DISTINCT hash FROM named_blobs')
  const texts = store.all<{ text: string }>(
    'SELECT body AS text FROM templates UNION ALL SELECT body FROM projects WHERE body IS NOT NULL',
  )
  return new Set([
    ...rows.map(({ hash }) => hash),
    ...texts.flatMap(({ text }) => [...namedBlobs(text)]),
  ])
}
