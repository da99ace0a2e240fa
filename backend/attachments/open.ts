import type { Readable } from 'node:stream'
import { attachmentHashOf, attachmentMimeOf } from '../../shared/attachments/names'
import type { Basis } from '../basis'
import type { BlobFiles } from '../blobs/blob-files'
import { isInTemplate } from '../blobs/blob-refs'
import { isDestroyed } from '../blobs/destroyed-blobs'
import { isGated } from '../items/rows'
import type { Sync } from '../sync/service/sync'

type Needs = Basis & { blobs: BlobFiles; sync: Sync }

export interface OpenAttachment {
  mime: string
  size: number
  // To be read or destroyed: it holds the file open.
  content: Readable
}

// The attachment behind a file name, for whatever item its address names. Null: there is
// none, or only locked pages show it.
export async function openAttachment(
  context: Needs,
  filename: string,
): Promise<OpenAttachment | null> {
  if (context.store.isLocked) return null
  const hash = attachmentHashOf(filename)
  // Its file can outlive it for a while.
  if (!hash || isHidden(context, hash) || isDestroyed(context.store, hash)) return null
  const content = await context.blobs.open(hash)
  if (!content) {
    context.sync.ask(hash)
    return null
  }
  const { size } = content
  return { mime: attachmentMimeOf(filename), size, content: content.stream() }
}

// Whether only pages with a lock that was not opened in this run name it.
function isHidden(context: Basis, hash: string): boolean {
  const items = context.store.all<{ id: string; locked: number }>(
    `SELECT id, locked FROM items WHERE id IN (
       SELECT item_id FROM blob_refs WHERE hash = :hash
       UNION ALL SELECT item_id FROM files WHERE hash = :hash
     )`,
    { hash },
  )
  return (
    items.length > 0 &&
    items.every(item => isGated(context, item)) &&
    !isInTemplate(context.store, hash)
  )
}
