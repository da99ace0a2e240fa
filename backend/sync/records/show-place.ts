import { keepForTrash } from '../../projects/deleted-projects'
import { rememberUsedId } from '../../projects/store'
import type { Store } from '../../store/store'
import { type KindName, kindNamed } from '../../store/synced-tables'
import type { LiveState } from '../merge'
import type { Stamp } from '../stamps'
import { type Columns, columnsOf, kindOf, ownId, type TableValues, valuesOf } from './kinds'
import type { Local } from './news'
import { settingOf } from './settings'
import { forgetChanges, stampRecord } from './stamp-changes'
import { isInTable, recordState } from './state'

// Projects, spaces and folders: how they lie in each other, and when a deleted one stands.

export interface Shown {
  // What the table now says; null: it isn't there.
  values: TableValues | null
  // The record without which it can't stand as it asks to.
  waitsFor?: string
  // How it stands depends on others.
  isUnsettled?: boolean
}

// Inside a write. A place that somebody deleted comes back for what lies in it (D2). False: it
// isn't known yet.
export function standsFor(local: Local, id: string): boolean {
  const { store } = local
  if (isInTable(store, id)) return true
  stampRecord(local, id)
  const live = recordState(store, id)?.live
  const kind = kindOf(id)
  const columns = kind && live && columnsOf(kind, live)
  if (!columns) return false
  const { waitsFor } = showPlace(local, id, live, columns, true)
  store.run(
    'UPDATE sync_records SET waits_for = ?, is_unsettled = 1 WHERE id = ?',
    waitsFor ?? null,
    id,
  )
  forgetChanges(store, id)
  return isInTable(store, id)
}

export function showPlace(
  local: Local,
  id: string,
  { fields }: LiveState,
  columns: Columns,
  isNeeded = false,
): Shown {
  const { store } = local
  const kind = kindOf(id) as KindName
  const isDeleted = fields.deleted?.value === true
  if (isDeleted && !isNeeded) {
    if (isInTable(store, id) && isEmpty(store, id)) removePlace(local, id)
    if (!isInTable(store, id)) return { values: null }
  }
  const isInProject = kind === 'item-folder'
  if (isInProject && !standsFor(local, `project/${columns.project_id}`)) {
    return { values: null, waitsFor: `project/${columns.project_id}` }
  }
  const shown: Shown = { values: null, isUnsettled: isDeleted }
  const column = kind === 'project' ? 'folder_id' : 'parent_id'
  const parent = columns[column] ?? null
  if (parent !== null) {
    const parentId = `${isInProject ? kind : 'folder'}/${parent}`
    const last = kind === 'project' ? null : lastInRing(local, id)
    if (last !== null && last !== id) liftOut(local, last)
    const fits = last !== id && (!isInProject || isFolderOf(local, parent, columns.project_id))
    if (fits && !standsFor(local, parentId)) shown.waitsFor = parentId
    if (!fits || shown.waitsFor) {
      columns[column] = null
      shown.isUnsettled = true
    }
  }
  if (!isInTable(store, id)) lookAtSetting(local, kind)
  shown.values = putRow(store, kind, ownId(id), columns)
  if (isInProject) lookAtStrangers(local, ownId(id))
  return shown
}

// Answers what the table then says.
export function putRow(store: Store, kind: KindName, id: string, columns: Columns): TableValues {
  const names = Object.keys(columns)
  store.run(
    `INSERT INTO ${kindNamed(kind).table} (id, ${names.join(', ')})
     VALUES (:id, ${names.map(name => `:${name}`).join(', ')})
     ON CONFLICT (id) DO UPDATE SET ${names.map(name => `${name} = excluded.${name}`).join(', ')}`,
    { ...columns, id },
  )
  return valuesOf(kind, columns)
}

