import type { Store } from '../store/store'

// Two computers can both have the example. Where they meet, in a fleet or by an archive, it stays
// one that can be removed, as long as nobody has worked on either: only its dates differ.

type Table = 'items' | 'item_folders'

// What nobody can have changed without leaving a trace here.
const TRACES: Record<Table, string> = {
  items: 'concat(deleted_at, updated_at = created_at)',
  item_folders: `concat(name, '/', parent_id)`,
}

function tracesOf(store: Store, table: Table, id: string) {
  return store.get<{ project: string; traces: string; origin: string | null }>(
    `SELECT project_id AS project, ${TRACES[table]} AS traces, origin
     FROM ${table} LEFT JOIN project_origin USING (project_id) WHERE id = ?`,
    id,
  )
}

export function isUntouchedExample(store: Store, itemId: string): boolean {
  const item = tracesOf(store, 'items', itemId)
  return item?.origin === 'demo' && item.traces === '1'
}

// Around a write that brings a record from elsewhere.
export function withSameExample<Result>(store: Store, record: string, write: () => Result): Result {
  const [kind, id = ''] = record.split('/')
  const table = kind === 'item' ? 'items' : kind === 'item-folder' ? 'item_folders' : null
  if (!table) return write()
  const before = tracesOf(store, table, id)
  const result = write()
  if (before?.origin === 'demo' && tracesOf(store, table, id)?.traces === before.traces) {
    store.run(`UPDATE project_origin SET origin = 'demo' WHERE project_id = ?`, before.project)
  }
  return result
}
