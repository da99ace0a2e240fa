import type { RecentItem } from '../../shared/items/lists'
import type { ItemSummary, ItemType } from '../../shared/records'
import { JsonRows } from '../../shared/wire/rows'

import type { Basis } from '../basis'
import type { Summaries } from './summaries'

// Newest change first: pickers show the first rows without any ranking.
export function listItems(
  context: Basis & { summaries: Summaries },
  projectId?: string,
): JsonRows<ItemSummary> {
  const items = context.summaries.all()
  const wanted = projectId ? items.filter(item => item.project_id === projectId) : items
  return new JsonRows(wanted.map(item => item.json))
}

export function recentItems(
  { store }: Basis,
  { limit, types }: { limit: number; types: ItemType[] },
): RecentItem[] {
  return store.all<RecentItem>(
    `SELECT items.id, title, type, items.status, items.updated_at, project_id,
       projects.name AS project_name, projects.color AS project_color
     FROM items JOIN projects ON projects.id = items.project_id
     WHERE deleted_at IS NULL AND type IN (SELECT value FROM json_each(?))
     ORDER BY items.updated_at DESC, items.id LIMIT ?`,
    JSON.stringify(types),
    limit,
  )
}
