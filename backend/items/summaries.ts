import { compareUnits } from '../../shared/compare-units'
import type { Context } from '../context'
import type { ItemRow } from './rows'

// What lists need of an item.
export type ListedItem = Pick<
  ItemRow,
  | 'id'
  | 'title'
  | 'type'
  | 'body_format'
  | 'project_id'
  | 'status'
  | 'due_date'
  | 'scheduled_at'
  | 'all_day'
  | 'on_board'
  | 'sidebar_rank'
  | 'sidebar_folder_id'
  | 'locked'
  | 'updated_at'
> & { json: string }

// All items outside the trash, kept in memory: after each change every page asks for all of
// them, and a store of a hundred thousand takes a second to read. The database itself notes
// which rows have changed, whoever changed them, and only these are read again.
export class Summaries {
  private items: ListedItem[] = []
  private isFilled = false

  constructor(private readonly context: Pick<Context, 'store' | 'unlockedItems'>) {}

  // Newest change first.
  all(): readonly ListedItem[] {
    const { store } = this.context
    if (store.isWriting) return this.read('TRUE')
    if (!this.isFilled) {
      for (const statement of CHANGE_NOTES) store.run(statement)
      this.items = this.read('TRUE')
      this.isFilled = true
      return this.items
    }
    const changed = new Set(
      store.all<{ id: string }>('SELECT id FROM changed_items').map(({ id }) => id),
    )
    // The password opens a page without changing it.
    for (const item of this.items) {
      if (item.locked === 1 && this.isOpen(item) !== item.json.includes(CHECKLIST)) {
        changed.add(item.id)
      }
    }
    if (changed.size === 0) return this.items
    const fresh = this.read('id IN (SELECT value FROM json_each(:ids))', [...changed])
    this.items = merge(
      this.items.filter(({ id }) => !changed.has(id)),
      fresh,
    )
    store.run('DELETE FROM changed_items')
    return this.items
  }

  private isOpen({ id }: ListedItem): boolean {
    return this.context.unlockedItems.has(id)
  }

  private read(condition: string, ids: string[] = []): ListedItem[] {
    const { store, unlockedItems } = this.context
    return store.all<ListedItem>(
      `SELECT id, title, type, body_format, project_id, status, due_date, scheduled_at, all_day,
         on_board, sidebar_rank, sidebar_folder_id, locked, updated_at, ${SUMMARY_JSON} AS json
       FROM items WHERE deleted_at IS NULL AND ${condition} ORDER BY updated_at DESC, id`,
      {
        unlocked: JSON.stringify([...unlockedItems]),
        ...(ids.length > 0 && { ids: JSON.stringify(ids) }),
      },
    )
  }
}

// They live as long as the connection, and a write that is taken back takes its notes along.
const CHANGE_NOTES = [
  'CREATE TEMP TABLE IF NOT EXISTS changed_items (id TEXT PRIMARY KEY) WITHOUT ROWID',
  ...[
    ['INSERT', 'NEW'],
    ['UPDATE', 'NEW'],
    ['DELETE', 'OLD'],
  ].map(
    ([event, row]) =>
      `CREATE TEMP TRIGGER IF NOT EXISTS note_${event} AFTER ${event} ON main.items BEGIN
         INSERT OR REPLACE INTO changed_items (id) VALUES (${row}.id);
       END`,
  ),
]

// The same record as `toSummary` makes, a third of the time for a store of thousands.
// Fields that may be absent, and the checklist that a lock hides, stand behind
// the rest, whose last value is a text and so ends with a quote.
const CHECKLIST = ',"checklist":'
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
  IIF(locked AND id NOT IN (SELECT value FROM json_each(:unlocked)), '', '${CHECKLIST}' || checklist) ||
  '}'`

// Both lists are in order.
function merge(kept: readonly ListedItem[], fresh: readonly ListedItem[]): ListedItem[] {
  const merged: ListedItem[] = []
  let at = 0
  for (const item of kept) {
    for (let next = fresh[at]; next && isBefore(next, item); next = fresh[at]) {
      merged.push(next)
      at += 1
    }
    merged.push(item)
  }
  for (const item of fresh.slice(at)) merged.push(item)
  return merged
}

function isBefore(a: ListedItem, b: ListedItem): boolean {
  return a.updated_at === b.updated_at
    ? compareUnits(a.id, b.id) < 0
    : compareUnits(a.updated_at, b.updated_at) > 0
}
