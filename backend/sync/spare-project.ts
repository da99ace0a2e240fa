import type { Basis } from '../basis'
import { isUntouched } from '../items/drafts'
import type { ItemRow } from '../items/rows'
import { changeItem } from '../items/write'
import { firstProject, IS_AS_MADE } from '../projects/first-project'
import { listProjects, rememberUsedId } from '../projects/store'
import type { Store } from '../store/store'

// Blank pages that stand open.
const MAX_OPEN = 5

// On a new computer the program made a project, for the first page to have a place. When the user's
// own projects come from another one, it makes way: a page that stands open there goes into the
// first of them.
export function removeSpareProject(context: Basis): void {
  const { emit, store } = context
  const isRemoved = store.write(() => {
    const projects = listProjects(store)
    const spare = projects.find(project => isSpare(context, project.id))
    const home = projects.find(
      ({ id, status }) => status === 'active' && isFromElsewhere(store, id),
    )
    if (!spare || !home) return false
    for (const { id, updated_at } of itemsOf(context, spare.id)) {
      changeItem(context, id, { project_id: home.id })
      // Nobody has written in it, and the window still knows it by that.
      store.run('UPDATE items SET updated_at = ? WHERE id = ?', updated_at, id)
    }
    store.run('DELETE FROM projects WHERE id = ?', spare.id)
    rememberUsedId(store, spare.id)
    return true
  })
  if (isRemoved) emit('items:changed', {})
}

function isSpare(context: Basis, id: string): boolean {
  const { store } = context
  const isAsMade = (['ru', 'en'] as const).some(locale =>
    store.get(
      `SELECT 1 FROM projects WHERE id = :id AND ${IS_AS_MADE}
         AND NOT EXISTS (SELECT 1 FROM item_folders WHERE project_id = :id)`,
      { ...firstProject(locale), id },
    ),
  )
  if (!isAsMade || isFromElsewhere(store, id)) return false
  const items = itemsOf(context, id)
  return items.length <= MAX_OPEN && items.every(item => isUntouched(context, item))
}

function isFromElsewhere(store: Store, id: string): boolean {
  const sql = 'SELECT 1 FROM sync_records JOIN sync_self ON home <> node WHERE sync_records.id = ?'
  return store.get(sql, `project/${id}`) !== undefined
}

function itemsOf({ store }: Basis, projectId: string): ItemRow[] {
  const sql = `SELECT * FROM items WHERE project_id = ? LIMIT ${MAX_OPEN + 1}`
  return store.all<ItemRow>(sql, projectId)
}
