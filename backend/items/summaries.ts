import type { ItemSummary } from '../../shared/records'
import { compareUnits } from '../../shared/text/compare-units'
import { JsonRows } from '../../shared/wire/rows'
import type { Basis } from '../basis'
import type { StoreFollower } from '../store/follower'
import { type ItemColumn, itemColumns, itemFields } from './fields'
import { isGated } from './rows'

interface ListedItem {
  id: string
  project_id: string
  updated_at: string
  locked: number
  is_gated: number
  json: string
}

// All items outside the trash, kept in memory: every page asks for the list again and again, and a
// store of a hundred thousand takes a second to read. The database itself notes which rows have
// changed, whoever changed them, and only these are read again.
export class Summaries implements StoreFollower {
  private items = new Map<string, ListedItem>()
  private lists = new Map<string, SortedItems>()
  private locked = new Set<ListedItem>()
  private isFilled = false

  constructor(private readonly context: Pick<Basis, 'store' | 'unlockedItems'>) {}

  // Of one project or of all, newest change first.
  list(projectId?: string): JsonRows<ItemSummary> {
    const { store } = this.context
    if (store.isWriting) {
      const items = this.read('TRUE')
      const wanted = items.filter(item => [undefined, item.project_id].includes(projectId))
      return new JsonRows(wanted.map(({ json }) => json))
    }
    if (this.isFilled) this.catchUp()
    else {
      for (const statement of CHANGE_NOTES) store.run(statement)
      this.replace([], this.read('TRUE'))
      this.isFilled = true
    }
    return new JsonRows(this.lists.get(projectId ?? ALL)?.rows() ?? [])
  }

  private catchUp(): void {
    const { store } = this.context
    const changed = new Set(
      store.all<{ id: string }>('SELECT id FROM changed_items').map(({ id }) => id),
    )
    // The password opens a page without changing it.
    for (const item of this.locked) {
      if (isGated(this.context, item) !== (item.is_gated === 1)) changed.add(item.id)
    }
    if (changed.size === 0) return
    const fresh = this.read('id IN (SELECT value FROM json_each(:ids))', [...changed])
    this.replace([...changed], fresh)
    store.run('DELETE FROM changed_items')
  }

  private replace(ids: readonly string[], fresh: readonly ListedItem[]): void {
    const gone = ids.flatMap(id => this.items.get(id) ?? [])
    const lists = new Map<string, { gone: ListedItem[]; fresh: ListedItem[] }>()
    const listed = (key: string) => {
      const changes = lists.get(key) ?? { gone: [], fresh: [] }
      lists.set(key, changes)
      return changes
    }
    for (const item of gone) {
      this.items.delete(item.id)
      this.locked.delete(item)
      for (const key of [ALL, item.project_id]) listed(key).gone.push(item)
    }
    for (const item of fresh) {
      this.items.set(item.id, item)
      if (item.locked === 1) this.locked.add(item)
      for (const key of [ALL, item.project_id]) listed(key).fresh.push(item)
    }
    for (const [key, changes] of lists) {
      const list = this.lists.get(key) ?? new SortedItems()
      this.lists.set(key, list)
      list.replace(changes.gone, changes.fresh)
    }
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
    this.items = new Map()
    this.lists = new Map()
    this.locked = new Set()
    this.isFilled = false
  }

  private read(condition: string, ids: string[] = []): ListedItem[] {
    const { store, unlockedItems } = this.context
    return store.all<ListedItem>(
      `SELECT id, project_id, updated_at, locked, ${IS_GATED} AS is_gated, ${SUMMARY_JSON} AS json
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

// No project has it for its id.
const ALL = ''

// In its order a list of thousands needs a look at a few of them for each change.
class SortedItems {
  private items: ListedItem[] = []
  private texts: string[] = []
  private handedOut: readonly string[] | null = null

  rows(): readonly string[] {
    this.handedOut ??= this.texts.slice()
    return this.handedOut
  }

  replace(gone: readonly ListedItem[], fresh: readonly ListedItem[]): void {
    this.handedOut = null
    // So many that each would move the others too often.
    if (gone.length + fresh.length > 500) {
      const left = new Set(gone)
      this.items = [...this.items.filter(item => !left.has(item)), ...fresh].sort(inOrder)
      this.texts = this.items.map(({ json }) => json)
      return
    }
    for (const item of gone) {
      const place = this.placeOf(item)
      this.items.splice(place, 1)
      this.texts.splice(place, 1)
    }
    for (const item of fresh) {
      const place = this.placeOf(item)
      this.items.splice(place, 0, item)
      this.texts.splice(place, 0, item.json)
    }
  }

  // Where it stands, or belongs.
  private placeOf(item: ListedItem): number {
    let [from, to] = [0, this.items.length]
    while (from < to) {
      const middle = (from + to) >> 1
      if (inOrder(this.items[middle]!, item) < 0) from = middle + 1
      else to = middle
    }
    return from
  }
}

function inOrder(a: ListedItem, b: ListedItem): number {
  return compareUnits(b.updated_at, a.updated_at) || compareUnits(a.id, b.id)
}
