import { columnLike } from '../../shared/board/column-labels'
import type { Item, ItemChange, ItemField } from '../../shared/records'
import type { Basis } from '../basis'
import { storeBodyRefs } from '../blobs/blob-refs'
import { randomId } from '../ids'
import { existingFolder } from '../item-folders/store'
import { type Boards, boardsOf } from '../kanban/boards'
import { hasProject, requireProject } from '../projects/store'
import type { Store } from '../store/store'
import { bodyText, checklistText, indexedText } from '../texts/body-text'
import { keepVersion, newVersionId, openVersion, writeFirstVersion } from '../versions/keep'
import { isDefaultTitle } from './drafts'
import { emptyFields, fieldsWith, itemColumns, toColumns } from './fields'
import { forgetFileTexts } from './files-of-item'
import { storeLinks } from './links'
import { lastBoardRank, lastSidebarRank } from './places'
import { type ItemRow, readBody, requireItem } from './rows'
import { claimSlug, freeSlug, keepSlug, slugOfTitle } from './slugs'

export type NewItem = Omit<ItemChange, 'body'> & {
  type: Item['type']
  title: string
  project_id: string
  status: string
  priority: string
  body: string
  source_item_id?: string | undefined
}

// Where an item stands among others is no change of the item itself: a board hides what was done
// long ago by the time of its last change.
const orderFields: ReadonlySet<ItemField> = new Set([
  'board_rank',
  ...fieldsWith({ isTreeOrder: true }),
])
const searched: readonly ItemField[] = ['title', 'body', 'body_format', 'locked']
const versioned: ReadonlySet<ItemField> = new Set(['body', ...fieldsWith({ versioned: true })])

export interface WriteOptions {
  // Given when many items are written in one request.
  boards?: Boards
  // False: the caller keeps the versions of this change itself.
  keepVersion?: boolean
  // The address to ask for in another project; absent: the present one.
  slug?: string
}

export interface ItemWrite {
  // As it now stands.
  row: ItemRow
  // What really changed. Nothing: nothing was written.
  changed: ReadonlySet<ItemField>
}

// The one way by which an item changes: version, links and search text change with
// it in the same transaction.
export function changeItem(
  context: Basis,
  id: string,
  change: ItemChange,
  options: WriteOptions = {},
): ItemWrite {
  const { store } = context
  return store.write(() => {
    const before = requireItem(store, id)
    const after = { ...before, ...toColumns(change) }
    if (after.project_id !== before.project_id)
      enterProject(context, before, after, change, options)
    settlePlace(store, before, after, change)

    const body = change.body === undefined ? undefined : (change.body ?? '')
    const changed = changedFields(store, before, after, body)
    if (changed.size === 0) return { row: before, changed }

    if ([...changed].some(field => !orderFields.has(field))) {
      after.updated_at = context.now().toISOString()
    }
    storeItem(context, before, after, { changed, body, keeps: options.keepVersion !== false })
    return { row: after, changed }
  })
}

// Inside a write: the item becomes what `after` says, with all that follows from it.
export function storeItem(
  context: Pick<Basis, 'store' | 'now'>,
  before: ItemRow,
  after: ItemRow,
  // What `changedFields` said.
  {
    changed,
    body,
    ...options
  }: { changed: Set<ItemField>; body: string | undefined; keeps: boolean },
): void {
  const { store } = context
  const keeps = options.keeps && [...changed].some(field => versioned.has(field))
  const openId = keeps ? openVersion(context, before, body) : null
  updateRow(store, before, after)
  if (changed.has('body')) {
    store.run('UPDATE item_bodies SET body = ? WHERE item_id = ?', body, after.id)
    storeBodyRefs(store, after.id, body ?? '')
  }
  if (changed.has('body') || changed.has('body_format')) {
    storeLinks(store, after, body ?? readBody(store, after.id))
  }
  const hasOtherWords =
    changed.has('checklist') && checklistText(before.checklist) !== checklistText(after.checklist)
  if (hasOtherWords || searched.some(field => changed.has(field))) {
    storeSearchText(store, after, body)
  }
  if (keeps) keepVersion(context, after, openId)
}

export function changedFields(
  store: Store,
  before: ItemRow,
  after: ItemRow,
  // Absent: the text stays.
  body: string | undefined,
): Set<ItemField> {
  const changed = new Set<ItemField>(itemColumns.filter(field => after[field] !== before[field]))
  if (body !== undefined && !isStoredBody(store, after.id, body)) changed.add('body')
  return changed
}

// What an item brings along that was one before.
export type FormerItem = Pick<ItemRow, 'id' | 'slug' | 'created_at' | 'updated_at'>

export function insertItem(
  context: Pick<Basis, 'store' | 'now'>,
  item: NewItem,
  former: Partial<FormerItem> = {},
): ItemRow {
  const { store } = context
  return store.write(() => {
    if (!hasProject(store, item.project_id)) requireProject(store, item.project_id)
    const id = former.id ?? newItemId(item.type)
    const wanted = former.slug ?? newSlug(item)
    const { isOwn, slug } = freeSlug(store, item.project_id, wanted, id)
    const now = context.now().toISOString()
    const folderId = existingFolder(store, item.project_id, item.sidebar_folder_id ?? null)
    const onBoard = item.on_board ?? item.type === 'task'
    const { body, type, source_item_id, ...fields } = item
    const row: Omit<ItemRow, 'row'> = {
      ...emptyFields,
      body_format: 'html',
      all_day: 1,
      ...toColumns(fields),
      id,
      type,
      active_version_id: newVersionId(),
      on_board: onBoard ? 1 : 0,
      sidebar_folder_id: folderId,
      sidebar_rank: item.sidebar_rank ?? lastSidebarRank(store, item.project_id, folderId),
      source_item_id: source_item_id ?? null,
      created_at: now,
      updated_at: now,
      deleted_at: null,
      deletion_id: null,
      ...former,
      slug,
    }
    if (onBoard) row.board_rank ??= lastBoardRank(store, row.project_id, row.status)
    const stored = storeNewItem(context, row, body)
    if (!isOwn) keepSlug(store, row.project_id, slug, id)
    return stored
  })
}

