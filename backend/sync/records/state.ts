import type { Store } from '../../store/store'
import { kindNamed } from '../../store/synced-tables'
import { type KnownValues, packState, unpackState } from '../log/packed'
import type { RecordState, Value } from '../merge'
import { type Columns, kindOf, ownId, type TableValues, valuesOf } from './kinds'

// The records of this device, with their home and mark (docs/sync.md: W1, W2). An item's values
// stand in its own table alone, as far as it is shown as it asks to be. Only a list that isn't empty
// stands here too, as it was when it last got a stamp: so it can be told what was changed in it.

export interface RecordRow {
  // Without the values that stand in the item's table.
  state: string
  is_written_here: number
  lost_from: string | null
  waits_for: string | null
  is_unsettled: number
  home: string | null
  // Set while the record has to go up.
  mark: number | null
}

export function rowOf(store: Store, id: string): RecordRow | undefined {
  return store.get<RecordRow>(
    `SELECT state, is_written_here, lost_from, waits_for, is_unsettled, home, mark
     FROM sync_records WHERE id = ?`,
    id,
  )
}

const objectOf = (columns: object) =>
  `json_object(${Object.keys(columns).map(column => `'${column}', ${column}`)})`
const item = kindNamed('item')
const itemValues = Object.entries(item.fields).map(
  ([name, columns]) => `'$.live.values.${name}', ${objectOf(columns)}`,
)

// A whole state, of which nothing is left out any more.
export const WHOLE_STATE = `CASE WHEN items.id IS NULL THEN state
  ELSE json_insert(state, ${itemValues}, '$.live.text.value', ${objectOf(item.text!)}) END`
export const WHOLE_RECORDS = `sync_records
  LEFT JOIN items ON sync_records.id GLOB 'item/*' AND items.id = substr(sync_records.id, 6)
  LEFT JOIN item_bodies ON item_id = items.id`

export function recordState(store: Store, id: string): RecordState | null {
  const row = store.get<{ whole: string }>(
    `SELECT ${WHOLE_STATE} AS whole FROM ${WHOLE_RECORDS} WHERE sync_records.id = ?`,
    id,
  )
  return row ? unpackState(row.whole) : null
}

// Stands for a value that nobody looks at: it is in the table, so no state holds it.
const UNREAD = {
  toJSON() {
    throw new Error('A value was never read')
  },
} as unknown as Value

const unreadItem = Object.fromEntries(Object.keys(item.fields).map(name => [name, UNREAD]))

const itemLists = Object.keys(item.lists!)
const emptyLists: KnownValues['fields'] = Object.fromEntries(
  itemLists.map(name => [name, { [name]: '[]' }]),
)

// What a table holds of it, for whoever only gives stamps: of an item nothing but its times and lists
// is read. null: no table holds it.
export function readForStamps(store: Store, id: string): TableValues | null {
  const kind = kindOf(id)
  if (!kind) return null
  if (kind !== 'item') {
    const row = store.get<Columns>(`SELECT * FROM ${kindNamed(kind).table} WHERE id = ?`, ownId(id))
    return row ? valuesOf(kind, row) : null
  }
  const row = store.get<{ created_at: string; updated_at: string } & Record<string, string>>(
    `SELECT created_at, updated_at, ${itemLists} FROM items WHERE id = ?`,
    ownId(id),
  )
  if (!row) return null
  const { created_at, updated_at, ...lists } = row
  const fields: TableValues['fields'] = { ...unreadItem }
  for (const name of itemLists) fields[name] = { [name]: lists[name]! }
  return { fields: { ...fields, made: { created_at }, updated_at: { updated_at } }, text: UNREAD }
}

// As the record was when it last got a stamp.
export function stateBefore(id: string, { state }: RecordRow, table: TableValues | null) {
  return unpackState(state, leftOut(id, table))
}

// What a state of an item leaves out, as its table holds it.
function leftOut(id: string, known: KnownValues | null = null): KnownValues | null {
  if (kindOf(id) !== 'item' || !known) return null
  return { ...known, fields: { ...known.fields, ...emptyLists } }
}

export function isInTable(store: Store, id: string): boolean {
  const kind = kindOf(id)
  if (!kind) return false
  const row = store.get(`SELECT 1 FROM ${kindNamed(kind).table} WHERE id = ?`, ownId(id))
  return row !== undefined
}

