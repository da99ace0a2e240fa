import type { ProjectItemFolder } from '../../shared/records'
import { UserError } from '../errors'
import { randomId } from '../ids'
import { requireName, requireProject } from '../projects/store'
import type { Store } from '../store/store'

// Folders inside the tree of a project. Those that hold projects stand in ../folders.

const columns = 'id, project_id, name, sort_order, parent_id'

// Of one project, else of all.
export function listItemFolders(store: Store, projectId?: string): ProjectItemFolder[] {
  return store.all<ProjectItemFolder>(
    `SELECT ${columns} FROM item_folders ${projectId === undefined ? '' : 'WHERE project_id = ?'}
     ORDER BY sort_order, name, id`,
    ...(projectId === undefined ? [] : [projectId]),
  )
}

function findItemFolder(
  store: Store,
  projectId: string,
  id: string,
): ProjectItemFolder | undefined {
  return store.get<ProjectItemFolder>(
    `SELECT ${columns} FROM item_folders WHERE id = ? AND project_id = ?`,
    id,
    projectId,
  )
}

export function requireItemFolder(store: Store, projectId: string, id: string): ProjectItemFolder {
  const folder = findItemFolder(store, projectId, id)
  if (!folder) throw new UserError('refusal.noFolder')
  return folder
}

// Where an item stands that is meant for this folder: in the root when it's none of the project.
export function existingFolder(
  store: Store,
  projectId: string,
  folderId: string | null,
): string | null {
  return folderId === null ? null : (findItemFolder(store, projectId, folderId)?.id ?? null)
}

// Inside a write.
export function createItemFolder(
  store: Store,
  projectId: string,
  name: string,
  parentId: string | null,
  order = nextFolderOrder(store, projectId, parentId),
): ProjectItemFolder {
  requireProject(store, projectId)
  if (parentId !== null) requireItemFolder(store, projectId, parentId)
  const id = `if_${randomId(12)}`
  store.run(
    'INSERT INTO item_folders (id, project_id, name, sort_order, parent_id) VALUES (?, ?, ?, ?, ?)',
    id,
    projectId,
    requireName(name),
    order,
    parentId,
  )
  return requireItemFolder(store, projectId, id)
}

// Never one that a sibling has: by name the page may sort them in another way than the store.
export function nextFolderOrder(store: Store, projectId: string, parentId: string | null): number {
  const last = store.get<{ last: number | null }>(
    'SELECT MAX(sort_order) AS last FROM item_folders WHERE project_id = ? AND parent_id IS ?',
    projectId,
    parentId,
  )
  return (last?.last ?? -1) + 1
}
