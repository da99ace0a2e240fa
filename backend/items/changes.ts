import type { Item, ItemChange } from '../../shared/records'
import type { Context } from '../context'
import { boardsOf } from '../kanban/boards'
import { readItem, requireItem, toItem } from './rows'
import { changeItem } from './write'

// Changes one item, tells the pages and answers it as it now stands.
export function changeOne(context: Context, id: string, change: ItemChange): Item {
  const before = requireItem(context.store, id)
  const changed = changeItem(context, id, change)
  if (changed.size > 0) {
    context.emit('items:changed', changed.has('project_id') ? {} : { projectId: before.project_id })
  }
  return toItem(context, requireItem(context.store, id), change.body ?? undefined)
}

// All or nothing: the page takes everything back when one of them fails.
export function changeMany(
  context: Context,
  changes: readonly { id: string; change: ItemChange }[],
): Item[] {
  const boards = boardsOf(context)
  const projects = new Set<string>()
  const items = context.store.write(() =>
    changes.map(({ id, change }) => {
      const changed = changeItem(context, id, change, { boards })
      const item = readItem(context, id)
      if (changed.size > 0) projects.add(item.project_id)
      return item
    }),
  )
  emitChanges(context, projects)
  return items
}

export function emitChanges({ emit }: Pick<Context, 'emit'>, projects: ReadonlySet<string>): void {
  for (const projectId of projects) emit('items:changed', { projectId })
}
