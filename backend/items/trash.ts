import type { TrashEntry } from '../../shared/channels/items'
import { TRASH_TTL_DAYS } from '../../shared/limits'
import type { Item } from '../../shared/records'
import type { Basis } from '../basis'
import { randomId } from '../ids'
import { existingFolder } from '../item-folders/store'
import { remainingColumn } from '../kanban/boards'
import { forgetDeletedProjects } from '../projects/deleted-projects'
import { hasProject } from '../projects/store'
import {
  agreedTime,
  lastingTime,
  lastLastingTime,
  lastLeap,
  latestTime,
} from '../store/agreed-time'
import { inBatches, inTurns } from '../store/in-turns'
import { type ItemRow, readItem } from './rows'
import { changeItem } from './write'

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

type BringProject = (context: Basis, id: string) => void

export function restoreDeletion(
  context: Basis,
  undoId: string,
  bringProject: BringProject,
): Item | null {
  const row = context.store.get<{ id: string }>(
    'SELECT id FROM items WHERE deletion_id = ?',
    undoId,
  )
  return row ? restoreFromTrash(context, row.id, bringProject) : null
}

// null: it is gone for good.
export function restoreFromTrash(
  context: Basis,
  id: string,
  bringProject: BringProject,
): Item | null {
  const { store } = context
  const row = anyItem(context, id)
  if (!row) return null
  if (row.deleted_at === null) return readItem(context, id)
  store.write(() => {
    if (!hasProject(store, row.project_id)) bringProject(context, row.project_id)
    // The deletion keeps its name: undoing it twice finds the item both times.
    store.run(
      'UPDATE items SET deleted_at = NULL, sidebar_folder_id = ? WHERE id = ?',
      existingFolder(store, row.project_id, row.sidebar_folder_id),
      id,
    )
    if (row.on_board) {
      changeItem(context, id, { status: remainingColumn(context, row.project_id, row.status) })
    }
  })
  context.emit('items:changed', { projectId: row.project_id })
  return readItem(context, id)
}

export function listTrash({ store, now }: Basis): TrashEntry[] {
  const own = latestTime(store, now())
  // As if this clock is right. While it isn't believed yet, all stays longer.
  const times = { agreed: own, latest: own, lasting: Math.max(own, lastLastingTime(store)) }
  return store
    .all<Omit<TrashEntry, 'locked' | 'days_left'> & Trashed & { locked: number }>(
      `SELECT items.id, title, type, items.deleted_at, items.updated_at, since,
         projects.name AS project_name, locked
       FROM items LEFT JOIN projects ON projects.id = items.project_id ${JOIN_SINCE}
       WHERE items.deleted_at IS NOT NULL ORDER BY items.deleted_at DESC, items.id`,
    )
    .map(({ since, updated_at, ...entry }) => ({
      ...entry,
      locked: entry.locked === 1,
      days_left: Math.ceil(timeLeft({ ...entry, since, updated_at }, times) / DAY_MS),
    }))
}

export function purgeItem({ store }: Pick<Basis, 'store'>, id: string): void {
  store.write(() => {
    purge(store, [{ id }])
    forgetDeletedProjects(store)
  })
}

const DAY_MS = 24 * 60 * 60 * 1000
const TTL_MS = TRASH_TTL_DAYS * DAY_MS

// Since when each lies there: its own date, as far as that can be. While a pause isn't believed yet,
// the lasting time alone would count it as spent in the trash.
function noteTrashed(
  store: Basis['store'],
  { latest, lasting }: Record<'latest' | 'lasting', number>,
): void {
  const most = Math.max(latest, lasting)
  store.run(
    `INSERT OR REPLACE INTO trash_since (item_id, deleted_at, since)
     SELECT id, deleted_at, max(?, min(?, coalesce(strftime('%s', deleted_at), 0) * 1000)) FROM items
     WHERE deleted_at IS NOT NULL
       AND (id, deleted_at) NOT IN (SELECT item_id, deleted_at FROM trash_since)`,
    ...[lasting, most],
  )
  store.run('UPDATE trash_since SET since = :most WHERE since > :most', { most })
  const leap = lastLeap(store)
  if (!leap) return
  store.run('UPDATE trash_since SET since = :to WHERE since > :from AND since <= :until', leap)
}

