import type { Store } from '../store/store'

// Its own, and those whose chips stand in its text.
export function filesOfItem(itemId: string): string {
  return `SELECT id FROM files WHERE item_id = ${itemId}
    UNION ALL SELECT file_id FROM file_refs WHERE item_id = ${itemId} AND version_id IS NULL`
}

// A page with a lock keeps its files to itself. What another page shows too is read again.
export function forgetFileTexts(store: Store, itemId: string): void {
  store.run(`DELETE FROM file_texts WHERE file_id IN (${filesOfItem(':itemId')})`, { itemId })
}
