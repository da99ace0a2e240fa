import type { Basis } from '../../basis'
import { fieldsWith } from '../../items/fields'
import { inTurns } from '../../store/in-turns'
import type { Store } from '../../store/store'
import { type KindName, kindNamed, kindNames } from '../../store/synced-tables'
import {
  editsSince,
  isSameValue,
  type LiveState,
  type RecordState,
  tombstoneOf,
  type Value,
} from '../merge'
import { RESTORED } from '../restored'
import { makeStamp, ownNode, rememberStamp } from '../self'
import { later, nextStamp, nodeOf, type Stamp } from '../stamps'
import { formerAddresses } from './addresses'
import { thinOutTexts } from './earlier-texts'
import { type Columns, kindOf, ownId, type TableValues, valuesOf } from './kinds'
import { changeField, markUsedInList } from './lists'
import {
  fieldsIn,
  isSetting,
  isShown,
  PRIORITIES,
  readSetting,
  settingIds,
  settingOf,
  showSetting,
  WHOLE,
} from './settings'
import {
  isInTable,
  lookAgainAtUnsettled,
  lookAtFilesOf,
  markLostTexts,
  markRecord,
  putChanged,
  putState,
  readForStamps,
  recordState,
  rowOf,
  stateBefore,
} from './state'
import { listNames } from './stored-lists'

// The store's tables note which fields of which records changed. Before anything is merged or
// uploaded each of them gets its stamp: so what was changed here has seen exactly what was merged
// before it (R1).

type Stamping = Pick<Basis, 'store' | 'now'>

// What somebody writes and would miss.
export const WRITTEN_FIELDS: readonly string[] = ['title', ...fieldsWith({ isContent: true })]

const IS_NEW = '*'

const ROWS_AT_ONCE = 100

// Answers whether there were any. Nothing has gone out yet under stamps that a power cut takes.
export async function stampChanges(local: Stamping): Promise<boolean> {
  const { store } = local
  const first = () =>
    store.get<{ record: string }>('SELECT record FROM sync_changes ORDER BY row LIMIT 1')
  let next = first()
  if (!next) return false
  lookAgainAtUnsettled(store)
  await inTurns(store, () => {
    if (next) stampRecord(local, next.record)
    next = first()
    return next !== undefined
  })
  return true
}

// Stands before every device.
const NOBODY = '0'

// When sync is set up. A device that joins has older settings of the board than the fleet (J6), also than
// those that came with another one, but for what is changed in them from now on.
export function noteSettings(store: Store, isFounder: boolean): void {
  for (const id of settingIds) {
    if (isFounder) noteChange(store, id, IS_NEW)
    else {
      forgetChanges(store, id)
      stampSetting(store, id, () => nextStamp('', 0, NOBODY))
    }
  }
}

// R5. Whatever has no record yet, because it is older than that. Answers whether there was any.
export async function stampUnrecorded({ store }: Stamping): Promise<boolean> {
  let isAny = false
  // Places come first: what lies in them need not wait for them elsewhere.
  const isPlace = (kind: KindName) => Number(kindNamed(kind).isPlace ?? false)
  for (const kind of [...kindNames].sort((one, other) => isPlace(other) - isPlace(one))) {
    let last = ''
    await inTurns(store, () => {
      const rows = store.all<{ id: string; is_recorded: number }>(
        `SELECT id, EXISTS (SELECT 1 FROM sync_records WHERE id = '${kind}/' || own.id) AS is_recorded
         FROM ${kindNamed(kind).table} AS own WHERE id > ? ORDER BY id LIMIT ${ROWS_AT_ONCE}`,
        last,
      )
      const older = rows.filter(row => !row.is_recorded).map(({ id }) => `${kind}/${id}`)
      if (older.length > 0) {
        stampOlder(store, older)
        isAny = true
      }
      last = rows.at(-1)?.id ?? last
      return rows.length === ROWS_AT_ONCE
    })
  }
  return isAny
}

function stampOlder(store: Store, ids: string[]): void {
  const node = ownNode(store)
  let greatest = ''
  for (const id of ids) {
    const table = readForStamps(store, id)
    if (!table) continue
    const stamp = nextStamp('', timeOfRow(table), node)
    greatest = later(greatest, stamp)
    stampRow(store, id, { before: null, table, changed: new Set(), isNew: true, stamp })
  }
  rememberStamp(store, greatest)
}

