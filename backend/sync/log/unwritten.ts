import { isDefaultTitle, isUntouched } from '../../items/drafts'
import type { ItemRow } from '../../items/rows'
import type { Store } from '../../store/store'
import { kindOf, ownId } from '../records/kinds'

// W6: a page that nobody has written in yet. The program makes one when it has none to show, and
// removes it when it is left like that: other devices needn't hear of it.

export function isUnwritten(store: Store, record: string, title: unknown): boolean {
  // Nearly all records end here.
  if (kindOf(record) !== 'item' || !isDefaultTitle('note', title)) return false
  const row = store.get<ItemRow>(
    `SELECT items.* FROM items JOIN sync_records AS records ON records.id = ?
     WHERE items.id = ? AND type = 'note' AND updated_at = created_at AND segment IS NULL`,
    record,
    ownId(record),
  )
  return row !== undefined && isUntouched({ store }, row)
}

// There are never many of them.
const SOME = 20

// How many records are marked only because they are such pages. Among many others they don't count.
export function countUnwritten(store: Store): number {
  const marked = store.all<{ id: string; title: string | null }>(
    `SELECT records.id, title FROM sync_records AS records
     LEFT JOIN items ON items.id = substr(records.id, length('item/') + 1)
     WHERE mark IS NOT NULL LIMIT ${SOME}`,
  )
  if (marked.length === SOME) return 0
  return marked.filter(({ id, title }) => isUnwritten(store, id, title)).length
}
