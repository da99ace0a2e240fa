import { getDefaultPriorityId } from '../../shared/board/priorities'
import type { Item, ItemChange } from '../../shared/records'
import type { Basis } from '../basis'
import { existingFolder } from '../item-folders/store'
import type { ItemRow } from '../items/rows'
import { slugOfTitle } from '../items/slugs'
import { insertItem } from '../items/write'
import { boardsOf } from '../kanban/boards'
import { listProjects } from '../projects/store'
import type { Store } from '../store/store'
import { replaceProject } from './records/lost-projects'
import { type Local, localOf } from './records/news'
import { standsFor } from './records/show-place'
import { recordState, rowOf } from './records/state'

// D6. Somebody writes in a page that another device has deleted meanwhile. It comes back with its
// project: his words must have a place. `change`: what he wrote.
export function bringBack(context: Basis, itemId: string, change: ItemChange): void {
  const { emit, now, protection, store } = context
  if (!store.get('SELECT 1 FROM sync_self')) return
  const item = store.get<ItemRow>('SELECT * FROM items WHERE id = ?', itemId)
  // Only a deletion made here has a name for its undo.
  if (item && (item.deleted_at === null || item.deletion_id !== null)) return
  const isBack = store.write(() => {
    const local = localOf({ store, protection, now: () => now().getTime() })
    if (!item) return makeAgain(context, local, itemId, change)
    const project = `project/${item.project_id}`
    if (!standsFor(local, project)) {
      // A newer version of the program wrote it.
      if (rowOf(store, project)) return false
      replaceProject(local, project)
    }
    store.run(
      'UPDATE items SET deleted_at = NULL, sidebar_folder_id = ? WHERE id = ?',
      existingFolder(store, item.project_id, item.sidebar_folder_id),
      itemId,
    )
    return true
  })
  if (isBack) emit('items:changed', {})
}

// Deleted for good: only the open page still has its text.
function makeAgain(
  context: Basis,
  local: Local,
  id: string,
  { body, body_format, project_id, title }: ItemChange,
): boolean {
  const { now, settings, store } = context
  if (typeof body !== 'string' || title === undefined || !isDeletedElsewhere(store, id)) {
    return false
  }
  const isThere = project_id !== undefined && standsFor(local, `project/${project_id}`)
  const project = isThere ? project_id : listProjects(store)[0]?.id
  if (!project) return false
  const time = now().toISOString()
  insertItem(
    context,
    {
      type: typeOf(id),
      title,
      project_id: project,
      status: boardsOf(context).firstColumn(project),
      priority: getDefaultPriorityId(settings.get().priorities),
      body,
      ...(body_format && { body_format }),
    },
    { id, slug: slugOfTitle(title), created_at: time, updated_at: time },
  )
  return true
}

function isDeletedElsewhere(store: Store, id: string): boolean {
  const record = `item/${id}`
  const state = recordState(store, record)
  return state !== null && !state.live && rowOf(store, record)?.is_written_here === 0
}

// Ids begin with a letter for it.
function typeOf(id: string): Item['type'] {
  if (id.startsWith('d_')) return 'diagram'
  return id.startsWith('t_') ? 'task' : 'note'
}
