import type { Item, ItemChange, ItemField } from '../../shared/records'
import type { Basis } from '../basis'
import { boardsOf } from '../kanban/boards'
import { fieldsWith } from './fields'
import { toItem } from './rows'
import { changeItem, type ItemWrite } from './write'

// Changes one item, tells the pages and answers it as it now stands.
export function changeOne(context: Basis, id: string, change: ItemChange): Item {
  const write = changeItem(context, id, change)
  emitWrite(context, write)
  return toItem(context, write.row, change.body ?? undefined)
}

// All or nothing: the page takes everything back when one of them fails. `plan` runs inside
// the same transaction.
export function changeMany(
  context: Basis,
  plan: () => Iterable<readonly [id: string, change: ItemChange]>,
): ItemWrite[] {
  const boards = boardsOf(context)
  const writes = context.store.write(() =>
    Array.from(plan(), ([id, change]) => changeItem(context, id, change, { boards })),
  )
  for (const write of writes) emitWrite(context, write)
  return writes
}

const reaching: ReadonlySet<ItemField> = new Set([
  ...fieldsWith({ reachesOthers: true }),
  ...fieldsWith({ isTreeOrder: true }),
])

function emitWrite({ emit }: Basis, { row, changed }: ItemWrite): void {
  if (changed.size === 0) return
  const { id, project_id: projectId, updated_at } = row
  const fields = [...changed]
  if (changed.has('project_id')) emit('items:changed', {})
  else if (fields.some(field => reaching.has(field))) emit('items:changed', { projectId })
  else emit('items:changed', { projectId, items: [{ id, updated_at, fields }] })
}
