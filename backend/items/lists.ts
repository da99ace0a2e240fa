import type { RecentItem } from '../../shared/channel-payloads'
import type { ItemSummary, ItemType } from '../../shared/records'
import type { Context } from '../context'
import { type ItemRow, toSummary } from './rows'

// Newest change first: pickers show the first rows without any ranking.
export function listItems(context: Context, projectId?: string): ItemSummary[] {
  const rows =
    projectId === undefined
      ? context.store.all<ItemRow>(
          'SELECT * FROM items WHERE deleted_at IS NULL ORDER BY updated_at DESC, id',
        )
      : context.store.all<ItemRow>(
          'SELECT * FROM items WHERE deleted_at IS NULL AND project_id = ? ORDER BY updated_at DESC, id',
          projectId,
        )
  return rows.map(row => toSummary(context, row))
}

export function recentItems(
  { store }: Context,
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
