import type { Basis, Sender } from '../basis'
import type { PurgedItems } from '../items/purged-items'
import { purge, purgeMany } from '../items/trash'
import { forgetDeletedProjects } from '../projects/deleted-projects'
import type { Cleaner } from './cleaner'

type Needs = Basis & { cleaner: Cleaner; purgedItems: PurgedItems }

// The user wants it gone: its pictures and files don't wait for the week that others get.
export function purgeAtOnce(context: Needs, id: string, sender: Sender): void {
  const { cleaner, store } = context
  store.write(() => {
    purgeWithFiles(context, [{ id }], sender)
    forgetDeletedProjects(store)
  })
  cleaner.run()
}

// The same for all. What is left when the program ends in between lies in the trash still.
export async function emptyTrash(context: Needs, sender: Sender): Promise<void> {
  const { cleaner, store } = context
  const entries = store.all<Entry>('SELECT id, deleted_at FROM items WHERE deleted_at IS NOT NULL')
  await purgeMany(store, entries, batch => purgeWithFiles(context, batch, sender))
  await store.takeInLog()
  cleaner.run()
}

interface Entry {
  id: string
  deleted_at?: string
}

function purgeWithFiles(
  { purgedItems, store }: Needs,
  entries: readonly Entry[],
  sender: Sender,
): void {
  // Somebody can have taken it out.
  const there = entries.filter(({ id, deleted_at }) =>
    store.get(
      'SELECT 1 FROM items WHERE id = ? AND deleted_at = coalesce(?, deleted_at)',
      id,
      deleted_at ?? null,
    ),
  )
  for (const { id } of there) purgedItems.note(id, sender.id)
  const ids = 'SELECT value FROM json_each(:ids)'
  store.run(
    `UPDATE blobs SET unnamed_since = '' WHERE hash IN (
       SELECT hash FROM blob_refs WHERE item_id IN (${ids})
       UNION ALL SELECT hash FROM files WHERE item_id IN (${ids})
     )`,
    { ids: JSON.stringify(there.map(({ id }) => id)) },
  )
  purge(store, there)
}
