import {
  attachmentFilenameFor,
  attachmentMimeOf,
  attachmentUrl,
} from '../../shared/attachments/names'
import { type AttachedFile, FOLDER_MIME } from '../../shared/channels/files'
import { fileExtensionOf } from '../../shared/code/languages'
import type { Basis } from '../basis'
import { hasAnswered, PATIENCE_MS, statSoon } from '../disk/answers'
import { UserError } from '../errors'
import { randomId } from '../ids'
import { requireOpenItem } from '../items/rows'
import type { Store } from '../store/store'

// An attached file as its table holds it, with the path on this device when it is a link.
export interface FileRow {
  id: string
  item_id: string | null
  kind: 'copy' | 'link'
  name: string
  mime: string
  size: number
  hash: string | null
  path: string | null
  changed_at: number | null
  bound_size: number | null
}

const columns = `files.id, files.item_id, kind, name, mime, files.size, hash, path, changed_at,
  file_bindings.size AS bound_size
  FROM files LEFT JOIN file_bindings ON file_id = files.id`

// The item's own, and those whose chips came with moved or copied text.
export async function listFiles(context: Basis, itemId: string): Promise<AttachedFile[]> {
  requireOpenItem(context, itemId)
  const rows = context.store.all<FileRow>(
    `SELECT ${columns} WHERE files.item_id = :itemId OR files.id IN (
       SELECT file_id FROM file_refs WHERE item_id = :itemId AND version_id IS NULL
     ) ORDER BY files.row`,
    { itemId },
  )
  const patienceMs = toldAgain.has(itemId) ? PATIENCE_MS : LIST_PATIENCE_MS
  const silent: string[] = []
  const files = await Promise.all(rows.map(row => toAttachedFile(row, itemId, patienceMs, silent)))
  // What was told as missing can be there.
  Promise.any(silent.map(hasAnswered)).then(
    () => {
      if (toldAgain.has(itemId)) return
      toldAgain.add(itemId)
      setTimeout(() => toldAgain.delete(itemId), LIST_PATIENCE_MS).unref()
      context.emit('files:changed', { itemId })
    },
    () => {},
  )
  return files
}

// Pages that were just told to list their files again. That list waits for their disks: a server can
// always be slow, and would be asked without end.
const toldAgain = new Set<string>()

// For a request about one file. A locked page keeps its files to itself.
export function requireFile(context: Basis, id: string): FileRow {
  const file = context.store.get<FileRow>(`SELECT ${columns} WHERE files.id = ?`, id)
  if (!file) throw new UserError('refusal.noAttachment')
  if (!isShownByOpenItem(context, file)) requireOpenItem(context, file.item_id ?? '')
  return file
}

function isShownByOpenItem({ store, unlockedItems }: Basis, file: FileRow): boolean {
  const items = store.all<{ id: string; locked: number }>(
    `SELECT id, locked FROM items WHERE deleted_at IS NULL AND (id = :item_id OR id IN (
       SELECT item_id FROM file_refs WHERE file_id = :id AND version_id IS NULL
     ))`,
    { id: file.id, item_id: file.item_id },
  )
  return items.some(({ id, locked }) => !locked || unlockedItems.has(id))
}

export interface NewFile extends Pick<FileRow, 'id' | 'kind' | 'name' | 'mime' | 'size' | 'hash'> {
  // Of a link.
  target?: LinkTarget
}

export interface LinkTarget {
  path: string
  size: number
  changedAt: number
}

// A copied page shows the files of its chips by their own ids. Those beside the text become
// files of its own; their contents are the same.
export function copyFiles(store: Store, fromId: string, toId: string): void {
  const ofBody = 'WHERE item_id = :fromId AND version_id IS NULL'
  const rows = store.all<FileRow>(
    `SELECT ${columns} WHERE files.item_id = :fromId
       AND files.id NOT IN (SELECT file_id FROM file_refs ${ofBody})
       AND (hash IS NULL OR hash NOT IN (SELECT hash FROM blob_refs ${ofBody}))
     ORDER BY files.row`,
    { fromId },
  )
  for (const { path, bound_size, changed_at, ...file } of rows) {
    const target = path !== null && { path, size: bound_size ?? 0, changedAt: changed_at ?? 0 }
    insertFile(store, toId, { ...file, ...newFile(file), ...(target && { target }) })
  }
}