// Of thousands, some at a time: whoever works meanwhile doesn't wait for all.
export async function purgeExpired({ store, now }: Pick<Basis, 'store' | 'now'>): Promise<void> {
  const times = {
    agreed: agreedTime(store, now()),
    latest: latestTime(store, now()),
    lasting: lastingTime(store, now()),
  }
  noteTrashed(store, times)
  const expired = store
    .all<Trashed & { id: string }>(
      `SELECT id, items.deleted_at, updated_at, since FROM items ${JOIN_SINCE}
       WHERE items.deleted_at IS NOT NULL`,
    )
    .filter(item => timeLeft(item, times) < 0)
  if (expired.length > 0) await purgeMany(store, expired, batch => purge(store, batch))
}

// While most of what the search index holds goes, it would be put in order anew with every batch.
export async function purgeMany<Entry>(
  store: Basis['store'],
  entries: readonly Entry[],
  purgeSome: (entries: readonly Entry[]) => void,
): Promise<void> {
  const orderFrom = (percent: number) =>
    store.run(
      `INSERT INTO search_index (search_index, rank) VALUES ('deletemerge', CAST(? AS INTEGER))`,
      percent,
    )
  const isLong = entries.length > MANY
  if (isLong) orderFrom(0)
  await inBatches(store, entries, purgeSome)
  store.write(() => {
    if (isLong) orderFrom(DELETED_PERCENT)
    forgetDeletedProjects(store)
  })
  if (isLong) await inTurns(store, () => orderSome(store) && 'pause')
}

// Answers whether there was anything to do.
function orderSome(store: Basis['store']): boolean {
  const changes = () => store.get<{ count: number }>('SELECT total_changes() AS count')?.count ?? 0
  const before = changes()
  store.run(`INSERT INTO search_index (search_index, rank) VALUES ('merge', 64)`)
  return changes() - before > 1
}

const MANY = 100
// Of what a part of the index holds, as it is by itself.
const DELETED_PERCENT = 10

interface Trashed {
  deleted_at: string
  updated_at: string
  // By the time that never goes back. Null: since the trash was looked through last.
  since: number | null
}

const JOIN_SINCE = `LEFT JOIN trash_since
  ON item_id = items.id AND trash_since.deleted_at = items.deleted_at`

// Until it goes for good. Its dates alone can come from a clock that was behind, here or on another
// device; and one that still lies ahead, from a clock that was years ahead for an hour.
function timeLeft(
  { deleted_at, updated_at, since }: Trashed,
  { agreed, latest, lasting }: Record<'agreed' | 'latest' | 'lasting', number>,
): number {
  let left = (since ?? lasting) + TTL_MS - lasting
  for (const date of [deleted_at, updated_at].sort().map(Date.parse)) {
    if (date <= latest + Math.max(left, 0)) left = Math.max(left, date + TTL_MS - agreed)
  }
  return left
}

// An item that never held anything: gone at once, without the trash.
export function forgetItem(context: Basis, row: ItemRow): void {
  context.store.write(() => {
    trashItem(context, row.id)
    purgeItem(context, row.id)
  })
  context.emit('items:changed', { projectId: row.project_id })
}

// Only what lies in the trash can be purged, and what was taken out and deleted again since was deleted
// anew. Bodies, versions, links and undo history go with the item.
export function purge(
  store: Basis['store'],
  entries: readonly { id: string; deleted_at?: string }[],
): void {
  const inTrash = `FROM items WHERE deleted_at IS NOT NULL AND id IN (
    SELECT value ->> 'id' FROM json_each(:entries)
    WHERE coalesce(value ->> 'deleted_at', deleted_at) = deleted_at)`
  const values = { entries: JSON.stringify(entries) }
  store.run(`DELETE FROM search_index WHERE rowid IN (SELECT row ${inTrash})`, values)
  store.run(`DELETE ${inTrash}`, values)
}

function anyItem({ store }: Basis, id: string): ItemRow | undefined {
  return store.get<ItemRow>('SELECT * FROM items WHERE id = ?', id)
}
