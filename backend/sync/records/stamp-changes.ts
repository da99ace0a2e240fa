import { setImmediate as nextTurn } from 'node:timers/promises'
import type { Context } from '../../context'
import type { Store } from '../../store/store'
import { isSameValue, type LiveState, type RecordState, tombstoneOf, type Value } from '../merge'
import { makeStamp, ownNode, rememberStamp } from '../self'
import { nextStamp, type Stamp } from '../stamps'
import { formerAddresses } from './addresses'
import { type KindName, kindNamed, kindNames, kindOf, ownId, type TableValues } from './kinds'
import { isSetting, readSetting, settingIds } from './settings'
import {
  isInTable,
  lookAtFilesOf,
  markLostTexts,
  markRecord,
  putState,
  readTable,
  rowOf,
  stateOf,
} from './state'

// The store's tables note which fields of which records changed. Before anything is merged or
// uploaded each of them gets its stamp: so what was changed here has seen exactly what was merged
// before it (R1).

type Stamping = Pick<Context, 'store' | 'now'>

// Other requests wait for a transaction.
export const TRANSACTION_MS = 20

// What somebody writes and would miss.
export const WRITTEN_FIELDS = ['title', 'checklist']

const IS_NEW = '*'
const WAS_THERE = '+'

// Answers whether there were any.
export async function stampChanges(local: Stamping): Promise<boolean> {
  const { store } = local
  let isChanged = false
  const first = () =>
    store.get<{ record: string }>('SELECT record FROM sync_changes ORDER BY row LIMIT 1')?.record
  while (first() !== undefined) {
    isChanged = true
    store.write(() => {
      const end = performance.now() + TRANSACTION_MS
      for (let id = first(); id !== undefined && performance.now() < end; id = first()) {
        stampRecord(local, id)
      }
    })
    await nextTurn()
  }
  return isChanged
}

// When sync is set up. A device that joins has older settings of the board than the fleet (J6).
export function noteSettings(store: Store, isFounder: boolean): void {
  for (const id of settingIds) noteChange(store, id, isFounder ? IS_NEW : WAS_THERE)
}

// Whatever has no record yet, because it is older than that. Places come first: what lies in them
// need not wait for them elsewhere.
export async function noteUnrecorded(store: Store): Promise<void> {
  const isPlace = (kind: KindName) => Number(kindNamed(kind).isPlace ?? false)
  for (const kind of [...kindNames].sort((one, other) => isPlace(other) - isPlace(one))) {
    const { table } = kindNamed(kind)
    for (let last = ''; ; ) {
      const end = store.get<{ id: string }>(
        `SELECT id FROM ${table} WHERE id > ? ORDER BY id LIMIT 1 OFFSET 2000`,
        last,
      )?.id
      store.write(() =>
        store.run(
          `INSERT INTO sync_changes (record, fields)
           SELECT noted.record, '${WAS_THERE}' FROM (
             SELECT '${kind}/' || id AS record FROM ${table} WHERE id > :last AND (:end IS NULL OR id <= :end)
           ) AS noted
           WHERE NOT EXISTS (SELECT 1 FROM sync_records WHERE sync_records.id = noted.record)
             AND NOT EXISTS (SELECT 1 FROM sync_changes WHERE sync_changes.record = noted.record)`,
          { last, end: end ?? null },
        ),
      )
      if (end === undefined) break
      last = end
      await nextTurn()
    }
  }
}

// Inside a write.
export function stampRecord(local: Stamping, id: string): void {
  const { now, store } = local
  const row = rowOf(store, id)
  const notes = takeNotes(store, id, row !== undefined)
  if (!notes) return
  const { changed, changedAt } = notes
  const table = readTable(store, id)
  const before = row ? stateOf(store, id, row, table) : null
  const stampNow = () => makeStamp(store, Math.min(changedAt, now().getTime()))
  if (isSetting(id)) {
    stampSetting(store, id, before, changed.has(WAS_THERE) ? () => stampOf(store, 0) : stampNow)
  } else if (table) {
    const wasThere = !before && changed.has(WAS_THERE)
    const isNew = !before?.live || changed.has(IS_NEW)
    if (!isNew && changed.size === 1 && changed.has(WAS_THERE)) return
    const stamp = wasThere ? stampOf(store, timeOfRow(table)) : stampNow()
    stampRow(store, id, { before, table, changed, isNew, stamp })
  } else if (before?.live) stampGone(store, id, before, stampNow)
}

interface Notes {
  // Names of fields.
  changed: ReadonlySet<string>
  changedAt: number
}

function takeNotes(store: Store, id: string, hasRecord: boolean): Notes | null {
  const notes = store.all<{ fields: string; changed_at: number }>(
    'SELECT fields, changed_at FROM sync_changes WHERE record = ? ORDER BY row',
    id,
  )
  const last = notes.at(-1)
  if (last) {
    forgetChanges(store, id)
    const changed = new Set(notes.flatMap(({ fields }) => fields.split(' ')))
    return { changed, changedAt: last.changed_at }
  }
  const isUnrecorded = !hasRecord && (isSetting(id) || isInTable(store, id))
  return isUnrecorded ? { changed: new Set([WAS_THERE]), changedAt: 0 } : null
}