// Inside a write.
export function stampRecord(local: Stamping, id: string): void {
  const { now, store } = local
  const row = rowOf(store, id)
  const notes = takeNotes(store, id)
  if (!notes) {
    if (!row && isInTable(store, id)) stampOlder(store, [id])
    return
  }
  const { changed, changedAt } = notes
  const stampNow = () => makeStamp(store, Math.min(changedAt, now().getTime()))
  if (isSetting(id)) {
    stampSetting(store, id, stampNow, changed)
    if (id === PRIORITIES) stampUsedLevels(store, changed, stampNow)
    return
  }
  const table = readForStamps(store, id)
  const before = row ? stateBefore(id, row, table) : null
  if (table) {
    const isNew = !before?.live || changed.has(IS_NEW)
    stampRow(store, id, { before, table, changed, isNew, stamp: stampNow() })
    if (kindOf(id) === 'item' && (isNew || changed.has('priority'))) noteUsedLevel(store, id)
    showRestored(store, id, changed)
  } else if (before?.live) stampGone(store, id, before, notes, stampNow)
}

// A list that nobody had changed is written out, for everybody to see it as it was.
function showRestored(store: Store, id: string, changed: ReadonlySet<string>): void {
  if (changed.has(RESTORED)) {
    store.run('UPDATE sync_records SET is_unsettled = 2 WHERE id = ?', id)
  }
}

interface Notes {
  // Names of fields.
  changed: ReadonlySet<string>
  changedAt: number
  // What a place said when it was deleted.
  lastValues: TableValues | null
}

function takeNotes(store: Store, id: string): Notes | null {
  const notes = store.all<{ fields: string; changed_at: number; last_values: string | null }>(
    'SELECT fields, changed_at, last_values FROM sync_changes WHERE record = ? ORDER BY row',
    id,
  )
  const last = notes.at(-1)
  if (!last) return null
  forgetChanges(store, id)
  const changed = new Set(notes.flatMap(({ fields }) => fields.split(' ')))
  const kind = kindOf(id)
  const lastValues =
    kind && last.last_values ? valuesOf(kind, JSON.parse(last.last_values) as Columns) : null
  return { changed, changedAt: last.changed_at, lastValues }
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
  const isRestored = changed.has(RESTORED)
  const fields: LiveState['fields'] = { ...before?.live?.fields }
  for (const [name, value] of Object.entries(table.fields)) {
    if (old && !changed.has(name)) continue
    changeField(store, id, fields, name, { stamp, value, isRestored })
  }
  // Whoever changes what another device deleted wants it to stay.
  const isWanted = isNew || [...changed].some(name => name !== 'sort_order')
  if (isWanted && fields.deleted?.value === true) {
    fields.deleted = { stamp, value: false }
    // The setting that belongs to it can stand again only now.
    const setting = settingOf(kindOf(id) as KindName)
    if (setting) store.run('UPDATE sync_records SET is_unsettled = 2 WHERE id = ?', setting)
  }
  const isPlaced = isNew || changed.has('place')
  if (isPlaced && kindOf(id) === 'item') {
    for (const name of formerAddresses(store, ownId(id))) fields[name] ??= { stamp, value: true }
  }

  const isTextNew = isNew || changed.has('text') || !old?.text
  const { seen: seenBefore = {}, without: withoutBefore } = before?.live?.text ?? {}
  // So nobody puts it together with what came after it.
  const without = isRestored ? editsSince({}, seenBefore) : withoutBefore
  const seen = { ...seenBefore, [nodeOf(stamp)]: stamp }
  const written = { stamp, value: table.text, seen, without, ...(isRestored && { isRestored }) }
  const newText = table.text === null ? null : written
  const text = isTextNew ? newText : old.text
  const isWritten = isNew || changed.has('text') || WRITTEN_FIELDS.some(name => changed.has(name))
  const state = { live: { fields, text }, tombstone: before?.tombstone ?? null }
  putChanged(store, id, state, { isPlaced, isWritten, known: table })
  if (changed.has('text') && kindOf(id) === 'item') thinOutTexts(store, ownId(id))
  if (changed.has('locked')) markLostTexts(store, id)
  // Somebody wrote on in a page that was deleted elsewhere.
  if (before && !before.live && kindOf(id) === 'item') lookAtFilesOf(store, id)
}

// As if somebody here had changed these fields.
export function noteChange(store: Store, id: string, fields: string): void {
  store.run('INSERT INTO sync_changes (record, fields) VALUES (?, ?)', id, fields)
}

// Answers whether there were any.
export function forgetChanges(store: Store, id: string): boolean {
  return store.run('DELETE FROM sync_changes WHERE record = ?', id) > 0
}

