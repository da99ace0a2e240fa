/*
 * Reads the most recently updated items of the given types outside the trash, each with its
 * project's name and colour.
 */
import type { RecentItem } from '../../shared/items/lists'
import type { ItemType } from '../../shared/records'

import type { Basis } from '../basis'

export function recentItems(
  { store }: Basis,
  { limit, types }: { limit: number; types: ItemType[] },
): RecentItem[] {
  // No types means no rows. Items updated at the same moment are ordered by id.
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
