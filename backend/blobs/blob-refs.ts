import { chipFileIds } from '../../shared/attachments/chips'
import { attachmentHashOf, extractAttachmentRefOccurrences } from '../../shared/attachments/names'
import type { PicturePlace } from '../../shared/channels/attachments'
import { withoutPictures } from '../../shared/pages/diagram-body'
import type { Store } from '../store/store'

// Writes down which blobs and files a stored body names. Serving, deleting and collecting rest
// on it.
export function storeBodyRefs(store: Store, itemId: string, body: string): void {
  for (const hash of storeNames(store, 'blob_refs', 'hash', itemId, namedBlobs(body))) {
    store.run('UPDATE blobs SET unnamed_since = NULL WHERE hash = ?', hash)
  }
  for (const id of storeNames(store, 'file_refs', 'file_id', itemId, chipFileIds(body))) {
    // A file whose own item is gone belongs to whoever shows it.
    store.run('UPDATE files SET item_id = ? WHERE id = ? AND item_id IS NULL', itemId, id)
  }
}

// Of a version that got another text than the item's.
export function storeVersionRefs(
  store: Store,
  itemId: string,
  versionId: string,
  text: string,
): void {
  const names = {
    blob_refs: ['hash', namedBlobs(text)],
    file_refs: ['file_id', chipFileIds(text)],
  } as const
  for (const [table, [column, named]] of Object.entries(names)) {
    store.run(`DELETE FROM ${table} WHERE version_id = ?`, versionId)
    for (const name of named) {
      store.run(
        `INSERT INTO ${table} (${column}, item_id, version_id) VALUES (?, ?, ?)`,
        ...[name, itemId, versionId],
      )
    }
  }
}

// The answer: those that the body did not name before.
function storeNames(
  store: Store,
  table: 'blob_refs' | 'file_refs',
  column: 'hash' | 'file_id',
  itemId: string,
  named: ReadonlySet<string>,
): string[] {
  const ofBody = `${table} WHERE item_id = ? AND version_id IS NULL`
  const rows = store.all<{ name: string }>(`SELECT ${column} AS name FROM ${ofBody}`, itemId)
  const known = new Set(rows.map(row => row.name))
  for (const name of known) {
    if (!named.has(name)) store.run(`DELETE FROM ${ofBody} AND ${column} = ?`, itemId, name)
  }
  const added = [...named].filter(name => !known.has(name))
  for (const name of added) {
    store.run(`INSERT INTO ${table} (${column}, item_id) VALUES (?, ?)`, name, itemId)
  }
  return added
}

// Whatever item the address names: copied bodies keep the first one's.
export function namedBlobs(text: string): Set<string> {
  const hashes = extractAttachmentRefOccurrences(withoutPictures(text)).map(ref =>
    attachmentHashOf(ref.filename),
  )
  return new Set(hashes.filter(hash => hash !== null))
}

// Whether anything but this item (null: anything at all) shows it now, or it is the content of an
// attached file. Older versions do not count.
export function isShownElsewhere(store: Store, hash: string, itemId: string | null): boolean {
  const other = store.get(
    `SELECT 1 FROM blob_refs WHERE hash = :hash AND version_id IS NULL AND item_id IS NOT :itemId
     UNION ALL SELECT 1 FROM files WHERE hash = :hash`,
    { hash, itemId },
  )
  return other !== undefined || isInTemplate(store, hash)
}

// The pages and templates among them, as the user knows them.
export function placesElsewhere(store: Store, hash: string, itemId: string): PicturePlace[] {
  return store.all<PicturePlace>(
    `SELECT DISTINCT iif(deleted_at IS NULL, 'page', 'trash') AS kind, title
       FROM blob_refs JOIN items ON items.id = item_id
       WHERE hash = :hash AND version_id IS NULL AND item_id <> :itemId
     UNION ALL SELECT 'template', name FROM templates WHERE body LIKE '%' || :hash || '%'`,
    { hash, itemId },
  )
}

export function isInTemplate(store: Store, hash: string): boolean {
  // LIKE takes letters of both cases for the same.
  return store.get('SELECT 1 FROM templates WHERE body LIKE ?', `%${hash}%`) !== undefined
}
