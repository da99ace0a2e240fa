import { namedBlobs } from '../../attachments/blob-refs'
import type { Store } from '../../store/store'
import type { RecordState, Value } from '../merge'
import { kindOf, ownId } from '../records/kinds'

// Which attachments records name.

// Whether the record has to wait until attachments that it names have gone up; they are noted for
// that. Inside a write.
export function waitsForBlobs(store: Store, id: string, state: RecordState): boolean {
  let isWaiting = false
  for (const hash of blobsOf(store, id, state)) {
    const blob = store.get<{ is_settled: number }>(
      `SELECT coalesce(state <> 'wanted', 0) AS is_settled
       FROM blobs LEFT JOIN sync_blobs USING (hash) WHERE hash = ?`,
      hash,
    )
    // What isn't here can't go up.
    if (!blob || blob.is_settled) continue
    store.run('INSERT OR IGNORE INTO sync_blobs (hash) VALUES (?)', hash)
    isWaiting = true
  }
  return isWaiting
}

function blobsOf(store: Store, id: string, { live }: RecordState): Iterable<string> {
  if (!live) return []
  const kind = kindOf(id)
  if (kind === 'item') {
    const sql = 'SELECT hash FROM blob_refs WHERE item_id = ? AND version_id IS NULL'
    return store.all<{ hash: string }>(sql, ownId(id)).map(({ hash }) => hash)
  }
  if (kind === 'file') {
    const hash = partOf(live.fields.content?.value, 'hash')
    return typeof hash === 'string' ? [hash] : []
  }
  // Projects, templates, and texts that lost a conflict.
  const text = live.text?.value ?? live.fields.text?.value
  const body = partOf(text, 'body')
  return typeof body === 'string' ? namedBlobs(body) : []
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

function partOf(value: Value | undefined, name: string): Value | undefined {
  const isRecord = typeof value === 'object' && value !== null && !Array.isArray(value)
  return isRecord ? value[name] : undefined
}
