/*
 * Puts files on pages, as a copy whose content goes into the blob store or as a link that holds a
 * path, and later turns links into copies or leads them elsewhere. Copies run through storeCopy,
 * which streams the content and then enters the blob and its file row in one write. Looking at the
 * disk is asynchronous and the write is not, so what was checked before an await is checked again
 * inside the write. Change events go out after the write.
 */
import { createReadStream, type Stats } from 'node:fs'
import { stat } from 'node:fs/promises'
import { basename, extname } from 'node:path'
import { getDefaultPriorityId } from '../../shared/board/priorities'
import type { AnswerOf, ParsedPayloadOf } from '../../shared/channels/channel'
import { type AttachedFile, FOLDER_MIME, type fileChannels } from '../../shared/channels/files'
import { fileChipHtml } from '../../shared/editor/panel-html'
import { LARGE_FILE_COPY_CEILING_BYTES } from '../../shared/limits'
import { enterBlob } from '../attachments/collect'
import type { Basis } from '../basis'
import type { BlobFiles } from '../blobs/blob-files'
import { inParts } from '../blobs/blob-files'
import { isInTemplate } from '../blobs/blob-refs'
import { answersSoon } from '../disk/answers'
import { open } from '../disk/own-files'
import { isDiskFull, UserError } from '../errors'
import { findItem, readBody, readItem, requireOpenItem } from '../items/rows'
import { insertItem } from '../items/write'
import { boardsOf } from '../kanban/boards'
import type { Store } from '../store/store'
import type { ReadGrants } from './read-grants'
import {
  bindLink,
  type FileRow,
  filesOf,
  insertFile,
  type LinkTarget,
  type NewFile,
  newFile,
  requireFile,
  toAttachedFile,
  UNKNOWN_MIME,
} from './records'

type Needs = Basis & { blobs: BlobFiles; readGrants: ReadGrants }

type Content = Iterable<Uint8Array> | AsyncIterable<Uint8Array>

interface Named {
  name: string
  mime: string
}

export async function attachBytes(
  context: Basis & { blobs: BlobFiles },
  itemId: string,
  file: Named & { bytes: Uint8Array },
): Promise<AttachedFile> {
  // The bytes are already in memory; cutting them into parts lets them take the same way as a file
  // read from disk.
  return attachCopy(context, itemId, { ...file, content: inParts(file.bytes) })
}

export async function attachPath(
  context: Needs,
  itemId: string,
  { token, ...file }: Named & { token: string },
): Promise<AttachedFile> {
  // The page is checked before the token is taken, so a refused page doesn't touch the grant.
  requireOpenItem(context, itemId)
  const path = takeGrant(context, token)
  return attachCopy(context, itemId, { ...file, content: await contentOf(path, file.name) })
}

export async function attachLink(
  context: Basis,
  itemId: string,
  { path, ...file }: Named & { path: string },
): Promise<AttachedFile> {
  requireOpenItem(context, itemId)
  const target = await linkTarget(path, file.name)
  const row = context.store.write(() => {
    // The page was open before the path was looked at, but can have changed during that await.
    requireOpenItem(context, itemId)
    // The target is spread last and wins: for a folder, FOLDER_MIME replaces whatever mime the
    // caller gave.
    return insertFile(context.store, itemId, { ...newFile(file), ...target })
  })
  context.emit('files:changed', { itemId })
  return toAttachedFile(row)
}

export function takeGrant(
  { readGrants }: Basis & { readGrants: ReadGrants },
  token: string,
): string {
  const path = readGrants.take(token)
  if (!path) throw new UserError('refusal.grantOver')
  return path
}

