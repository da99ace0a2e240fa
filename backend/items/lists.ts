import type { RecentItem } from '../../shared/channel-payloads'
import type { ItemSummary, ItemType } from '../../shared/records'
import { JsonRows } from '../../shared/wire'
import type { Context } from '../context'

// Newest change first: pickers show the first rows without any ranking.
export function listItems(context: Context, projectId?: string): JsonRows<ItemSummary> {
  const { store, unlockedItems } = context
  const rows = store.all<{ json: string }>(
    `SELECT ${SUMMARY_JSON} AS json FROM items
     WHERE deleted_at IS NULL AND (:projectId IS NULL OR project_id = :projectId)
     ORDER BY updated_at DESC, id`,
    { projectId: projectId ?? null, unlocked: JSON.stringify([...unlockedItems]) },
  )
  return new JsonRows(rows.map(row => row.json))
}

// The same record as `toSummary` makes, a third of the time for a store of thousands.
// Fields that may be absent, and the checklist that a lock hides, stand behind
// the rest, whose last value is a text and so ends with a quote.
const SUMMARY_JSON = `
  RTRIM(json_object(
    'id', id, 'slug', slug, 'type', type, 'title', title, 'body_format', body_format,
    'project_id', project_id, 'status', status, 'priority', priority, 'due_date', due_date,
    'due_end_date', due_end_date, 'scheduled_at', scheduled_at, 'scheduled_end_at', scheduled_end_at,
    'recurrence', recurrence, 'all_day', json(IIF(all_day, 'true', 'false')),
    'on_board', json(IIF(on_board, 'true', 'false')), 'labels', json(labels),
    'active_version_id', active_version_id, 'sidebar_rank', sidebar_rank,
    'sidebar_folder_id', sidebar_folder_id, 'base_font_size_px', base_font_size_px,
    'layout_width', layout_width, 'language', language,
    'lang_pinned', json(IIF(lang_pinned, 'true', 'false')),
    'locked', json(IIF(locked, 'true', 'false')),
    'created_at', created_at, 'updated_at', updated_at
  ), '}') ||
  IIF(board_rank IS NULL, '', ',"board_rank":' || json_quote(board_rank)) ||
  IIF(sidebar_sort_order IS NULL, '', ',"sidebar_sort_order":' || sidebar_sort_order) ||
  IIF(locked AND id NOT IN (SELECT value FROM json_each(:unlocked)), '', ',"checklist":' || checklist) ||
  '}'`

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