interface ChangedRow {
  before: RecordState | null
  table: TableValues
  changed: ReadonlySet<string>
  isNew: boolean
  stamp: Stamp
}

function stampRow(store: Store, id: string, change: ChangedRow): void {
  const { before, changed, isNew, stamp, table } = change
  const old = isNew ? null : before?.live
  const fields: LiveState['fields'] = { ...before?.live?.fields }
  for (const [name, value] of Object.entries(table.fields)) {
    if (!old?.fields[name] || changed.has(name)) fields[name] = { stamp, value }
  }
  // Whoever changes what another device deleted wants it to stay.
  const isWanted = isNew || [...changed].some(name => name !== 'sort_order')
  if (isWanted && fields.deleted?.value === true) fields.deleted = { stamp, value: false }
  const isPlaced = isNew || changed.has('place')
  if (isPlaced && kindOf(id) === 'item') {
    for (const name of formerAddresses(store, ownId(id))) fields[name] ??= { stamp, value: true }
  }

  const isTextNew = isNew || changed.has('text') || !old?.text
  const seen = { ...before?.live?.text?.seen, [ownNode(store)]: stamp }
  const newText = table.text === null ? null : { stamp, value: table.text, seen }
  const text = isTextNew ? newText : old.text
  putState(store, id, { live: { fields, text }, tombstone: before?.tombstone ?? null }, table)

  const isWritten = isNew || changed.has('text') || WRITTEN_FIELDS.some(name => changed.has(name))
  if (isWritten) store.run('UPDATE sync_records SET is_written_here = 1 WHERE id = ?', id)
  if (isPlaced) {
    store.run('UPDATE sync_records SET waits_for = NULL, is_unsettled = 0 WHERE id = ?', id)
  }
  markRecord(store, id)
  if (changed.has('locked')) markLostTexts(store, id)
  // Somebody wrote on in a page that was deleted elsewhere.
  if (before && !before.live && kindOf(id) === 'item') lookAtFilesOf(store, id)
}

// R5. Of what was there before sync.
function stampOf(store: Store, time: number): Stamp {
  const stamp = nextStamp('', time, ownNode(store))
  rememberStamp(store, stamp)
  return stamp
}

function noteChange(store: Store, id: string, fields: string): void {
  store.run('INSERT INTO sync_changes (record, fields) VALUES (?, ?)', id, fields)
}

// Answers whether there were any.
export function forgetChanges(store: Store, id: string): boolean {
  return store.run('DELETE FROM sync_changes WHERE record = ?', id) > 0
}

function stampSetting(
  store: Store,
  id: string,
  before: RecordState | null,
  makeStamp: () => Stamp,
): void {
  const values = readSetting(store, id)
  const fields = { ...before?.live?.fields }
  const names = [...new Set([...Object.keys(fields), ...Object.keys(values)])].filter(
    name => !isSameValue(fields[name]?.value ?? null, values[name] ?? null),
  )
  if (names.length === 0) return
  const stamp = makeStamp()
  for (const name of names) fields[name] = { stamp, value: values[name] ?? null }
  putState(store, id, { live: { fields, text: null }, tombstone: null })
  markRecord(store, id)
}

// Deleted for good. Of projects and folders that is a field (D2).
function stampGone(store: Store, id: string, before: RecordState, makeStamp: () => Stamp): void {
  const kind = kindOf(id)
  if (kind && kindNamed(kind).isPlace && before.live) {
    const deleted = { stamp: makeStamp(), value: true }
    const fields = { ...before.live.fields, deleted }
    putState(store, id, { ...before, live: { ...before.live, fields } })
    store.run('UPDATE sync_records SET waits_for = NULL, is_unsettled = 0 WHERE id = ?', id)
  } else {
    buryState(store, id, { live: null, tombstone: tombstoneOf(before) })
    // Whoever deletes it here doesn't get it back by an open page.
    store.run('UPDATE sync_records SET is_written_here = 1 WHERE id = ?', id)
  }
  markRecord(store, id)
}

// The texts that it lost go with it.
export function buryState(store: Store, id: string, state: RecordState): void {
  putState(store, id, state)
  store.run(
    'UPDATE sync_records SET is_written_here = 0, waits_for = NULL, is_unsettled = 0 WHERE id = ?',
    id,
  )
  store.run('DELETE FROM sync_records WHERE lost_from = ?', id)
}

function timeOfRow({ fields }: TableValues): number {
  const timeIn = (field: Value | undefined, column: string) =>
    typeof field === 'object' && field !== null && !Array.isArray(field)
      ? Date.parse(String(field[column]))
      : Number.NaN
  return timeIn(fields.updated_at, 'updated_at') || timeIn(fields.made, 'created_at') || 0
}