function stampSetting(
  store: Store,
  id: string,
  makeStamp: () => Stamp,
  changed: ReadonlySet<string> = new Set(),
): void {
  const row = rowOf(store, id)
  const before = row && stateBefore(id, row, null)
  // Else places came for which it hasn't been shown yet.
  const isShownWhole = row?.is_unsettled !== 2
  const values = readSetting(store, id)
  const fields = { ...before?.live?.fields }
  // What isn't shown was taken away by nobody.
  const isTold = (name: string) =>
    Object.hasOwn(values, name) || (isShownWhole && isShown(store, id, name))
  const restored = fieldsIn(changed)
  const known = new Set([...listNames(id, fields), ...Object.keys(values), ...restored])
  const isChanged = (name: string) =>
    restored.includes(name) || !isSameValue(fields[name]?.value ?? null, values[name] ?? null)
  const names = [...known].filter(name => isTold(name) && isChanged(name))
  if (names.length === 0) return
  const stamp = makeStamp()
  for (const name of names) {
    const value = values[name] ?? null
    changeField(store, id, fields, name, { stamp, value, isRestored: restored.includes(name) })
  }
  putChanged(store, id, { live: { fields, text: null }, tombstone: null })
  showRestored(store, id, changed)
}

const USES = 'uses:'

// E6. Many tasks make one note.
function noteUsedLevel(store: Store, id: string): void {
  const item = store.get<{ priority: string }>(
    `SELECT priority FROM items WHERE id = ? AND type = 'task'`,
    ownId(id),
  )
  if (item) noteChange(store, PRIORITIES, USES + encodeURIComponent(item.priority))
}

// Inside a write, before somebody else's levels come.
export function stampGivenLevels(local: Stamping): void {
  const given = local.store.all<{ record: string }>(
    `SELECT DISTINCT record FROM sync_changes WHERE record GLOB 'item/*'
     AND (fields = '${IS_NEW}' OR concat(' ', fields, ' ') GLOB '* priority *')`,
  )
  for (const { record } of given) stampRecord(local, record)
}

function stampUsedLevels(store: Store, changed: ReadonlySet<string>, makeStamp: () => Stamp): void {
  const entries = [...changed].flatMap(name =>
    name.startsWith(USES) ? [decodeURIComponent(name.slice(USES.length))] : [],
  )
  if (entries.length === 0) return
  const row = rowOf(store, PRIORITIES)
  const fields = { ...(row && stateBefore(PRIORITIES, row, null).live?.fields) }
  if (!markUsedInList(store, PRIORITIES, fields, WHOLE, { entries, stamp: makeStamp() })) return
  // The usual levels are stored from now on, though nobody has changed them.
  writeSetting(store, PRIORITIES, fields)
}

// In its record, and where the program reads it.
export function writeSetting(store: Store, id: string, fields: LiveState['fields']): void {
  const live = { fields, text: null }
  putChanged(store, id, { live, tombstone: null })
  showSetting(store, id, live)
  forgetChanges(store, id)
}

// Deleted for good. Of projects and folders that is a field (D2), and they can come back with what was
// written in them up to then.
function stampGone(
  store: Store,
  id: string,
  before: RecordState,
  { changed, lastValues }: Notes,
  makeStamp: () => Stamp,
): void {
  const kind = kindOf(id)
  if (kind && kindNamed(kind).isPlace && before.live) {
    const stamp = makeStamp()
    if (lastValues) {
      // Folders are taken out of each other before they go.
      const written = new Set([...changed].filter(name => name !== 'place'))
      const isNew = changed.has(IS_NEW)
      stampRow(store, id, { before, table: lastValues, changed: written, isNew, stamp })
    }
    const live = recordState(store, id)?.live ?? before.live
    const fields = { ...live.fields, deleted: { stamp, value: true } }
    putChanged(store, id, { ...before, live: { ...live, fields } }, { isPlaced: true })
    return
  }
  buryState(store, id, { live: null, tombstone: tombstoneOf(before) })
  // Whoever deletes it here doesn't get it back by an open page.
  store.run('UPDATE sync_records SET is_written_here = 1 WHERE id = ?', id)
  markRecord(store, id)
}

// The texts that it lost go with it, and its earlier lists.
export function buryState(store: Store, id: string, state: RecordState): void {
  putState(store, id, state)
  store.run(
    'UPDATE sync_records SET is_written_here = 0, waits_for = NULL, is_unsettled = 0 WHERE id = ?',
    id,
  )
  store.run('DELETE FROM sync_records WHERE lost_from = ?', id)
  store.run('DELETE FROM sync_lists WHERE record = ?', id)
}

function timeOfRow({ fields }: TableValues): number {
  const timeIn = (field: Value | undefined, column: string) =>
    typeof field === 'object' && field !== null && !Array.isArray(field)
      ? Date.parse(String(field[column]))
      : Number.NaN
  return timeIn(fields.updated_at, 'updated_at') || timeIn(fields.made, 'created_at') || 0
}
