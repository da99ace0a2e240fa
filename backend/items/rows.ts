import type { ChecklistItem, Item, ItemSummary, Label } from '../../shared/records'
import type { Context } from '../context'
import { UserError } from '../errors'
import type { Store } from '../store/store'
import { linkedIds } from './links'

// An item as its table holds it.
export interface ItemRow {
  row: number
  id: string
  slug: string
  type: Item['type']
  title: string
  body_format: 'html' | 'text'
  project_id: string
  status: string
  priority: string
  due_date: string | null
  due_end_date: string | null
  scheduled_at: string | null
  scheduled_end_at: string | null
  recurrence: string | null
  all_day: number
  on_board: number
  labels: string
  checklist: string
  active_version_id: string | null
  board_rank: string | null
  sidebar_rank: string
  sidebar_sort_order: number | null
  sidebar_folder_id: string | null
  base_font_size_px: number | null
  layout_width: 'column' | 'full' | null
  language: Item['language'] | null
  lang_pinned: number
  locked: number
  source_item_id: string | null
  created_at: string
  updated_at: string
  deleted_at: string | null
  deletion_id: string | null
}

// An item that exists for everybody: not in the trash.
export function findItem(store: Store, id: string): ItemRow | undefined {
  return store.get<ItemRow>('SELECT * FROM items WHERE id = ? AND deleted_at IS NULL', id)
}

export function requireItem(store: Store, id: string): ItemRow {
  const row = findItem(store, id)
  if (!row) throw new UserError('Элемент не найден')
  return row
}

// A page with a lock whose password was not given in this run: its content stays hidden.
export function isGated(
  context: Pick<Context, 'unlockedItems'>,
  row: Pick<ItemRow, 'id' | 'locked'>,
): boolean {
  return row.locked === 1 && !context.unlockedItems.has(row.id)
}

export function toSummary(context: Pick<Context, 'unlockedItems'>, row: ItemRow): ItemSummary {
  const summary: ItemSummary = {
    id: row.id,
    slug: row.slug,
    type: row.type,
    title: row.title,
    body_format: row.body_format,
    project_id: row.project_id,
    status: row.status,
    priority: row.priority,
    due_date: row.due_date,
    due_end_date: row.due_end_date,
    scheduled_at: row.scheduled_at,
    scheduled_end_at: row.scheduled_end_at,
    recurrence: row.recurrence,
    all_day: row.all_day === 1,
    on_board: row.on_board === 1,
    labels: parseList<Label>(row.labels),
    active_version_id: row.active_version_id,
    sidebar_rank: row.sidebar_rank,
    sidebar_folder_id: row.sidebar_folder_id,
    base_font_size_px: row.base_font_size_px,
    layout_width: row.layout_width,
    language: row.language,
    lang_pinned: row.lang_pinned === 1,
    locked: row.locked === 1,
    created_at: row.created_at,
    updated_at: row.updated_at,
  }
  if (row.board_rank !== null) summary.board_rank = row.board_rank
  if (row.sidebar_sort_order !== null) summary.sidebar_sort_order = row.sidebar_sort_order
  if (!isGated(context, row)) summary.checklist = parseList<ChecklistItem>(row.checklist)
  return summary
}

// The whole item. `body` null always means hidden, never empty.
// `body` is given by a caller that has just stored it.
export function toItem(
  context: Pick<Context, 'store' | 'unlockedItems'>,
  row: ItemRow,
  body?: string,
): Item {
  const summary = toSummary(context, row)
  if (isGated(context, row)) return { ...summary, body: null }
  return {
    ...summary,
    links: linkedIds(context.store, row.id),
    body: body ?? readBody(context.store, row.id),
  }
}

export function readItem(context: Context, id: string): Item {
  return toItem(context, requireItem(context.store, id))
}

export function readBody(store: Store, id: string): string {
  const row = store.get<{ body: string }>('SELECT body FROM item_bodies WHERE item_id = ?', id)
  return row?.body ?? ''
}

// Lists are mostly empty: a store of many thousand items need not parse each.
function parseList<Entry>(json: string): Entry[] {
  return json === '[]' ? [] : (JSON.parse(json) as Entry[])
}
