import { createHash } from 'node:crypto'
import type { Store } from '../store/store'
import {
  covers,
  greatestStamp,
  isSameValue,
  type LiveState,
  type Merged,
  merge,
  type RecordState,
  tombstoneOf,
  type Value,
} from './merge'
import { packState, unpackState } from './packed'
import { makeStamp, nextMark, ownNode, rememberStamp } from './self'
import { nodeOf } from './stamps'

// The records of this device, with their home and mark (docs/sync.md: T, D, W1, W2). Each
// function is one transaction, or joins the one that is under way.

// Beside the text: what somebody writes and would miss.
const WRITTEN_FIELDS = ['title', 'checklist']

const LOST = 'lost/'

export interface Change {
  fields?: Record<string, Value>
  text?: Value
}

interface Row {
  state: string
  is_written_here: number
  home: string | null
}

export function recordState(store: Store, id: string): RecordState | null {
  const row = rowOf(store, id)
  return row ? unpackState(row.state) : null
}

export function changeRecord(store: Store, clockMs: number, id: string, change: Change): void {
  store.write(() => {
    const node = ownNode(store)
    const stamp = makeStamp(store, clockMs)
    const row = rowOf(store, id)
    const before = row ? unpackState(row.state) : null
    const fields = { ...before?.live?.fields }
    for (const [name, value] of Object.entries(change.fields ?? {})) fields[name] = { stamp, value }
    const old = before?.live?.text ?? null
    const text =
      change.text === undefined
        ? old
        : { stamp, value: change.text, seen: { ...old?.seen, [node]: stamp } }
    const isWriting =
      change.text !== undefined || WRITTEN_FIELDS.some(name => name in (change.fields ?? {}))
    putState(store, id, { live: { fields, text }, tombstone: before?.tombstone ?? null })
    if (isWriting) store.run('UPDATE sync_records SET is_written_here = 1 WHERE id = ?', id)
    markRecord(store, id)
  })
}

// For good: the trash is a field.
export function deleteRecord(store: Store, id: string): void {
  store.write(() => {
    const before = recordState(store, id)
    if (!before?.live) return
    bury(store, id, { live: null, tombstone: tombstoneOf(before) })
    markRecord(store, id)
  })
}

// Takes in what lies in the log of the device `from`.
export function mergeRecord(store: Store, id: string, theirs: RecordState, from: string): void {
  store.write(() => {
    rememberStamp(store, greatestStamp(theirs))
    const lostFrom = lostFromOf(id, theirs)
    if (lostFrom !== null && isDeleted(recordState(store, lostFrom))) return

    const row = rowOf(store, id)
    const before = row ? unpackState(row.state) : null
    const { state: after, conflict } = merge(before, theirs)
    const isNew = !before || !covers(before, after)
    if (isNew) {
      if (before?.live && row?.is_written_here && replacesWriting(before.live, after.live)) {
        keepVersion(store, id, before.live)
      }
      if (after.live) putState(store, id, after)
      else bury(store, id, after)
    }
    if (conflict) writeDownLost(store, id, conflict)
    if (lostFrom !== null) keepLostText(store, lostFrom, after)

    const isHome = row?.home === ownNode(store)
    if (covers(theirs, after)) {
      // Two devices with the same state must not rely on each other.
      if (isNew || !isHome) settle(store, id, from)
    } else if (isNew) {
      markRecord(store, id)
      if (before?.live && after.live && hasNewTombstone(before, after)) markLostTexts(store, id)
    }
  })
}

// It has to go up. Where it lies at home here, its old state still does.
export function markRecord(store: Store, id: string): void {
  store.run(
    'UPDATE sync_records SET mark = ?, home = CASE WHEN home = ? THEN home END WHERE id = ?',
    nextMark(store),
    ownNode(store),
    id,
  )
}

// W4. Nobody reads the log of a revoked device any more.
export function markRecordsOf(store: Store, home: string): void {
  const rows = store.all<{ id: string }>('SELECT id FROM sync_records WHERE home = ?', home)
  for (const { id } of rows) markRecord(store, id)
}