// `known`: what the tables hold of it already.
export function putState(
  store: Store,
  id: string,
  state: RecordState,
  known: KnownValues | null = null,
): void {
  store.run(
    `INSERT INTO sync_records (id, state, lost_from) VALUES (?, ?, ?)
     ON CONFLICT (id) DO UPDATE SET state = excluded.state`,
    id,
    packState(state, leftOut(id, known)),
    lostFromOf(id, state),
  )
}

interface Change {
  // The record stands where somebody here put it.
  isPlaced?: boolean
  // Somebody wrote in it here.
  isWritten?: boolean
  known?: KnownValues
}

// The same for what was changed here: it has to go up (see `markRecord`).
export function putChanged(
  store: Store,
  id: string,
  state: RecordState,
  { isPlaced = false, isWritten = false, known }: Change = {},
): void {
  store.run('UPDATE sync_self SET last_mark = last_mark + 1')
  store.run(
    `INSERT INTO sync_records (id, state, is_written_here, mark, home)
     SELECT :id, :state, :isWritten, last_mark, node FROM sync_self WHERE TRUE
     ON CONFLICT (id) DO UPDATE SET state = excluded.state, mark = excluded.mark,
       home = IIF(home = excluded.home, home, NULL),
       is_written_here = max(is_written_here, excluded.is_written_here),
       waits_for = IIF(:isPlaced, NULL, waits_for),
       is_unsettled = IIF(:isPlaced, 0, is_unsettled)`,
    {
      id,
      state: packState(state, leftOut(id, known)),
      isPlaced: Number(isPlaced),
      isWritten: Number(isWritten),
    },
  )
}

const LOST = 'lost/'

export function lostId(from: string, stamp: string, hash: string): string {
  return `${LOST}${from}/${stamp}/${hash}`
}

// The record whose text lost a conflict, when this is such a text.
export function lostFromOf(id: string, { live }: RecordState): string | null {
  const from = id.startsWith(LOST) ? live?.fields.from?.value : null
  return typeof from === 'string' ? from : null
}

export function lostTextsOf(store: Store, from: string): string[] {
  return store
    .all<{ id: string }>('SELECT id FROM sync_records WHERE lost_from = ?', from)
    .map(({ id }) => id)
}

// They go up again with the record. Who deleted it let go of them, and who has them sealed can read
// them once it has no lock any more.
export function markLostTexts(store: Store, from: string): void {
  for (const id of lostTextsOf(store, from)) markRecord(store, id)
}

// Deleted with their item, they come back with it.
export function lookAtFilesOf(store: Store, item: string): void {
  store.run(
    `UPDATE sync_records SET is_unsettled = 2
     WHERE id GLOB 'file/*' AND json_extract(state, '$.live.values.place.item_id') = ?`,
    ownId(item),
  )
}

// L5. Written down together with what changed, for a program that is killed before `settlePlaces`.
export function lookAgainAtUnsettled(store: Store): void {
  store.run('UPDATE sync_records SET is_unsettled = 2 WHERE is_unsettled AND is_unsettled < 2')
}

// The record has to go up. Where it lies at home here, its old state still does.
export function markRecord(store: Store, id: string): void {
  store.run('UPDATE sync_self SET last_mark = last_mark + 1')
  store.run(
    `UPDATE sync_records SET mark = (SELECT last_mark FROM sync_self),
       home = CASE WHEN home = (SELECT node FROM sync_self) THEN home END
     WHERE id = ?`,
    id,
  )
}

// Inside a write. Every record can be among them.
export function markRecords(store: Store, condition: string, ...values: unknown[]): void {
  const marked = store.run(
    `UPDATE sync_records SET mark = (SELECT last_mark FROM sync_self) + rowid,
       home = CASE WHEN home = (SELECT node FROM sync_self) THEN home END
     WHERE ${condition}`,
    ...values,
  )
  if (marked === 0) return
  store.run('UPDATE sync_self SET last_mark = last_mark + (SELECT max(rowid) FROM sync_records)')
}

export function settle(store: Store, id: string, home: string): void {
  store.run(
    'UPDATE sync_records SET home = ?, segment = NULL, length = 0, mark = NULL WHERE id = ?',
    home,
    id,
  )
}
