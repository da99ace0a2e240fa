import type { ItemVersion, ItemVersionSnapshot } from '../../shared/records'
import type { Basis } from '../basis'
import { storeVersionRefs } from '../blobs/blob-refs'
import { randomId } from '../ids'
import { fieldsWith, fromColumns } from '../items/fields'
import type { ItemRow } from '../items/rows'
import { lastingTime } from '../store/agreed-time'
import type { Store } from '../store/store'
import { lostText, noteStored } from './recent-items'
import { dropText, textKey } from './texts'

// Changes within this time go into one version.
const MERGE_MS = 10 * 60 * 1000
const DAY_MS = 24 * 60 * 60 * 1000

export interface VersionRow extends Omit<ItemVersion, 'body' | 'snapshot' | 'convert_anchor'> {
  snapshot: string
  convert_anchor: number
}

// The active version always equals the item. It therefore holds no body of its own, the
// item's counts: a save writes each text once. When the item moves on, the version gets
// its copy first.

// The version into which the next change of the item goes, or null when that change
// begins a new one. Asked inside the write, before anything is changed.
export function openVersion(
  context: Pick<Basis, 'store' | 'now'>,
  item: ItemRow,
  // Absent: the text stays.
  nextBody?: string | null,
): string | null {
  const { store, now } = context
  const active = item.active_version_id
    ? store.get<VersionRow>(
        `SELECT id, created_at, captured_at, kind, convert_anchor FROM item_versions WHERE id = ?`,
        item.active_version_id,
      )
    : undefined
  const isOpen = active !== undefined && mayMerge(active, newestTime(store, item.id), now())
  const lost = lostText(store, item, nextBody, active !== undefined && !isOpen)
  if (isOpen && lost === null) return active.id
  leaveVersion(store, item, lost)
  return null
}

// Keeps the item as it now stands, in the version that `openVersion` named.
export function keepVersion(
  context: Pick<Basis, 'store' | 'now'>,
  item: ItemRow,
  openId: string | null,
): void {
  if (openId === null) {
    insertVersion(context, item, 'auto', null)
  } else {
    context.store.run(
      `UPDATE item_versions SET title = ?, status = ?, snapshot = ? WHERE id = ?`,
      item.title,
      item.status,
      snapshotOf(item),
      openId,
    )
  }
  noteStored(context.store, item)
}

// A new version of the item as it stands, which becomes the active one.
export function addVersion(
  context: Pick<Basis, 'store' | 'now'>,
  item: ItemRow,
  kind: ItemVersion['kind'],
  label: string | null,
): string {
  leaveVersion(context.store, item)
  return insertVersion(context, item, kind, label)
}

// Before the item's body changes under another version. `text`: the version holds this one, which stood
// there earlier.
export function leaveVersion(
  store: Store,
  item: Pick<ItemRow, 'id' | 'active_version_id'>,
  text: string | null = null,
): void {
  if (item.active_version_id === null) return
  if (text !== null) {
    const sql = 'INSERT INTO version_texts (version_id, content) VALUES (?, ?)'
    store.run(sql, item.active_version_id, text)
    storeVersionRefs(store, item.id, item.active_version_id, text)
    return
  }
  // Inside the database: a body of megabytes takes no turn through this program.
  store.run(
    `INSERT INTO version_texts (version_id, content)
     SELECT ?, body FROM item_bodies WHERE item_id = ?`,
    item.active_version_id,
    item.id,
  )
}

// The item holds what the version held.
export function enterVersion(store: Store, itemId: string, versionId: string): void {
  dropText(store, versionId)
  store.run('UPDATE items SET active_version_id = ? WHERE id = ?', versionId, itemId)
}

function insertVersion(
  context: Pick<Basis, 'store' | 'now'>,
  item: ItemRow,
  kind: ItemVersion['kind'],
  label: string | null,
): string {
  const { store } = context
  const id = newVersionId()
  writeVersion(context, id, item, kind, label, false)
  enterVersion(store, item.id, id)
  item.active_version_id = id
  return id
}

export function newVersionId(): string {
  return `v_${randomId(16)}`
}

// Of a new item, which names it already.
export function writeFirstVersion(context: Pick<Basis, 'store' | 'now'>, item: ItemRow): void {
  writeVersion(context, item.active_version_id ?? newVersionId(), item, 'auto', null, true)
}

function writeVersion(
  { now, store }: Pick<Basis, 'store' | 'now'>,
  id: string,
  item: ItemRow,
  kind: ItemVersion['kind'],
  label: string | null,
  isFirst: boolean,
): void {
  const capturedAt = now()
  const newest = isFirst ? null : newestCredible(store, item.id, capturedAt)
  store.run(
    `INSERT INTO item_versions (id, item_id, created_at, captured_at, kind, label, item_type, title, status, snapshot)
     VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?)`,
    id,
    item.id,
    timeAfter(newest, capturedAt),
    capturedAt.toISOString(),
    kind,
    label,
    item.type,
    item.title,
    item.status,
    snapshotOf(item),
  )
}