// Nearly every page begins as "New page". Numbered, the address of one that is gone, or that another device
// has made meanwhile, would soon be that of the next, and links would lead there.
function newSlug({ title, type }: Pick<NewItem, 'title' | 'type'>): string {
  const slug = slugOfTitle(title)
  return isDefaultTitle(type, title) ? `${slug}-${randomId(6)}` : slug
}

// Inside a write: an item as it is given, with all that follows from it but its address.
export function storeNewItem(
  context: Pick<Basis, 'store' | 'now'>,
  row: Omit<ItemRow, 'row'>,
  body: string,
): ItemRow {
  const { store } = context
  insertText ??= insertTextOf(row)
  store.run(insertText, row)
  store.run('INSERT INTO item_bodies (item_id, body) VALUES (?, ?)', row.id, body)
  const stored = store.get<ItemRow>('SELECT * FROM items WHERE id = ?', row.id) as ItemRow
  storeLinks(store, stored, body)
  storeBodyRefs(store, row.id, body)
  storeSearchText(store, stored, body)
  writeFirstVersion(context, stored)
  return stored
}

// Every new item has the same columns.
let insertText: string | undefined

function insertTextOf(row: object): string {
  const names = Object.keys(row)
  return `INSERT INTO items (${names.join(', ')}) VALUES (${names.map(name => `:${name}`).join(', ')})`
}

export function newItemId(type: Item['type']): string {
  return `${type === 'diagram' ? 'd' : type === 'task' ? 't' : 'n'}_${randomId(16)}`
}

// Compared inside the database: it is quicker than reading megabytes out of it.
function isStoredBody(store: Store, id: string, body: string): boolean {
  return (
    store.get('SELECT 1 FROM item_bodies WHERE item_id = ? AND body = ?', id, body) !== undefined
  )
}

// Another project: its address, its tree and its columns are others.
function enterProject(
  context: Basis,
  before: ItemRow,
  after: ItemRow,
  change: ItemChange,
  options: WriteOptions,
): void {
  const { store } = context
  requireProject(store, after.project_id)
  if (change.sidebar_folder_id === undefined) after.sidebar_folder_id = null
  if (change.status === undefined && before.status !== 'archived') {
    after.status = columnAfterMove(options.boards ?? boardsOf(context), before, after.project_id)
  }
  after.slug = claimSlug(store, after.project_id, options.slug ?? before.slug, before.id)
}

// What is done stays so where no column is like its own.
function columnAfterMove(
  boards: Boards,
  { project_id, status }: ItemRow,
  projectId: string,
): string {
  const next = columnLike(status, boards.boardOf(project_id), boards.boardOf(projectId).columns)
  if (next) return next.id
  const isDone = status === boards.doneColumn(project_id)
  return isDone ? boards.doneColumn(projectId) : boards.firstColumn(projectId)
}

function settlePlace(store: Store, before: ItemRow, after: ItemRow, change: ItemChange): void {
  const moved = after.project_id !== before.project_id
  if (moved || after.sidebar_folder_id !== before.sidebar_folder_id) {
    after.sidebar_folder_id = existingFolder(store, after.project_id, after.sidebar_folder_id)
    if (change.sidebar_rank === undefined) {
      after.sidebar_rank = lastSidebarRank(store, after.project_id, after.sidebar_folder_id)
    }
  }
  const entersColumn =
    after.on_board === 1 && (after.status !== before.status || after.board_rank === null)
  if (entersColumn && change.board_rank === undefined) {
    after.board_rank = lastBoardRank(store, after.project_id, after.status)
  }
}

function updateRow(store: Store, before: ItemRow, after: ItemRow): void {
  const names = (Object.keys(after) as (keyof ItemRow)[]).filter(
    name => after[name] !== before[name],
  )
  if (names.length === 0) return
  store.run(
    `UPDATE items SET ${names.map(name => `${name} = :${name}`).join(', ')} WHERE id = :id`,
    after,
  )
}

// Of a page with a lock only the title can be found, neither its text nor its files.
function storeSearchText(store: Store, item: ItemRow, body?: string): void {
  if (item.locked) forgetFileTexts(store, item.id)
  enterWords(store, item, body)
}

export function enterWords(store: Store, item: ItemRow, body?: string): void {
  const title = indexedText(item.title)
  const parts = () => [
    bodyText(item.type, item.body_format, body ?? readBody(store, item.id)),
    checklistText(item.checklist),
  ]
  const text = item.locked ? '' : indexedText(parts().join('\n'))
  store.run(
    'INSERT OR REPLACE INTO search_index (rowid, title, body) VALUES (?, ?, ?)',
    item.row,
    title,
    text,
  )
}
