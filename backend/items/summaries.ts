import { compareUnits } from '../../shared/text/compare-units'
import type { Basis } from '../basis'
import type { StoreFollower } from '../store/follower'
import { type ItemColumn, itemColumns, itemFields } from './fields'
import { type ItemRow, isGated } from './rows'

// What lists sort and choose by, without reading the whole summary.
const LISTED = [
  'id',
  'title',
  'type',
  'body_format',
  'project_id',
  'status',
  'due_date',
  'scheduled_at',
  'all_day',
  'on_board',
  'sidebar_rank',
  'sidebar_folder_id',
  'locked',
  'updated_at',
] as const satisfies (keyof ItemRow)[]

export type ListedItem = Pick<ItemRow, (typeof LISTED)[number]> & {
  is_gated: number
  json: string
}

// All items outside the trash, kept in memory: after each change every page asks for all of
// them, and a store of a hundred thousand takes a second to read. The database itself notes
// which rows have changed, whoever changed them, and only these are read again.
export class Summaries implements StoreFollower {
  private items: ListedItem[] = []
  private isFilled = false

  constructor(private readonly context: Pick<Basis, 'store' | 'unlockedItems'>) {}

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
      if (item.locked === 1 && isGated(this.context, item) !== (item.is_gated === 1)) {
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

  // The notes of changes went with the connection.
  storeRecoded(): void {
    this.forget()
  }

  storeReplaced(): void {
    this.forget()
  }

  storeLocked(): void {
    this.forget()
  }

  private forget(): void {
    this.items = []
    this.isFilled = false
  }

  private read(condition: string, ids: string[] = []): ListedItem[] {
    const { store, unlockedItems } = this.context
    return store.all<ListedItem>(
      `SELECT ${LISTED.join(', ')}, ${IS_GATED} AS is_gated, ${SUMMARY_JSON} AS json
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

const IS_GATED = '(locked AND id NOT IN (SELECT value FROM json_each(:unlocked)))'

// The same record as `toSummary` makes, a third of the time for a store of thousands.
const SUMMARY_JSON = `concat('{"id":', json_quote(id), ${[
  ...['slug', 'type', 'active_version_id', 'created_at', 'updated_at'].map(
    name => `',"${name}":', json_quote(${name})`,
  ),
  ...itemColumns.map(fieldJson),
]}, '}')`

function fieldJson(field: ItemColumn): string {
  const rule = itemFields[field]
  const value = {
    plain: `json_quote(${field})`,
    optional: `json_quote(${field})`,
    flag: `IIF(${field}, 'true', 'false')`,
    list: field,
  }[rule.column]
  const json = `',"${field}":', ${value}`
  if (rule.column === 'optional') return `IIF(${field} IS NULL, '', concat(${json}))`
  return 'isContent' in rule ? `IIF(${IS_GATED}, '', concat(${json}))` : json
}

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
