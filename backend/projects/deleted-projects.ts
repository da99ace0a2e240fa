import { pickAutoProjectColor } from '../../shared/projects/colors'
import type { Basis } from '../basis'
import { listItemFolders } from '../item-folders/store'
import { forgetProjectColumns } from '../kanban/columns'
import type { Store } from '../store/store'
import { rememberUsedId } from './store'

// The trash keeps the pages of a deleted project, and whoever takes one back gets its place as well:
// the project as it was, with its folders.

type Needs = Pick<Basis, 'now' | 'settings' | 'store'>

// Inside a write. Nothing lies in it any more but what is in the trash.
export function removeProject(context: Needs, id: string): void {
  const { settings, store } = context
  keepForTrash(store, id, settings.get().kanbanColumnsByProject?.[id])
  // Its folders refer to each other, and for a moment one that another device moved can still lie in one
  // of them.
  store.run(
    `UPDATE item_folders SET parent_id = NULL WHERE project_id = :id
     OR parent_id IN (SELECT id FROM item_folders WHERE project_id = :id)`,
    { id },
  )
  store.run('DELETE FROM item_folders WHERE project_id = ?', id)
  store.run('DELETE FROM projects WHERE id = ?', id)
  rememberUsedId(store, id)
  forgetProjectColumns(context, id)
}

// Before its row goes.
export function keepForTrash(store: Store, id: string, columns?: readonly string[]): void {
  const project = store.get('SELECT * FROM projects WHERE id = ?', id)
  if (!project || !store.get('SELECT 1 FROM items WHERE project_id = ?', id)) return
  store.run(
    'INSERT OR REPLACE INTO deleted_projects (id, project, columns, folders) VALUES (?, ?, ?, ?)',
    id,
    JSON.stringify(project),
    columns ? JSON.stringify(columns) : null,
    JSON.stringify(listItemFolders(store, id)),
  )
}

// Inside a write.
export function bringProjectBack({ now, settings, store }: Needs, id: string): void {
  const kept = store.get<{ project: string; columns: string | null }>(
    'SELECT project, columns FROM deleted_projects WHERE id = ?',
    id,
  )
  const row = kept
    ? (JSON.parse(kept.project) as Record<string, unknown>)
    : unknownProject(id, now())
  if (!store.get('SELECT 1 FROM folders WHERE id = ?', row.folder_id ?? null)) row.folder_id = null
  const columns = Object.keys(row)
  store.run(
    `INSERT INTO projects (${columns.join(', ')})
     VALUES (${columns.map(column => `:${column}`).join(', ')})`,
    row,
  )
  store.run(
    `INSERT OR IGNORE INTO item_folders (id, project_id, name, sort_order, parent_id)
     SELECT value ->> 'id', project.id, value ->> 'name', value ->> 'sort_order',
       (SELECT value ->> 'id' FROM json_each(folders) WHERE value ->> 'id' = folder.value ->> 'parent_id')
     FROM deleted_projects AS project, json_each(folders) AS folder WHERE project.id = ?`,
    id,
  )
  store.run('DELETE FROM deleted_projects WHERE id = ?', id)
  if (!kept?.columns) return
  const chosen = settings.get().kanbanColumnsByProject
  settings.save({ kanbanColumnsByProject: { ...chosen, [id]: JSON.parse(kept.columns) } })
}

// Nothing of them is left in the trash.
export function forgetDeletedProjects(store: Store): void {
  store.run('DELETE FROM deleted_projects WHERE id NOT IN (SELECT project_id FROM items)')
}

function unknownProject(id: string, now: Date): Record<string, unknown> {
  const time = now.toISOString()
  return {
    ...{ id, name: nameInProjectId(id), status: 'active', color: pickAutoProjectColor([]) },
    ...{ sort_order: 0, created_at: time, updated_at: time },
  }
}

// "garden-plans-k3x9ab" was "Garden plans".
export function nameInProjectId(id: string): string {
  const words = id.replace(/-[^-]*$/, '').replaceAll('-', ' ')
  return words.charAt(0).toUpperCase() + words.slice(1)
}
