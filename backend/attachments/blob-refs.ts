import { attachmentHashOf, extractAttachmentRefOccurrences } from '../../shared/attachments/names'
import type { Context } from '../context'
import { isGated } from '../items/rows'
import type { Store } from '../store/store'

// Writes down which blobs a stored body names. Serving, deleting and collecting rest on it.
export function storeBlobRefs(store: Store, itemId: string, body: string): void {
  const named = namedBlobs(body)
  const known = new Set(
    store
      .all<{ hash: string }>(
        'SELECT hash FROM blob_refs WHERE item_id = ? AND version_id IS NULL',
        itemId,
      )
      .map(row => row.hash),
  )
  for (const hash of known) {
    if (named.has(hash)) continue
    store.run(
      'DELETE FROM blob_refs WHERE item_id = ? AND version_id IS NULL AND hash = ?',
      itemId,
      hash,
    )
  }
  for (const hash of named) {
    if (known.has(hash)) continue
    store.run('INSERT INTO blob_refs (hash, item_id) VALUES (?, ?)', hash, itemId)
    store.run('UPDATE blobs SET unnamed_since = NULL WHERE hash = ?', hash)
  }
}

// Whatever item the address names: copied bodies keep the first one's.
export function namedBlobs(text: string): Set<string> {
  const hashes = extractAttachmentRefOccurrences(text).map(ref => attachmentHashOf(ref.filename))
  return new Set(hashes.filter(hash => hash !== null))
}

// Whether only pages with a lock that was not opened in this run name it.
export function isHidden(context: Context, hash: string): boolean {
  const items = context.store.all<{ id: string; locked: number }>(
    'SELECT DISTINCT items.id, locked FROM blob_refs JOIN items ON items.id = item_id WHERE hash = ?',
    hash,
  )
  return (
    items.length > 0 &&
    items.every(item => isGated(context, item)) &&
    !isInTemplate(context.store, hash)
  )
}

// Whether anything but this item shows it now. Older versions do not count.
export function isShownElsewhere(store: Store, hash: string, itemId: string): boolean {
  const other = store.get(
    'SELECT 1 FROM blob_refs WHERE hash = ? AND version_id IS NULL AND item_id <> ?',
    hash,
    itemId,
  )
  return other !== undefined || isInTemplate(store, hash)
}

function isInTemplate(store: Store, hash: string): boolean {
  // LIKE takes letters of both cases for the same.
  return store.get('SELECT 1 FROM templates WHERE body LIKE ?', `%${hash}%`) !== undefined
}
