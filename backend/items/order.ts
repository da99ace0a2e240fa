import { assignBoardRanks, sortBoardItems } from '../../shared/board/order-keys'
import { type BoardReorderUpdate, placesOfDragged } from '../../shared/board/reorder'
import type { ParsedPayloadOf } from '../../shared/channels/channel'
import type { itemChannels } from '../../shared/channels/items'
import { orderAfterDrag } from '../../shared/merging/merge-changes'
import type { Item } from '../../shared/records'
import type { Basis } from '../basis'
import { changeMany } from './changes'
import { type ItemRow, toItem } from './rows'

type BoardOrder = ParsedPayloadOf<(typeof itemChannels)['items:reorder']>

// Each list is a column's complete new order as the board showed it. Cards that are gone meanwhile
// are passed over.
export function reorderBoard(
  context: Basis,
  { updates, dragged = updates.flatMap(allOf) }: BoardOrder,
): Item[] {
  return changedItems(context, () => {
    const ids = updates.flatMap(({ item_ids }) => item_ids)
    const cards = context.store.all<ItemRow>(
      `SELECT id, status, board_rank FROM items
       WHERE on_board = 1 AND status <> 'archived' AND deleted_at IS NULL
       AND id IN (SELECT value FROM json_each(?))`,
      JSON.stringify(ids),
    )
    const placed = cards.map(({ board_rank, ...card }) => ({
      ...card,
      on_board: true,
      ...(board_rank !== null && { board_rank }),
    }))
    return placesOfDragged(placed, updates, dragged)
  })
}

const allOf = ({ item_ids }: BoardReorderUpdate) => item_ids.map(id => ({ id, from: '' }))

interface Placed {
  id: string
  rank: string | null
}

interface SidebarOrder {
  project_id: string
  folder_id: string | null
  item_ids: string[]
  dragged?: string | undefined
}

// The complete new order of the pages and diagrams of one place in the tree.
export function reorderSidebar(context: Basis, order: SidebarOrder): Item[] {
  return changedItems(context, () => sidebarRanks(context, order))
}

// New ranks for as few of the items as possible. What doesn't stand in this place is passed
// over, but for `newcomer`, which is about to come.
export function sidebarRanks(
  context: Basis,
  { project_id, folder_id, item_ids, dragged }: SidebarOrder,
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
  const now = sortBoardItems(items.map(({ id, rank }) => ({ id, board_rank: rank })))
  const order = orderAfterDrag(
    new Map(now.map(({ id, board_rank }) => [id, board_rank])),
    items.map(item => item.id),
    newcomer || dragged,
  )
  const ranks = assignBoardRanks(order, new Map(items.map(item => [item.id, item.rank])))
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
