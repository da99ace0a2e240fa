import type { PayloadOf } from '../../../shared/channels/channel'
import type { itemChannels } from '../../../shared/channels/items'
import type { TodayData, TodayItem } from '../../../shared/items/lists'
import { projectEntries } from './sidebar-entry'
import { findTreeRow, withLists } from './tree-lists'

// All entries of one list of the sidebar, in their order.
export type SidebarOrder = PayloadOf<(typeof itemChannels)['items:reorder-sidebar']>

// The list in which a page or diagram stands. Null: it isn't in the tree.
export function orderAround(data: TodayData | null, itemId: string): SidebarOrder | null {
  const place = findTreeRow(data, itemId)
  const project = data?.projects.find(({ id }) => id === place?.projectId)
  if (!place || !project) return null
  return orderOf(data, { project_id: project.id, folder_id: place.row.sidebar_folder_id ?? null })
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
export function placeTreeItems(data: TodayData, order: SidebarOrder): TodayData {
  const { notesByProject, diagramsByProject } = data
  const there = new Set(projectEntries(data, order.project_id).map(({ id }) => id))
  const arriving = order.item_ids.filter(id => !there.has(id))
  const from = arriving.flatMap(id => findTreeRow(data, id)?.projectId ?? [])
  const projectIds = new Set([order.project_id, ...from])
  return {
    ...data,
    notesByProject: placeRows(notesByProject, order, projectIds),
    ...(diagramsByProject && {
      diagramsByProject: placeRows(diagramsByProject, order, projectIds),
    }),
  }
}

type ByProject = Record<string, TodayItem[]>

// `projectIds`: where the items can stand now.
function placeRows(
  lists: ByProject,
  { project_id, folder_id, item_ids }: SidebarOrder,
  projectIds: ReadonlySet<string>,
): ByProject {
  const places = new Map(item_ids.map((id, place) => [id, place]))
  const isPlaced = ({ id }: TodayItem) => places.has(id)
  const touched = [...projectIds].flatMap(id => (lists[id] ? [[id, lists[id]] as const] : []))
  const placed = touched
    .flatMap(([, rows]) => rows)
    .filter(isPlaced)
    .map(({ sidebar_rank: _rank, ...row }) => ({
      ...row,
      project_id,
      sidebar_folder_id: folder_id,
      sidebar_sort_order: places.get(row.id) ?? 0,
    }))
  if (placed.length === 0) return lists
  const changed: ByProject = Object.fromEntries(
    touched
      .filter(([, rows]) => rows.some(isPlaced))
      .map(([id, rows]) => [id, rows.filter(row => !isPlaced(row))]),
  )
  const others = changed[project_id] ?? lists[project_id] ?? []
  return withLists(lists, { ...changed, [project_id]: [...others, ...placed] })
}