// A new page that holds nothing but the file.
export async function importContainer(
  context: Needs,
  { projectId, folderId, source }: ParsedPayloadOf<(typeof fileChannels)['files:import-container']>,
): Promise<AnswerOf<(typeof fileChannels)['files:import-container']>> {
  const { store } = context
  // Has to run inside a write, as page and file row belong together. The file must already have
  // its final kind, because the chip in the body is built from the same object as the row, with
  // the same id.
  const create = (file: NewFile) => {
    const { id } = insertItem(context, {
      type: 'note',
      title: file.name,
      project_id: projectId,
      sidebar_folder_id: folderId,
      status: boardsOf(context).firstColumn(projectId),
      priority: getDefaultPriorityId(context.settings.get().priorities),
      body: fileChipHtml(file),
    })
    return insertFile(store, id, file)
  }
  let row: FileRow
  if (source.kind === 'bytes') {
    const file = newFile(source)
    row = await storeCopy(context, inParts(source.bytes), (hash, size) =>
      create({ ...file, kind: 'copy', size, hash }),
    )
  } else {
    const path = takeGrant(context, source.token)
    // The name comes from the granted path. The mime stays unknown unless linkTarget finds a
    // folder.
    const file = newFile({ name: basename(path), mime: UNKNOWN_MIME })
    if (source.fileKind === 'link') {
      const target = await linkTarget(path, file.name)
      row = store.write(() => create({ ...file, ...target }))
    } else {
      row = await storeCopy(context, await contentOf(path, file.name), (hash, size) =>
        create({ ...file, kind: 'copy', size, hash }),
      )
    }
  }
  const itemId = row.item_id ?? ''
  context.emit('items:changed', { projectId })
  context.emit('files:changed', { itemId })
  return { item: readItem(context, itemId), file: await toAttachedFile(row) }
}

// A link gives way to a copy of what it leads to now.
export async function importCopy(
  context: Basis & { blobs: BlobFiles },
  fileId: string,
): Promise<void> {
  const { name, kind, mime, path } = requireFile(context, fileId)
  // Already a copy: nothing to do, and no event goes out.
  if (kind === 'copy') return
  if (mime === FOLDER_MIME) throw new UserError('refusal.folderOnlyLinked', { name })
  // A link can be without a path on this device, and then there is nothing to read.
  if (!path) throw notFound(name)
  const { store } = context
  await storeCopy(context, await contentOf(path, name), (hash, size) => {
    // The user can have removed it meanwhile.
    requireFile(context, fileId)
    // The row keeps its id, so pages that refer to the file go on finding it.
    store.run(`UPDATE files SET kind = 'copy', hash = ?, size = ? WHERE id = ?`, hash, size, fileId)
    // A copy has its content by hash, so no path may stay bound to it.
    store.run('DELETE FROM file_bindings WHERE file_id = ?', fileId)
  })
  emitOf(context, fileId)
}

// What else shows the same link goes on with it, in other pages, in templates and in this one. The one that was
// pressed gets a link of its own.
export async function relink(
  context: Basis,
  { fileId, itemId }: ParsedPayloadOf<(typeof fileChannels)['files:relink']>,
  choose: (isFolder: boolean) => Promise<string | null>,
): Promise<AttachedFile | null> {
  const file = requireFile(context, fileId)
  if (file.kind !== 'link') throw new UserError('refusal.onlyLinkRelinked')
  // The choice takes as long as the user likes. The row is therefore read again inside the write,
  // and the earlier one serves only for the checks and for the name in error messages.
  const path = await choose(file.mime === FOLDER_MIME)
  if (!path) return null
  const chosen = newFile({ name: basename(path), mime: UNKNOWN_MIME })
  const link = { ...chosen, ...(await linkTarget(path, file.name)) }
  const { store } = context
  const id = store.write(() => {
    const { item_id: ownerId, name, mime, path: former } = requireFile(context, fileId)
    // The page where it was pressed counts first, and the owner only when no page was given.
    const pageId = itemId ?? ownerId
    const other = pagesWith(store, fileId).find(id => id !== pageId)
    // Splitting gives one part more than there are matches: one chip makes 2 parts, two chips make
    // 3. More than 2 thus means that this page shows the link at least twice.
    const isTwice = pageId && readBody(store, pageId).split(` data-file-id="${fileId}"`).length > 2
    const isShared = other || isTwice || isInTemplate(store, fileId)
    // Without a former path there is nothing the others could lose, so a shared link is then bound
    // in place.
    if (pageId && isShared && former !== null) {
      // The old row passes to another page that shows it, or to none when only a template does. If
      // this page shows it twice, it stays the owner, since its other chip still needs the old
      // row.
      if (ownerId === pageId && !isTwice)
        store.run('UPDATE files SET item_id = ? WHERE id = ?', other ?? null, fileId)
      // The new row has an id of its own, which the caller must put into the pressed chip; the
      // body isn't changed here.
      return insertFile(store, pageId, link).id
    }
    bindLink(store, fileId, link.target)
    // Bound on another device alone, it is the same file here, and keeps its name there.
    const named = former === null ? { name, mime } : link
    const sql = 'UPDATE files SET name = ?, mime = ?, size = ? WHERE id = ?'
    store.run(sql, named.name, named.mime, link.size, fileId)
    return fileId
  })
  // The id is the new one or the old one, so the event reaches the pages of the row that was
  // written.
  emitOf(context, id)
  return toAttachedFile(requireFile(context, id))
}