// Before the program itself replaces a body: what stands now is kept for good.
export function closeVersion(context: Pick<Basis, 'store' | 'now'>, item: ItemRow): string {
  const id = item.active_version_id ?? addVersion(context, item, 'restore_point', null)
  context.store.run(
    `UPDATE item_versions SET kind = CASE kind WHEN 'auto' THEN 'restore_point' ELSE kind END,
       captured_at = NULL WHERE id = ?`,
    id,
  )
  return id
}

// A text of the item that it never had, or has no more. It stands before the newest version, since
// nothing goes on from it, and is kept for good.
export function keepForeignText(
  { store }: Pick<Basis, 'store'>,
  item: ItemRow,
  { body, body_format }: Pick<ItemRow, 'body_format'> & { body: string },
): string {
  const known = versionWithText(store, item, body)
  if (known) {
    store.run(
      `UPDATE item_versions SET kind = CASE kind WHEN 'auto' THEN 'restore_point' ELSE kind END,
         captured_at = NULL WHERE id = ?`,
      known,
    )
    return known
  }
  const id = newVersionId()
  store.run(
    `INSERT INTO item_versions (id, item_id, created_at, captured_at, kind, label, item_type, title, status, snapshot)
     VALUES (?, ?, ?, NULL, 'restore_point', NULL, ?, ?, ?, ?)`,
    id,
    item.id,
    freeTimeBefore(store, item.id, Date.parse(newestTime(store, item.id) ?? '') || 1),
    item.type,
    item.title,
    item.status,
    snapshotOf({ ...item, body_format }),
  )
  store.run('INSERT INTO version_texts (version_id, content) VALUES (?, ?)', id, body)
  storeVersionRefs(store, item.id, id, body)
  return id
}

function versionWithText(store: Store, item: ItemRow, body: string): string | null {
  const isShown = store.get(
    'SELECT 1 FROM item_bodies WHERE item_id = ? AND body = ?',
    ...[item.id, body],
  )
  if (isShown && item.active_version_id !== null) return item.active_version_id
  const version = store.get<{ id: string }>(
    `SELECT version_id AS id FROM version_texts JOIN item_versions ON id = version_id
     WHERE item_id = ? AND (content = ? OR text_key = ?) LIMIT 1`,
    ...[item.id, body, textKey(body)],
  )
  return version?.id ?? null
}

function freeTimeBefore(store: Store, itemId: string, end: number): string {
  for (let time = end - 1; ; time--) {
    const created_at = new Date(time).toISOString()
    const sql = 'SELECT 1 FROM item_versions WHERE item_id = ? AND created_at = ?'
    if (!store.get(sql, itemId, created_at)) return created_at
  }
}

function mayMerge(
  active: Pick<VersionRow, 'created_at' | 'captured_at' | 'kind' | 'convert_anchor'>,
  newest: string | null,
  now: Date,
): boolean {
  if (active.created_at !== newest || active.kind !== 'auto' || active.convert_anchor) return false
  if (!active.captured_at) return false
  const age = now.getTime() - Date.parse(active.captured_at)
  // A clock that was set back must not hold one version open for years.
  return age >= 0 && age < MERGE_MS
}

function newestTime(store: Store, itemId: string): string | null {
  return newestVersion(store, itemId)?.created_at ?? null
}

// Times in another form than our own never count as the newest.
export function newestVersion(store: Store, itemId: string) {
  return store.get<{ id: string; created_at: string }>(
    `SELECT id, created_at FROM item_versions
     WHERE item_id = ? AND created_at GLOB '[0-9][0-9][0-9][0-9]-[0-9][0-9]-[0-9][0-9]T[0-9][0-9]:[0-9][0-9]:[0-9][0-9].[0-9][0-9][0-9]Z'
     ORDER BY created_at DESC LIMIT 1`,
    itemId,
  )
}

// What a clock that was ahead put into the future was made before now: else every later version
// would have to stand there too. A clock that is behind itself says nothing of the others.
function newestCredible(store: Store, itemId: string, now: Date): string | null {
  const newest = newestTime(store, itemId)
  if (newest === null || Date.parse(newest) - now.getTime() <= DAY_MS) return newest
  const latest = Math.max(now.getTime(), lastingTime(store, now)) + DAY_MS
  let before = now.getTime()
  for (;;) {
    const version = newestVersion(store, itemId)
    if (!version || Date.parse(version.created_at) <= latest) return version?.created_at ?? null
    const created_at = freeTimeBefore(store, itemId, before)
    store.run('UPDATE item_versions SET created_at = ? WHERE id = ?', created_at, version.id)
    before = Date.parse(created_at)
  }
}

function timeAfter(newest: string | null, now: Date): string {
  const earliest = newest === null ? 0 : Date.parse(newest) + 1
  return new Date(Math.max(now.getTime(), earliest)).toISOString()
}

// Title and status have columns of their own.
const snapshotFields = fieldsWith({ versioned: true }).filter(
  field => field !== 'title' && field !== 'status',
)

function snapshotOf(item: ItemRow): string {
  return JSON.stringify(fromColumns(item, snapshotFields) satisfies ItemVersionSnapshot)
}
