/*
 * Holds the queries on folders that the handlers share, and the steps that take a space apart.
 * Lists are sorted by sort_order, then name, then id, so equal numbers still come out in a fixed
 * order. The functions that change rows open no write of their own: their steps belong together,
 * so the caller has to wrap them in one.
 */
import { DEFAULT_SPACE_ID, spaceIdOfFolder } from '../../shared/projects/spaces'
import type { ProjectFolder } from '../../shared/records'
import type { Basis } from '../basis'

import { UserError } from '../errors'
import { copySpaceColumns, forgetSpaceColumns } from '../kanban/columns'
import { nextProjectOrder, rememberUsedId } from '../projects/store'
import type { Store } from '../store/store'

export function listFolders(store: Store): ProjectFolder[] {
  return store.all<ProjectFolder>(
    'SELECT id, name, sort_order, parent_id FROM folders ORDER BY sort_order, name, id',
  )
}

export function requireFolder(store: Store, id: string): ProjectFolder {
  const folder = store.get<ProjectFolder>(
    'SELECT id, name, sort_order, parent_id FROM folders WHERE id = ?',
    id,
  )
  if (!folder) throw new UserError('refusal.noFolder')
  return folder
}

export function nextFolderOrder(store: Store): number {
  const last = store.get<{ last: number | null }>('SELECT MAX(sort_order) AS last FROM folders')
  // MAX gives null for an empty table, so the first folder gets 0; after a highest number of 7
  // comes 8. Nested folders count too.
  return (last?.last ?? -1) + 1
}

// Inside a write: the projects of a space go to another one, behind its own, and
// the space is gone with its columns.
export function dissolveSpace(context: Basis, folderId: string, targetId: string | null): void {
  const { store } = context
  const projects = store.all<{ id: string }>(
    'SELECT id FROM projects WHERE folder_id = ? ORDER BY sort_order, name, id',
    folderId,
  )
  let order = nextProjectOrder(store, targetId)
  for (const { id } of projects) {
    store.run('UPDATE projects SET folder_id = ?, sort_order = ? WHERE id = ?', targetId, order, id)
    order += 1
  }
  // Only direct children get the new parent; what lies deeper stays with its own. The list is read
  // once before the loop, so the updates don't disturb it.
  for (const nested of listFolders(store).filter(folder => folder.parent_id === folderId)) {
    store.run('UPDATE folders SET parent_id = ? WHERE id = ?', targetId, nested.id)
    // On its own it becomes a space, and its cards keep the columns they had.
    if (targetId === null) copySpaceColumns(context, DEFAULT_SPACE_ID, nested.id)
  }
  removeFolder(context, folderId)
  forgetSpaceColumns(context, folderId)
}

export function removeFolder({ store }: Pick<Basis, 'store'>, id: string): void {
  store.run('DELETE FROM folders WHERE id = ?', id)
  rememberUsedId(store, id)
}

export function isSpace(store: Store, id: string): boolean {
  return spaceIdOfFolder(id, listFolders(store)) === id
}