// Also before it stands: a deleted folder must not come back for what can't lie in it. True while
// it isn't known.
export function isFolderOf(local: Local, folder: unknown, project: unknown): boolean {
  const { store } = local
  const row = store.get<{ project_id: string }>(
    'SELECT project_id FROM item_folders WHERE id = ?',
    folder,
  )
  if (row) return row.project_id === project
  const id = `item-folder/${folder}`
  stampRecord(local, id)
  const place = recordState(store, id)?.live?.fields.place?.value as Columns | undefined
  return !place || place.project_id === project
}

// Soon, by `settlePlaces`.
export function lookAgainAt(local: Local, id: string): void {
  // The record's row can be too new to have been stamped.
  stampRecord(local, id)
  local.store.run('UPDATE sync_records SET is_unsettled = 2 WHERE id = ?', id)
}

const contents: Partial<Record<KindName, string>> = {
  project: `SELECT 1 FROM items WHERE project_id = :id AND deleted_at IS NULL
    UNION ALL SELECT 1 FROM item_folders WHERE project_id = :id LIMIT 1`,
  'item-folder': `SELECT 1 FROM items WHERE sidebar_folder_id = :id AND deleted_at IS NULL
    UNION ALL SELECT 1 FROM item_folders WHERE parent_id = :id LIMIT 1`,
  folder: `SELECT 1 FROM projects WHERE folder_id = :id
    UNION ALL SELECT 1 FROM folders WHERE parent_id = :id LIMIT 1`,
}

function isEmpty(store: Store, id: string): boolean {
  const sql = contents[kindOf(id) as KindName]
  return sql !== undefined && store.get(sql, { id: ownId(id) }) === undefined
}

function removePlace(local: Local, id: string): void {
  const { store } = local
  const kind = kindOf(id) as KindName
  lookAtSetting(local, kind)
  if (kind === 'project') keepForTrash(store, ownId(id))
  store.run(`DELETE FROM ${kindNamed(kind).table} WHERE id = ?`, ownId(id))
  if (kind !== 'item-folder') rememberUsedId(store, ownId(id))
}

// Before a place comes or goes.
function lookAtSetting(local: Local, kind: KindName): void {
  const setting = settingOf(kind)
  if (setting) lookAgainAt(local, setting)
}

// L3. Of folders that were moved into each other the one that was moved last goes to the top.
function lastInRing(local: Local, id: string): string | null {
  let last = { id, stamp: '' as Stamp }
  const visited = new Set<string>()
  for (let folder = id; !visited.has(folder); ) {
    visited.add(folder)
    stampRecord(local, folder)
    const place = recordState(local.store, folder)?.live?.fields.place
    const parent = (place?.value as { parent_id?: string | null } | undefined)?.parent_id
    if (!place || !parent) return null
    if (place.stamp > last.stamp) last = { id: folder, stamp: place.stamp }
    folder = `${kindOf(id)}/${parent}`
    if (folder === id) return last.id
  }
  // The folder only leads to a ring.
  return null
}

function liftOut(local: Local, id: string): void {
  const { store } = local
  if (!isInTable(store, id)) return
  stampRecord(local, id)
  const { table } = kindNamed(kindOf(id) as KindName)
  store.run(`UPDATE ${table} SET parent_id = NULL WHERE id = ?`, ownId(id))
  forgetChanges(store, id)
  lookAgainAt(local, id)
}

// What asks for this folder but lies in another project.
function lookAtStrangers(local: Local, folder: string): void {
  const strangers = local.store.all<{ id: string }>(
    `SELECT 'item/' || items.id AS id FROM items JOIN item_folders AS folder ON folder.id = sidebar_folder_id
     WHERE folder.id = :folder AND items.project_id <> folder.project_id
     UNION ALL
     SELECT 'item-folder/' || inside.id FROM item_folders AS inside
     JOIN item_folders AS folder ON folder.id = inside.parent_id
     WHERE folder.id = :folder AND inside.project_id <> folder.project_id`,
    { folder },
  )
  for (const { id } of strangers) lookAgainAt(local, id)
}
