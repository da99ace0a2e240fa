import type { Context } from '../context'
import { existingFolder } from '../item-folders/store'
import type { ItemRow } from '../items/rows'
import { localOf } from './records/news'
import { standsFor } from './records/show-place'

// D6. Somebody writes in a page that another device has put into the trash meanwhile. It comes back
// with its project: his words must have a place.
export function bringBack(context: Context, itemId: string): void {
  const { emit, now, protection, store } = context
  // Only a deletion made here has a name for its undo.
  const item = store.get<ItemRow>(
    'SELECT * FROM items WHERE id = ? AND deleted_at IS NOT NULL AND deletion_id IS NULL',
    itemId,
  )
  if (!item || !store.get('SELECT 1 FROM sync_self')) return
  store.write(() => {
    const local = localOf({ store, protection, now: () => now().getTime() })
    if (!standsFor(local, `project/${item.project_id}`)) return
    store.run(
      'UPDATE items SET deleted_at = NULL, sidebar_folder_id = ? WHERE id = ?',
      existingFolder(store, item.project_id, item.sidebar_folder_id),
      itemId,
    )
  })
  emit('items:changed', {})
}
