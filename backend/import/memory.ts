import { join, sep } from 'node:path'
import { uriOfItem } from '../../shared/items/uri'
import type { ItemRow } from '../items/rows'
import type { Store } from '../store/store'
import { type Contents, noteId, notionId } from './source'

// What the store knows of earlier imports.

interface KnownEntry {
  itemId: string
  // In whatever project. Null: it is gone, or in the trash.
  address: string | null
  // Promised to the links of other pages, and not written yet.
  isPlanned: boolean
}

export interface KnownSource {
  id: number
  path: string
  // It can be gone, while some of its pages are elsewhere.
  projectId: string
}

// Null: the source is new.
export function findSource(store: Store, path: string): KnownSource | null {
  const source = store.get<KnownSource>(
    'SELECT id, path, project_id AS projectId FROM import_sources WHERE path = ?',
    path,
  )
  return source ?? null
}

// Notion names each archive anew: its pages tell which earlier one it goes on with.
export function findNotionSource(store: Store, { entries }: Contents): KnownSource | null {
  const archives = store.all<KnownSource>(
    `SELECT id, path, project_id AS projectId FROM import_sources WHERE path LIKE '%.zip'`,
  )
  let best: KnownSource | null = null
  let most = 0
  for (const archive of archives) {
    const known = knownEntries(store, archive)
    const shared = entries.filter(({ id, kind }) => kind === 'page' && id && known.get(id)?.address)
    if (shared.length <= most) continue
    most = shared.length
    best = archive
  }
  return best
}

// Inside a write.
export function rememberSource(store: Store, path: string, projectId: string): KnownSource {
  store.run(
    `INSERT INTO import_sources (path, project_id) VALUES (?, ?)
     ON CONFLICT (path) DO UPDATE SET project_id = excluded.project_id`,
    ...[path, projectId],
  )
  const source = findSource(store, path)
  if (!source) throw new Error('The source was not written')
  return source
}

export function knownEntries(store: Store, { id }: KnownSource): Map<string, KnownEntry> {
  type Place = Pick<ItemRow, 'project_id' | 'type' | 'slug' | 'created_at'>
  const rows = store.all<
    { path: string; itemId: string; isThere: number; isWritten: number } & Place
  >(
    `SELECT path, item_id AS itemId, is_written AS isWritten, items.id IS NOT NULL AND deleted_at IS NULL AS isThere,
       project_id, type, slug, created_at
     FROM import_entries LEFT JOIN items ON items.id = item_id
     WHERE source_id = ?`,
    id,
  )
  const known = new Map<string, KnownEntry>()
  const older = new Map<string, KnownEntry>()
  for (const { created_at, isThere, isWritten, itemId, path, ...place } of rows) {
    const address = isThere ? uriOfItem(place) : null
    const entry = { itemId, address, isPlanned: isWritten === 0 }
    known.set(path, entry)
    // Pages of Notion were once remembered by their paths, and notes of Evernote by their titles,
    // with numbers where those are equal.
    older.set(notionId(path) ?? path, entry)
    for (const title of [path, path.replace(/ \(\d+\)$/, '')]) {
      older.set(noteId(title, created_at), entry)
    }
  }
  return new Map([...older, ...known])
}

// Inside a write.
export function rememberEntry(
  store: Store,
  sourceId: number,
  path: string,
  itemId: string,
  isWritten: boolean,
): void {
  store.run(
    `INSERT OR REPLACE INTO import_entries (source_id, path, item_id, is_written)
     VALUES (?, ?, ?, ?)`,
    ...[sourceId, path, itemId, isWritten ? 1 : 0],
  )
}

// An export into what was imported earlier holds what the store has: the next import leaves it out.
export function rememberExport(
  store: Store,
  folder: string,
  items: readonly { relPath: string; itemId: string }[],
): void {
  const sources = store.all<{ id: number; path: string }>('SELECT id, path FROM import_sources')
  store.writeBehind(() => {
    for (const { id, path: source } of sources) {
      for (const { itemId, relPath } of items) {
        const path = join(folder, relPath)
        if (!path.startsWith(join(source, sep))) continue
        const inSource = path.slice(join(source, sep).length).replaceAll(sep, '/')
        rememberEntry(store, id, inSource, itemId, true)
      }
    }
  })
}
