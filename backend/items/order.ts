import { assignBoardRanks } from '../../shared/order-keys'
import type { Item, ItemChange } from '../../shared/records'
import type { Context } from '../context'
import { emitChanges } from './changes'
import { readItem } from './rows'
import { changeItem } from './write'

interface Placed {
  id: string
  project_id: string
  rank: string | null
}

// Each list is a column's complete new order as the board showed it. Cards that
// are gone meanwhile are passed over.
export function reorderBoard(
  context: Context,
  updates: { status: string; item_ids: string[] }[],
): Item[] {
  return applyChanges(context, () => {
    const changes = new Map<string, ItemChange>()
    for (const { status, item_ids } of updates) {
      const cards = placedItems(
        context,
        item_ids,
        `SELECT id, project_id, board_rank AS rank FROM items
         WHERE on_board = 1 AND status <> 'archived' AND deleted_at IS NULL`,
      )
      const ranks = assignBoardRanks(
        cards.map(card => card.id),
        new Map(cards.map(card => [card.id, card.rank])),
      )
      for (const card of cards) {
        const board_rank = ranks.get(card.id) ?? card.rank ?? undefined
        changes.set(card.id, { status, board_rank })
      }
    }
    return changes
  })
}

// The complete new order of the pages and diagrams of one place in the tree.
export function reorderSidebar(
  context: Context,
  payload: { project_id: string; folder_id: string | null; item_ids: string[] },
): Item[] {
  return applyChanges(context, () => {
    const items = placedItems(
      context,
      payload.item_ids,
      `SELECT id, project_id, sidebar_rank AS rank FROM items
       WHERE on_board = 0 AND deleted_at IS NULL AND project_id = ? AND sidebar_folder_id IS ?`,
      payload.project_id,
      payload.folder_id,
    )
    const ranks = assignBoardRanks(
      items.map(item => item.id),
      new Map(items.map(item => [item.id, item.rank])),
    )
    return new Map([...ranks].map(([id, sidebar_rank]) => [id, { sidebar_rank }]))
  })
}

// The listed items that stand where the query looks, in the listed order, once each.
function placedItems(
  context: Context,
  ids: string[],
  query: string,
  ...values: unknown[]
): Placed[] {
  const found = context.store.all<Placed>(
    `${query} AND id IN (SELECT value FROM json_each(?))`,
    ...values,
    JSON.stringify(ids),
  )
  const byId = new Map(found.map(item => [item.id, item]))
  return [...new Set(ids)].flatMap(id => byId.get(id) ?? [])
}

function applyChanges(context: Context, plan: () => ReadonlyMap<string, ItemChange>): Item[] {
  const projects = new Set<string>()
  const items = context.store.write(() =>
    [...plan()].flatMap(([id, change]) => {
      if (changeItem(context, id, change).size === 0) return []
      const item = readItem(context, id)
      projects.add(item.project_id)
      return [item]
    }),
  )
  emitChanges(context, projects)
  return items
}