// Everywhere where the file is shown.
export function emitOf({ emit, store }: Basis, fileId: string): void {
  for (const itemId of pagesWith(store, fileId)) emit('files:changed', { itemId })
}

/**
 * The owner and the pages whose current text refers to the file; references from versions don't
 * count. UNION drops duplicates, so an owner that also shows the file comes once.
 */
function pagesWith(store: Store, fileId: string): string[] {
  const pages = store.all<{ id: string }>(
    `SELECT item_id AS id FROM files WHERE id = :fileId AND item_id IS NOT NULL
     UNION SELECT item_id FROM file_refs WHERE file_id = :fileId AND version_id IS NULL`,
    { fileId },
  )
  return pages.map(({ id }) => id)
}

async function attachCopy(
  context: Basis & { blobs: BlobFiles },
  itemId: string,
  { name, mime, content }: Named & { content: Content },
): Promise<AttachedFile> {
  // Checked before the content is read, so that a closed page doesn't cost a long copy.
  requireOpenItem(context, itemId)
  const row = await storeCopy(context, content, (hash, size) => {
    // A large file takes its time: the page can be gone.
    requireOpenItem(context, itemId)
    const file = newFile({ name, mime })
    return insertFile(context.store, itemId, { ...file, kind: 'copy', size, hash })
  })
  context.emit('files:changed', { itemId })
  return toAttachedFile(row)
}

// What somebody saved in a folder of the store (`saved-beside.ts`). Answers its name there. Null: its page
// is gone, or in the trash, where nobody would look for it before that is emptied.
export async function attachSaved(
  context: Basis & { blobs: BlobFiles },
  itemId: string,
  { name, path }: { name: string; path: string },
): Promise<string | null> {
  const { emit, store } = context
  const isThere = () => findItem(store, itemId) !== undefined
  if (!isThere()) return null
  const saved = await open(path)
  if ((await saved.stat()).size > LARGE_FILE_COPY_CEILING_BYTES) {
    // No stream has taken over the open file yet, so it is closed here before the refusal.
    await saved.close()
    throw tooLarge(name)
  }
  const attached = await storeCopy(context, saved.createReadStream(), (hash, size) => {
    // The page can go while the content is copied. By then only an error keeps a file row from
    // being entered.
    if (!isThere()) throw notFound(name)
    const file = newFile({ name: freeName(store, itemId, name), mime: UNKNOWN_MIME })
    // The free name is sought inside the same write that uses it, so no other file can take it in
    // between.
    return insertFile(store, itemId, { ...file, kind: 'copy', size, hash })
  })
  emit('files:changed', { itemId })
  return attached.name
}

