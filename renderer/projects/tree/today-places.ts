import type { PayloadOf } from '../../../shared/channels/channel'
import type { itemChannels } from '../../../shared/channels/items'
import type { TodayData, TodayItem } from '../../../shared/items/lists'

// All entries of one list of the sidebar, in their order.
export type SidebarOrder = PayloadOf<(typeof itemChannels)['items:reorder-sidebar']>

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
