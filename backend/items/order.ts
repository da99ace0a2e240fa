import { assignBoardRanks } from '../../shared/board/order-keys'
import type { Item, ItemChange } from '../../shared/records'
import type { Basis } from '../basis'
import { changeMany } from './changes'
import { toItem } from './rows'

interface Placed {
  id: string
  rank: string | null
}

// Each list is a column's complete new order as the board showed it. Cards that
// are gone meanwhile are passed over.
export function reorderBoard(
  context: Basis,
  updates: { status: string; item_ids: string[] }[],
): Item[] {
  return changedItems(context, () => {
    const changes = new Map<string, ItemChange>()
    for (const { status, item_ids } of updates) {
      const cards = placedItems(
        context,
        item_ids,
        `SELECT id, board_rank AS rank FROM items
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

interface SidebarOrder {
  project_id: string
  folder_id: string | null
  item_ids: string[]
}

// The complete new order of the pages and diagrams of one place in the tree.
export function reorderSidebar(context: Basis, order: SidebarOrder): Item[] {
  return changedItems(context, () => sidebarRanks(context, order))
}

// New ranks for as few of the items as possible. What doesn't stand in this place is passed
// over, but for `newcomer`, which is about to come.
export function sidebarRanks(
  context: Basis,
  { project_id, folder_id, item_ids }: SidebarOrder,
  newcomer = '',
): Map<string, { sidebar_rank: string }> {
  const items = placedItems(
    context,
    item_ids,
    `SELECT id, IIF(is_here, sidebar_rank, NULL) AS rank FROM (
       SELECT *, project_id = :project_id AND sidebar_folder_id IS :folder_id AS is_here FROM items
     )
     WHERE deleted_at IS NULL AND (is_here AND on_board = 0 OR id = :newcomer)`,
    { newcomer, project_id, folder_id },
  )
  const ranks = assignBoardRanks(
    items.map(item => item.id),
    new Map(items.map(item => [item.id, item.rank])),
  )
  return new Map([...ranks].map(([id, sidebar_rank]) => [id, { sidebar_rank }]))
}

// The listed items that stand where the query looks, in the listed order, once each.
function placedItems(
  context: Basis,
  ids: string[],
  query: string,
  place: Record<string, unknown> = {},
): Placed[] {
  const found = context.store.all<Placed>(
    `${query} AND id IN (SELECT value FROM json_each(:ids))`,
    { ...place, ids: JSON.stringify(ids) },
  )
  const byId = new Map(found.map(item => [item.id, item]))
  return [...new Set(ids)].flatMap(id => byId.get(id) ?? [])
}

function changedItems(context: Basis, plan: Parameters<typeof changeMany>[1]): Item[] {
  return changeMany(context, plan)
    .filter(({ changed }) => changed.size > 0)
    .map(({ row }) => toItem(context, row))
}