// Nobody could tell two states of one file apart.
function freeName(store: Store, itemId: string, name: string): string {
  // With "a.txt" taken the answer is "a (2).txt", and with that taken too, "a (3).txt". Only the
  // last ending counts: "a.tar.gz" becomes "a.tar (2).gz".
  const taken = new Set(filesOf(store, itemId).map(file => file.name))
  const ending = extname(name)
  let free = name
  for (let number = 2; taken.has(free); number++) {
    free = `${basename(name, ending)} (${number})${ending}`
  }
  return free
}

// The content and what names it enter the store together.
async function storeCopy<T>(
  { blobs, now, store }: Basis & { blobs: BlobFiles },
  content: Content,
  enter: (hash: string, size: number) => T,
): Promise<T> {
  let size = 0
  // Counts the bytes as they pass, so nobody has to know the size beforehand. The sum is complete
  // only once the content has been read to its end.
  async function* counted() {
    for await (const part of content) {
      size += part.length
      yield part
    }
  }
  // The wrapper tells "never entered" from "entered with no value": importCopy's callback returns
  // undefined, which a bare variable would take for a failure.
  let entered: { value: T } | undefined
  await blobs.add(counted(), hash =>
    store.write(() => {
      // The blob is entered first, then the row that names its hash.
      enterBlob(store, hash, now())
      entered = { value: enter(hash, size) }
    }),
  )
  if (!entered) throw new Error('The content was not entered')
  return entered.value
}

async function contentOf(path: string, name: string): Promise<Content> {
  const file = await statOf(path, name)
  // The checks run before any reading. A folder has no content of its own, and something like a
  // pipe might never end.
  if (file.isDirectory()) throw new UserError('refusal.folderOnlyLinked', { name })
  if (!file.isFile()) throw unreadable(name)
  if (file.size > LARGE_FILE_COPY_CEILING_BYTES) throw tooLarge(name)
  // A generator opens nothing until somebody iterates it, so reading errors appear later, while
  // the blob is being added.
  return read(path, name)
}

async function* read(path: string, name: string): AsyncGenerator<Uint8Array> {
  let size = 0
  try {
    // Parts of up to 1 MiB keep the memory small even for a file near the ceiling.
    for await (const part of createReadStream(path, { highWaterMark: 1024 * 1024 })) {
      size += part.length
      // It can grow while it is read.
      if (size > LARGE_FILE_COPY_CEILING_BYTES) throw tooLarge(name)
      yield part
    }
  } catch (error) {
    // The refusal thrown in the loop lands here too and must pass unchanged, as must a full disk.
    // Other errors become "unreadable", with the cause kept.
    throw error instanceof UserError || isDiskFull(error) ? error : unreadable(name, error)
  }
}

async function linkTarget(path: string, name: string) {
  const file = await statOf(path, name)
  // Only a regular file has a size that means its content; a folder gets 0. No ceiling applies,
  // since a link copies nothing.
  const size = file.isFile() ? file.size : 0
  const target: LinkTarget = { path, size, changedAt: file.mtimeMs }
  // The mime is left out for files, so that spreading the target over a new file keeps the one it
  // has.
  const folder = file.isDirectory() ? { mime: FOLDER_MIME } : {}
  return { kind: 'link' as const, hash: null, size, target, ...folder }
}

export async function statOf(path: string, name: string): Promise<Stats> {
  // A path that doesn't answer in time counts as not found; stat alone has no time limit and could
  // wait on a drive that hangs.
  if (!(await answersSoon(path))) throw notFound(name)
  try {
    return await stat(path)
  } catch (error) {
    throw notFound(name, error)
  }
}

const notFound = (name: string, cause?: unknown) =>
  new UserError('refusal.noFile', { name }, { cause })
const unreadable = (name: string, cause?: unknown) =>
  new UserError('refusal.fileUnreadable', { name }, { cause })
const tooLarge = (name: string) => new UserError('refusal.over1Gb', { name })
