import type { PayloadOf } from '../../../shared/channels/channel'
import type { itemChannels } from '../../../shared/channels/items'
import type { TodayData, TodayItem } from '../../../shared/items/lists'
import { projectEntries } from './sidebar-entry'

// All entries of one list of the sidebar, in their order.
export type SidebarOrder = PayloadOf<(typeof itemChannels)['items:reorder-sidebar']>

// The list in which a page or diagram stands. Null: it isn't in the tree.
export function orderAround(data: TodayData | null, itemId: string): SidebarOrder | null {
  for (const { id: project_id } of data?.projects ?? []) {
    const entry = projectEntries(data, project_id).find(({ id }) => id === itemId)
    if (entry) return orderOf(data, { project_id, folder_id: entry.sidebar_folder_id })
  }
  return null
}

// The list as it stands now, with the item back in it: below what it stood below before, else
// above what it stood above.
export function orderWithReturned(
  data: TodayData | null,
  before: SidebarOrder,
  itemId: string,
): SidebarOrder {
  const order = orderOf(data, before)
  const others = order.item_ids.filter(id => id !== itemId)
  const placeBefore = before.item_ids.indexOf(itemId)
  const above = new Set(before.item_ids.slice(0, placeBefore))
  const below = new Set(before.item_ids.slice(placeBefore + 1))
  const next = others.findIndex(id => below.has(id))
  const place = others.findLastIndex(id => above.has(id)) + 1 || (next < 0 ? others.length : next)
  return { ...order, item_ids: others.toSpliced(place, 0, itemId) }
}

function orderOf(
  data: TodayData | null,
  { project_id, folder_id }: Omit<SidebarOrder, 'item_ids'>,
): SidebarOrder {
  const entries = projectEntries(data, project_id)
  const list = entries.filter(entry => entry.sidebar_folder_id === folder_id)
  return { project_id, folder_id, item_ids: list.map(({ id }) => id) }
}

// Puts pages and diagrams into their new places before the rows are read again.
export function placeTodayItems(data: TodayData, order: SidebarOrder): TodayData {
  const places = new Map(order.item_ids.map((id, place) => [id, place]))
  const { notesByProject, diagramsByProject } = data
  return {
    ...data,
    notesByProject: placeRows(notesByProject, order, places),
    ...(diagramsByProject && {
      diagramsByProject: placeRows(diagramsByProject, order, places),
    }),
  }
}

type ByProject = Record<string, TodayItem[]>

function placeRows(
  lists: ByProject,
  { project_id, folder_id }: SidebarOrder,
  places: ReadonlyMap<string, number>,
): ByProject {
  const isPlaced = ({ id }: TodayItem) => places.has(id)
  const placed = Object.values(lists)
    .flat()
    .filter(isPlaced)
    .map(({ sidebar_rank: _rank, ...row }) => ({
      ...row,
      project_id,
      sidebar_folder_id: folder_id,
      sidebar_sort_order: places.get(row.id) ?? 0,
    }))
  const others = Object.entries(lists).map(([id, rows]) => [
    id,
    rows.some(isPlaced) ? rows.filter(row => !isPlaced(row)) : rows,
  ])
  const next: ByProject = Object.fromEntries(others)
  if (placed.length > 0) next[project_id] = [...(next[project_id] ?? []), ...placed]
  return next
}
