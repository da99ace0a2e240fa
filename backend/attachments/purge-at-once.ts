import type { Basis, Sender } from '../basis'
import type { PurgedItems } from '../items/purged-items'
import { emptyTrash, purgeItem } from '../items/trash'
import type { Cleaner } from './cleaner'

// One entry, or all. The user wants them gone: their pictures and files don't wait for the week
// that others get.
export function purgeAtOnce(
  context: Basis & { cleaner: Cleaner; purgedItems: PurgedItems },
  id: string | null,
  sender: Sender,
): void {
  const { cleaner, purgedItems, store } = context
  const entries = 'SELECT id FROM items WHERE deleted_at IS NOT NULL AND (:id IS NULL OR id = :id)'
  store.write(() => {
    for (const gone of store.all<{ id: string }>(entries, { id }))
      purgedItems.note(gone.id, sender.id)
    store.run(
      `UPDATE blobs SET unnamed_since = '' WHERE hash IN (
         SELECT hash FROM blob_refs WHERE item_id IN (${entries})
         UNION ALL SELECT hash FROM files WHERE item_id IN (${entries})
       )`,
      { id },
    )
    if (id === null) emptyTrash(context)
    else purgeItem(context, id)
  })
  cleaner.run()
}