// Inside a write.
export function insertFile(store: Store, itemId: string, file: NewFile): FileRow {
  const { id, kind, name, mime, size, hash, target } = file
  store.run(
    `INSERT INTO files (id, item_id, kind, name, mime, size, hash)
     VALUES (?, ?, ?, ?, ?, ?, ?)`,
    ...[id, itemId, kind, name, mime, size, hash],
  )
  if (target) bindLink(store, id, target)
  return requireRow(store, id)
}

// What a page says of a file, as the store keeps it.
export function newFile(given: { name: string; mime: string }) {
  // The given name can be a whole path.
  const name = given.name.split(/[\\/]/).at(-1) || 'файл'
  return { id: `a_${randomId(16)}`, name, mime: mimeOf(name, given.mime) }
}

export function bindLink(store: Store, id: string, { path, size, changedAt }: LinkTarget): void {
  store.run(
    `INSERT OR REPLACE INTO file_bindings (file_id, path, size, changed_at) VALUES (?, ?, ?, ?)`,
    ...[id, path, size, changedAt],
  )
}

// Where links lead on this device. No archive tells it.
export function boundLinks(store: Store): readonly object[] {
  return store.all<object>('SELECT * FROM file_bindings')
}

export function bindAgain(store: Store, links: readonly object[]): void {
  for (const link of links) {
    store.run(
      `INSERT OR IGNORE INTO file_bindings (file_id, path, size, changed_at)
       SELECT id, :path, :size, :changed_at FROM files WHERE id = :file_id AND kind = 'link'`,
      link,
    )
  }
}

export function filesOf(store: Store, itemId: string): FileRow[] {
  return store.all<FileRow>(`SELECT ${columns} WHERE files.item_id = ? ORDER BY files.row`, itemId)
}

function requireRow(store: Store, id: string): FileRow {
  const row = store.get<FileRow>(`SELECT ${columns} WHERE files.id = ?`, id)
  if (!row) throw new UserError('refusal.noAttachment')
  return row
}

// `silent` gets the paths whose disks don't answer.
export async function toAttachedFile(
  row: FileRow,
  itemId = row.item_id,
  patienceMs = LIST_PATIENCE_MS,
  silent: string[] = [],
): Promise<AttachedFile> {
  const { id, kind, name, mime, size, hash, path } = row
  const owner = row.item_id ?? itemId ?? ''
  const file = { id, item_id: owner, kind, name, mime, size }
  if (kind === 'copy') {
    if (!hash) return file
    return { ...file, hash, url: attachmentUrl(owner, attachmentFilenameFor(hash, mime)) }
  }
  if (path === null) return { ...file, link_status: 'unbound' }
  const target = await statSoon(path, patienceMs)
  if (target === undefined) silent.push(path)
  if (!target || target.isDirectory() !== (mime === FOLDER_MIME)) {
    return { ...file, path, link_status: 'missing' }
  }
  return { ...file, path, link_status: 'ok', local_size: target.isFile() ? target.size : 0 }
}

// A server that is away answers after minutes, and a page waits for the list.
const LIST_PATIENCE_MS = 1500

// Dropped files often come without a type, and the address of a copy ends in its extension.
function mimeOf(name: string, mime: string): string {
  if (mime && mime !== UNKNOWN_MIME) return mime
  return fileExtensionOf(name) === 'jpeg' ? 'image/jpeg' : attachmentMimeOf(name)
}

export const UNKNOWN_MIME = 'application/octet-stream'
