import type { ItemSummary } from '../../shared/records'
import { compareUnits } from '../../shared/text/compare-units'
import { JsonRows } from '../../shared/wire/rows'
import type { Basis } from '../basis'
import type { StoreFollower } from '../store/follower'
import { noteChangedItems } from '../store/note-items'
import { type ItemColumn, itemColumns, itemFields } from './fields'
import { isGated } from './rows'

interface ListedItem {
  id: string
  project_id: string
  updated_at: string
  locked: number
  is_gated: number
  // The summary as JSON.
  text: string
}

// Items outside the trash, kept in memory as far as somebody has asked for them: every page does so
// again and again, and a hundred thousand take seconds to read. The database itself notes which rows
// have changed, whoever changed them, and only these are read again.
export class Summaries implements StoreFollower {
  // By project; null: of all.
  private lists = new Map<string | null, KeptList>()

  constructor(private readonly context: Pick<Basis, 'store' | 'unlockedItems'>) {}

  // Newest change first. `first`: only so many.
  list(projectId: string | null, first = Number.POSITIVE_INFINITY): JsonRows<ItemSummary> {
    const { store } = this.context
    // What was kept may say something else than a write that isn't done.
    if (store.isWriting) {
      return new JsonRows(this.readBehind(null, projectId, first).map(({ text }) => text))
    }
    if (this.lists.size > 0) this.catchUp()
    else noteChangedItems(store, 'changed_items', ['id'])
    const list = this.lists.get(projectId) ?? new KeptList()
    this.lists.set(projectId, list)
    const missing = first - list.length
    if (missing > 0 && !list.isWhole) {
      list.add(this.readBehind(list.end, projectId, missing), missing)
    }
    return new JsonRows(list.texts(first))
  }

  private catchUp(): void {
    const { store } = this.context
    const changed = new Set(
      store.all<{ id: string }>('SELECT id FROM changed_items').map(({ id }) => id),
    )
    // The password opens a page without changing it.
    for (const { locked } of this.lists.values()) {
      for (const item of locked) {
        if (isGated(this.context, item) !== (item.is_gated === 1)) changed.add(item.id)
      }
    }
    if (changed.size === 0) return
    const ids = JSON.stringify([...changed])
    const fresh = this.read('deleted_at IS NULL AND id IN (SELECT value FROM json_each(:ids))', {
      ids,
    })
    for (const [projectId, list] of this.lists) {
      const own = fresh.filter(item => [null, item.project_id].includes(projectId))
      list.replace(changed, own)
    }
    store.run('DELETE FROM changed_items')
  }

  private readBehind(end: Place | null, projectId: string | null, count: number): ListedItem[] {
    const conditions = [
      'deleted_at IS NULL',
      ...(projectId === null ? [] : ['project_id = :projectId']),
      ...(end
        ? ['updated_at <= :updated_at AND NOT (updated_at = :updated_at AND id <= :id)']
        : []),
    ]
    // The texts are made of those alone that are wanted.
    return this.read(
      `id IN (SELECT id FROM items WHERE ${conditions.join(' AND ')}
         ORDER BY updated_at DESC, id LIMIT :count)`,
      {
        count: Number.isFinite(count) ? count : -1,
        ...(projectId !== null && { projectId }),
        ...(end && { updated_at: end.updated_at, id: end.id }),
      },
    )
  }

  private read(condition: string, values: object): ListedItem[] {
    const { store, unlockedItems } = this.context
    return store.all<ListedItem>(
      `SELECT id, project_id, updated_at, locked, ${IS_GATED} AS is_gated, ${SUMMARY_JSON} AS text
       FROM items WHERE ${condition} ORDER BY updated_at DESC, id`,
      { unlocked: JSON.stringify([...unlockedItems]), ...values },
    )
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
    this.lists = new Map()
  }
}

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

type Place = Pick<ListedItem, 'updated_at' | 'id'>

// The beginning of a list, or all of it. As it is in order, a change needs a look at a few of its
// items.
class KeptList {
  readonly locked = new Set<ListedItem>()
  // Up to here it was read. What changed behind it is read when its turn comes.
  end: Place | null = null
  isWhole = false
  private readonly byId = new Map<string, ListedItem>()
  private items: ListedItem[] = []
  // Of the same places.
  private rows: string[] = []
  private handedOut: readonly string[] | null = null

  get length(): number {
    return this.items.length
  }

  texts(first: number): readonly string[] {
    const length = Math.min(first, this.rows.length)
    if (this.handedOut?.length !== length) this.handedOut = this.rows.slice(0, length)
    return this.handedOut
  }

  // What follows in the store, where `wanted` were asked for.
  add(items: readonly ListedItem[], wanted: number): void {
    this.isWhole = items.length < wanted
    this.end = items.at(-1) ?? this.end
    this.replace(new Set(), items)
  }

  replace(changed: ReadonlySet<string>, fresh: readonly ListedItem[]): void {
    const gone = [...changed].flatMap(id => this.byId.get(id) ?? [])
    const come = fresh.filter(item => this.isWhole || (this.end && inOrder(item, this.end) <= 0))
    for (const item of gone) {
      this.byId.delete(item.id)
      this.locked.delete(item)
    }
    for (const item of come) {
      this.byId.set(item.id, item)
      if (item.locked === 1) this.locked.add(item)
    }
    if (gone.length + come.length === 0) return
    this.handedOut = null
    // So many that each would move the others too often.
    if (gone.length + come.length > 500) {
      const left = new Set(gone)
      this.items = [...this.items.filter(item => !left.has(item)), ...come].sort(inOrder)
      this.rows = this.items.map(({ text }) => text)
      return
    }
    for (const item of gone) {
      const place = this.placeOf(item)
      this.items.splice(place, 1)
      this.rows.splice(place, 1)
    }
    for (const item of come) {
      const place = this.placeOf(item)
      this.items.splice(place, 0, item)
      this.rows.splice(place, 0, item.text)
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

function inOrder(a: Place, b: Place): number {
  return compareUnits(b.updated_at, a.updated_at) || compareUnits(a.id, b.id)
}