function putState(store: Store, id: string, state: RecordState): void {
  store.run(
    `INSERT INTO sync_records (id, state, lost_from) VALUES (?, ?, ?)
     ON CONFLICT (id) DO UPDATE SET state = excluded.state`,
    id,
    packState(state),
    lostFromOf(id, state),
  )
}

// The record whose text lost a conflict, when this is such a text.
function lostFromOf(id: string, { live }: RecordState): string | null {
  const from = id.startsWith(LOST) ? live?.fields.from?.value : null
  return typeof from === 'string' ? from : null
}

function settle(store: Store, id: string, home: string): void {
  store.run(
    'UPDATE sync_records SET home = ?, segment = NULL, length = 0, mark = NULL WHERE id = ?',
    home,
    id,
  )
}

function isDeleted(state: RecordState | null): boolean {
  return state !== null && !state.live
}

function bury(store: Store, id: string, state: RecordState): void {
  putState(store, id, state)
  store.run('UPDATE sync_records SET is_written_here = 0 WHERE id = ?', id)
  store.run('DELETE FROM sync_records WHERE lost_from = ?', id)
  store.run('DELETE FROM sync_versions WHERE record = ?', id)
}

// Looks at the values alone, so that no error in stamps can lose a text (T1).
function replacesWriting(before: LiveState, after: LiveState | null): boolean {
  if (!after) return false
  return (
    !isSameValue(before.text?.value, after.text?.value) ||
    WRITTEN_FIELDS.some(name => !isSameValue(before.fields[name]?.value, after.fields[name]?.value))
  )
}

function keepVersion(store: Store, id: string, live: LiveState): void {
  const fields = WRITTEN_FIELDS.map(name => live.fields[name]?.value ?? null)
  insertVersion(store, id, live.text?.value ?? null, fields)
  store.run('UPDATE sync_records SET is_written_here = 0 WHERE id = ?', id)
}

function insertVersion(store: Store, id: string, text: Value, fields: Value): void {
  store.run(
    'INSERT OR IGNORE INTO sync_versions (record, text, fields) VALUES (?, ?, ?)',
    id,
    JSON.stringify(text),
    JSON.stringify(fields),
  )
}

// A record of its own, so that the text reaches everybody (T3). It never changes.
function writeDownLost(
  store: Store,
  from: string,
  { lost, held }: NonNullable<Merged['conflict']>,
): void {
  const { stamp, value } = lost
  const hash = createHash('sha256').update(JSON.stringify(value)).digest('hex').slice(0, 16)
  const id = `${LOST}${from}/${stamp}/${hash}`
  if (rowOf(store, id)) return
  const fields = { from, text: value, held_by: nodeOf(held.stamp) }
  const state: RecordState = {
    live: {
      fields: Object.fromEntries(
        Object.entries(fields).map(([name, value]) => [name, { stamp, value }]),
      ),
      text: null,
    },
    tombstone: null,
  }
  putState(store, id, state)
  keepLostText(store, from, state)
  markRecord(store, id)
}

// It may come before its record.
function keepLostText(store: Store, from: string, { live }: RecordState): void {
  const text = live?.fields.text?.value ?? null
  const isKept = store.get(
    'SELECT 1 FROM sync_versions WHERE record = ? AND text = ?',
    from,
    JSON.stringify(text),
  )
  if (!isKept) insertVersion(store, from, text, null)
}

function hasNewTombstone(before: RecordState, after: RecordState): boolean {
  return !covers({ ...before, live: null }, { ...after, live: null })
}

// Who deleted the record let go of the texts that it lost: now that it is back, they go up again.
function markLostTexts(store: Store, from: string): void {
  const rows = store.all<{ id: string }>('SELECT id FROM sync_records WHERE lost_from = ?', from)
  for (const { id } of rows) markRecord(store, id)
}

function rowOf(store: Store, id: string): Row | undefined {
  return store.get<Row>('SELECT state, is_written_here, home FROM sync_records WHERE id = ?', id)
}
