import type { z } from 'zod'
import { ARCHIVED_STATUS } from '../../../shared/board/columns'
import { normalizeProjectColor } from '../../../shared/projects/colors'
import { enterBlob } from '../../attachments/collect'
import type { Basis } from '../../basis'
import { type ItemRow, isGated } from '../../items/rows'
import { purgeItem, trashItem } from '../../items/trash'
import { changeItem, insertItem } from '../../items/write'
import { isUntouchedExample, withSameExample } from '../../projects/same-example'
import { hasProject } from '../../projects/store'
import type { Store } from '../../store/store'
import { leaveFleet } from '../../sync/leave-fleet'
import { closeVersion } from '../../versions/keep'
import { type ArchivedBoards, columnFinder, takeBoards } from './archived-boards'
import type {
  ArchivedItem,
  FileSchema,
  FolderSchema,
  ItemFolderSchema,
  ProjectSchema,
} from './records'

interface Records {
  // Contents that have just come into the store.
  blobs: readonly string[]
  folders: readonly z.output<typeof FolderSchema>[]
  projects: readonly z.output<typeof ProjectSchema>[]
  itemFolders: readonly z.output<typeof ItemFolderSchema>[]
  files: readonly z.output<typeof FileSchema>[]
  boards: ArchivedBoards
  items: Iterable<ArchivedItem>
}

// The generators below pause after each record: thousands of them take longer than anybody may
// have to wait.

// Projects, pages and all that belongs to them. Attachments go as always, a week after nothing
// names them.
export function* clearWorkspace(context: Basis): Generator<void> {
  const { store } = context
  leaveFleet(store)
  store.run('DELETE FROM files')
  for (const { id } of store.all<{ id: string }>('SELECT id FROM items')) {
    trashItem(context, id)
    purgeItem(context, id)
    yield
  }
  store.run('INSERT OR IGNORE INTO used_ids SELECT id FROM projects UNION SELECT id FROM folders')
  store.run('UPDATE item_folders SET parent_id = NULL')
  store.run('DELETE FROM projects')
  store.run('UPDATE folders SET parent_id = NULL')
  store.run('DELETE FROM folders')
}

export interface WrittenRecords {
  projects: number
  items: number
  skipped: number
}

// What is there under the same id is overwritten, and its text kept as a version.
export function* writeRecords(
  context: Basis,
  { blobs, boards, folders, projects, itemFolders, files, items }: Records,
): Generator<void, WrittenRecords> {
  const { store, now } = context
  for (const hash of blobs) enterBlob(store, hash, now())
  const isThere = (table: string, id: string) =>
    store.get(`SELECT 1 FROM ${table} WHERE id = ?`, id) !== undefined

  for (const folder of parentsFirst(folders, id => isThere('folders', id))) {
    store.run(
      `INSERT INTO folders (id, name, sort_order, parent_id)
       VALUES (:id, :name, :sort_order, :parent_id)
       ON CONFLICT (id) DO UPDATE SET name = excluded.name, sort_order = excluded.sort_order`,
      folder,
    )
  }
  takeBoards(store, boards)
  for (const project of projects) writeProject(store, project)
  let skipped = 0
  for (const folder of parentsFirst(itemFolders, id => isThere('item_folders', id))) {
    if (hasProject(store, folder.project_id)) {
      withSameExample(store, `item-folder/${folder.id}`, () =>
        store.run(
          `INSERT INTO item_folders (id, project_id, name, sort_order, parent_id)
           VALUES (:id, :project_id, :name, :sort_order, :parent_id)
           ON CONFLICT (id) DO UPDATE SET name = excluded.name, sort_order = excluded.sort_order`,
          folder,
        ),
      )
    } else skipped += 1
  }

  const columnOf = columnFinder(store, boards)
  let written = 0
  for (const archived of items) {
    const item = { ...archived, project_id: projectFor(store, archived) }
    const isWritten =
      hasProject(store, item.project_id) &&
      writeItem(context, {
        ...item,
        status: item.status === ARCHIVED_STATUS ? item.status : columnOf(item),
      })
    if (isWritten) written += 1
    else skipped += 1
    yield
  }

  for (const file of files) {
    if (isThere('items', file.item_id)) {
      store.run(
        `INSERT OR IGNORE INTO files (id, item_id, kind, name, mime, size, hash)
         VALUES (:id, :item_id, :kind, :name, :mime, :size, :hash)`,
        // It can be a whole path.
        { ...file, name: file.name.split(/[\\/]/).at(-1) || 'файл' },
      )
    } else skipped += 1
  }
  return { projects: projects.length, items: written, skipped }
}

// Somebody may have moved the folder of a page to another project since: the page stays in it, as
// cards stay on their board.
function projectFor(store: Store, item: ArchivedItem): string {
  const folder = store.get<{ project_id: string }>(
    'SELECT project_id FROM item_folders WHERE id = ?',
    item.on_board ? null : item.sidebar_folder_id,
  )
  return folder?.project_id ?? item.project_id
}

function writeProject(store: Store, project: z.output<typeof ProjectSchema>): void {
  const { label_palette, folder_id, color, ...fields } = project
  const isThere = folder_id && store.get('SELECT 1 FROM folders WHERE id = ?', folder_id)
  const row = {
    ...fields,
    color: normalizeProjectColor(color),
    folder_id: isThere ? folder_id : null,
    label_palette: label_palette ? JSON.stringify(label_palette) : null,
  }
  const names = Object.keys(row)
  store.run(
    `INSERT INTO projects (${names.join(', ')}) VALUES (${names.map(name => `:${name}`).join(', ')})
     ON CONFLICT (id) DO UPDATE SET ${names.map(name => `${name} = excluded.${name}`).join(', ')}`,
    row,
  )
}

// False: a lock protects the page that it would overwrite.
function writeItem(context: Basis, item: ArchivedItem): boolean {
  const { store } = context
  const { id, slug, type, created_at, updated_at, ...change } = item
  const present = store.get<ItemRow>('SELECT * FROM items WHERE id = ?', id)
  if (!present) {
    insertItem(context, { ...change, type }, { id, slug, created_at, updated_at })
    return true
  }
  if (isGated(context, present)) return false
  if (created_at === updated_at && isUntouchedExample(store, id)) return true
  // Nothing is written to a page that is there as it was.
  store.run(
    `UPDATE items SET deleted_at = NULL, deletion_id = NULL
     WHERE id = ? AND (deleted_at IS NOT NULL OR deletion_id IS NOT NULL)`,
    id,
  )
  const isSame = store.get(
    'SELECT 1 FROM item_bodies WHERE item_id = ? AND body = ?',
    id,
    item.body,
  )
  if (!isSame) closeVersion(context, present)
  changeItem(context, id, change)
  return true
}

// A folder comes after the one that it lies in. Where that is missing, or they lie in each other,
// it stands on its own.
function parentsFirst<Folder extends { id: string; parent_id: string | null }>(
  folders: readonly Folder[],
  isThere: (id: string) => boolean,
): Folder[] {
  const ordered: Folder[] = []
  const placed = new Set<string>()
  let waiting = folders
  while (waiting.length > 0) {
    const next = waiting.filter(
      ({ parent_id }) => parent_id === null || placed.has(parent_id) || isThere(parent_id),
    )
    if (next.length === 0)
      return [...ordered, ...waiting.map(folder => ({ ...folder, parent_id: null }))]
    for (const folder of next) placed.add(folder.id)
    ordered.push(...next)
    waiting = waiting.filter(({ id }) => !placed.has(id))
  }
  return ordered
}
