import type { TrashEntry } from '../../shared/channels/items'
import { TRASH_TTL_DAYS } from '../../shared/limits'
import type { Item } from '../../shared/records'
import type { Basis } from '../basis'

import { randomId } from '../ids'
import { existingFolder } from '../item-folders/store'
import { bringProjectBack, forgetDeletedProjects } from '../projects/deleted-projects'
import { hasProject } from '../projects/store'
import { agreedTime, lastingTime } from '../store/agreed-time'
import { type ItemRow, readItem } from './rows'

export function deleteItem(context: Basis, id: string): { undoId?: string } {
  const { store } = context
  const row = anyItem(context, id)
  if (!row) return {}
  // A second request for the same item answers as the first did.
  if (row.deleted_at !== null) return { undoId: row.deletion_id ?? '' }
  const undoId = store.write(() => trashItem(context, id))
  context.emit('items:changed', { projectId: row.project_id })
  return { undoId }
}

// Inside a write: the item leaves every list but keeps all that it has.
export function trashItem({ store, now }: Pick<Basis, 'store' | 'now'>, id: string): string {
  const deletionId = randomId(20)
  store.run(
    'UPDATE items SET deleted_at = ?, deletion_id = ? WHERE id = ? AND deleted_at IS NULL',
    now().toISOString(),
    deletionId,
    id,
  )
  return deletionId
}

export function restoreDeletion(context: Basis, undoId: string): Item | null {
  const row = context.store.get<{ id: string }>(
    'SELECT id FROM items WHERE deletion_id = ?',
    undoId,
  )
  return row ? restoreFromTrash(context, row.id) : null
}

// null: it is gone for good.
export function restoreFromTrash(context: Basis, id: string): Item | null {
  const { store } = context
  const row = anyItem(context, id)
  if (!row) return null
  if (row.deleted_at === null) return readItem(context, id)
  store.write(() => {
    if (!hasProject(store, row.project_id)) bringProjectBack(context, row.project_id)
    // The deletion keeps its name: undoing it twice finds the item both times.
    store.run(
      'UPDATE items SET deleted_at = NULL, sidebar_folder_id = ? WHERE id = ?',
      existingFolder(store, row.project_id, row.sidebar_folder_id),
      id,
    )
  })
  context.emit('items:changed', { projectId: row.project_id })
  return readItem(context, id)
}

export function listTrash({ store }: Basis): TrashEntry[] {
  return store
    .all<Omit<TrashEntry, 'locked'> & { locked: number }>(
      `SELECT items.id, title, type, deleted_at, projects.name AS project_name, locked
       FROM items LEFT JOIN projects ON projects.id = items.project_id
       WHERE deleted_at IS NOT NULL ORDER BY deleted_at DESC, items.id`,
    )
    .map(entry => ({ ...entry, locked: entry.locked === 1 }))
}

export function purgeItem({ store }: Pick<Basis, 'store'>, id: string): void {
  store.write(() => purge(store, 'id = ?', id))
}

export function emptyTrash({ store }: Basis): void {
  store.write(() => purge(store, 'TRUE'))
}

const TTL_MS = TRASH_TTL_DAYS * 24 * 60 * 60 * 1000

export function purgeExpired({ store, now }: Pick<Basis, 'store' | 'now'>): void {
  const oldest = new Date(agreedTime(store, now()) - TTL_MS).toISOString()
  const time = lastingTime(store, now())
  store.run(
    `INSERT OR REPLACE INTO trash_since (item_id, deleted_at, since)
     SELECT id, deleted_at, ? FROM items WHERE deleted_at IS NOT NULL
       AND (id, deleted_at) NOT IN (SELECT item_id, deleted_at FROM trash_since)`,
    time,
  )
  // The date alone can come from a clock that was behind, here or on another device.
  const hasLain = 'id IN (SELECT item_id FROM trash_since WHERE since < ?)'
  const condition = `max(deleted_at, updated_at) < ? AND ${hasLain}`
  store.write(() => purge(store, condition, oldest, time - TTL_MS))
}

// An item that never held anything: gone at once, without the trash.
export function forgetItem(context: Basis, row: ItemRow): void {
  context.store.write(() => {
    trashItem(context, row.id)
    purge(context.store, 'id = ?', row.id)
  })
  context.emit('items:changed', { projectId: row.project_id })
}

// Only what lies in the trash can be purged. Bodies, versions, links and undo
// history go with the item.
function purge(store: Basis['store'], condition: string, ...values: unknown[]): void {
  const inTrash = `FROM items WHERE deleted_at IS NOT NULL AND ${condition}`
  store.run(`DELETE FROM search_index WHERE rowid IN (SELECT row ${inTrash})`, ...values)
  store.run(`DELETE ${inTrash}`, ...values)
  forgetDeletedProjects(store)
}

function anyItem({ store }: Basis, id: string): ItemRow | undefined {
  return store.get<ItemRow>('SELECT * FROM items WHERE id = ?', id)
}
