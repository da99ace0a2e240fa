import { getDefaultPriorityId } from '../../shared/board/priorities'
import type { Item, ItemChange } from '../../shared/records'
import type { Basis, Sender } from '../basis'
import { existingFolder } from '../item-folders/store'
import type { PurgedItems } from '../items/purged-items'
import type { ItemRow } from '../items/rows'
import { insertItem } from '../items/write'
import { boardsOf } from '../kanban/boards'
import { bringProjectBack } from '../projects/deleted-projects'
import { hasProject, listProjects, touchProject } from '../projects/store'
import { replaceProject } from './records/lost-projects'
import { type Local, localOf } from './records/news'
import { settingOf, showSetting } from './records/settings'
import { isFolderOf, standsFor } from './records/show-place'
import { forgetChanges, noteChange } from './records/stamp-changes'
import { recordState, rowOf } from './records/state'

// D6. Somebody writes in a page that another device has deleted meanwhile, or another window for
// good. It comes back with its project: his words must have a place. `change`: what he wrote.
export function bringBack(
  context: Basis & { purgedItems: PurgedItems },
  itemId: string,
  change: ItemChange,
  writer: Sender,
): void {
  const { emit, now, protection, purgedItems, store } = context
  const item = store.get<ItemRow>('SELECT * FROM items WHERE id = ?', itemId)
  // Only a deletion made here has a name for its undo.
  if (item && (item.deleted_at === null || item.deletion_id !== null)) return
  // Whoever deletes it for good means it.
  if (!item && purgedItems.isBy(itemId, writer.id)) return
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

// Inside a write, for a page from the trash. What the trash keeps of its project is as old as the deletion,
// and others can have written in it since, or deleted it before this device knew it.
export function bringProject(context: Basis, id: string): void {
  const { now, protection, store } = context
  const local = localOf({ store, protection, now: () => now().getTime() })
  if (!standsFor(local, `project/${id}`)) {
    bringProjectBack(context, id)
    return
  }
  // It stays without the page, too.
  touchProject(context, id)
  const folders = store.all<{ id: string }>(
    `SELECT DISTINCT sidebar_folder_id AS id FROM items
     WHERE project_id = ? AND sidebar_folder_id IS NOT NULL`,
    id,
  )
  for (const folder of folders) {
    const record = `item-folder/${folder.id}`
    // The other pages are taken out one by one.
    if (isFolderOf(local, folder.id, id) && standsFor(local, record)) {
      noteChange(store, record, 'name')
    }
  }
  const columns = settingOf('project')!
  const live = recordState(store, columns)?.live
  if (live) showSetting(store, columns, live)
  forgetChanges(store, columns)
}

// Deleted for good: only the open page still has its text.
function makeAgain(
  context: Basis,
  local: Local,
  id: string,
  { body, body_format, project_id, title }: ItemChange,
): boolean {
  const { settings, store } = context
  // A save of single fields is refused, and comes again with all that the page knows.
  if (typeof body !== 'string' || title === undefined || project_id === undefined) return false
  const isShared = store.get('SELECT 1 FROM sync_self') !== undefined
  const isThere = isShared
    ? standsFor(local, `project/${project_id}`)
    : hasProject(store, project_id)
  const project = isThere ? project_id : listProjects(store)[0]?.id
  if (!project) return false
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
    { id },
  )
  return true
}

// Ids begin with a letter for it.
function typeOf(id: string): Item['type'] {
  if (id.startsWith('d_')) return 'diagram'
  return id.startsWith('t_') ? 'task' : 'note'
}
