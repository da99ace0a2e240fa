import { closeSync, openSync, readSync } from 'node:fs'
import { mkdir, open, rename, rm } from 'node:fs/promises'
import { join } from 'node:path'
import type { PortableRestoreResult } from '../../shared/channels/backup'
import { isCleanNoteHtml } from '../../shared/editor/note-sanitizer'
import type { Context } from '../context'
import { randomId } from '../ids'
import { syncFolder } from '../settings/replace-file'
import type { Store } from '../store/store'
import { copyDatabase } from './archive-work'
import { readLines, readRecords } from './json-lines'
import { BLOB_NAME, type OpenBackup } from './manifest'
import {
  type ArchivedItem,
  FileSchema,
  FolderSchema,
  ItemFolderSchema,
  ItemSchema,
  ProjectSchema,
} from './records'
import { Refusal, refuseWhileSyncing } from './refusal'
import { requireSpace } from './restore-image'
import { clearWorkspace, writeRecords } from './write-records'

// Puts the records of an archive into the store. All of them are read, checked and cleaned
// aside first; the store then takes them in one transaction, which is there as a whole or not
// at all. What stood before becomes an image, as with a restored one.
export async function restorePortable(
  context: Context,
  { archive }: OpenBackup,
  mode: 'merge' | 'replace',
): Promise<PortableRestoreResult> {
  refuseWhileSyncing()
  const { backups, emit, exitFlush, home, store } = context
  const work = join(backups.workshop, randomId(12))
  try {
    await mkdir(work, { recursive: true, mode: 0o700 })
    const blobs = archive.names.flatMap(name => BLOB_NAME.exec(name)?.[1] ?? [])
    // Pictures that were destroyed on purpose stay so.
    const missing = blobs.filter(
      hash =>
        !context.blobs.has(hash) &&
        !store.get('SELECT 1 FROM destroyed_blobs WHERE hash = ?', hash),
    )
    const names = [...missing.map(hash => `attachments/${hash}`), 'items.jsonl']
    await requireSpace(
      work,
      names.reduce((sum, name) => sum + archive.sizeOf(name), 0),
    )
    for (const hash of missing) {
      const actual = await archive.unpack(`attachments/${hash}`, join(work, hash))
      if (actual !== hash) throw new Refusal('backupRestore.damaged')
    }
    const folders = await readRecords(archive, 'folders.jsonl', FolderSchema)
    const projects = await readRecords(archive, 'projects.jsonl', ProjectSchema)
    // It would leave nothing at all.
    if (mode === 'replace' && projects.records.length === 0) {
      throw new Refusal('backupRestore.damaged')
    }
    const itemFolders = await readRecords(archive, 'item-folders.jsonl', ItemFolderSchema)
    const files = await readRecords(archive, 'files.jsonl', FileSchema)
    const staged = join(work, 'items')
    const items = await stageItems(readLines(await archive.read('items.jsonl')), staged)

    if (!(await exitFlush.saveOpenPages())) throw new Refusal('backupRestore.unsaved')
    const former = await keepStore(context)
    await mkdir(home.attachments, { recursive: true, mode: 0o700 })
    for (const hash of missing) await rename(join(work, hash), join(home.attachments, hash))
    syncFolder(home.attachments)

    try {
      const written = store.write(() => {
        if (mode === 'replace') clearWorkspace(context)
        return writeRecords(context, {
          blobs: missing,
          folders: folders.records,
          projects: projects.records,
          itemFolders: itemFolders.records,
          files: files.records,
          items: readStaged(staged, items.places),
        })
      })
      emit('data:restored', undefined)
      emit('items:changed', {})
      const unread = [folders, projects, itemFolders, files, items]
      const skipped = unread.reduce((sum, { skipped }) => sum + skipped, written.skipped)
      return { projects: written.projects, items: written.items, ...(skipped > 0 && { skipped }) }
    } catch (error) {
      await rm(former, { force: true })
      throw error
    }
  } finally {
    await rm(work, { recursive: true, force: true }).catch(() => {})
  }
}

interface Place {
  at: number
  length: number
}

// All bodies together may be larger than the memory.
async function stageItems(
  lines: AsyncIterable<string>,
  path: string,
): Promise<{ places: Place[]; skipped: number }> {
  const places: Place[] = []
  let skipped = 0
  let at = 0
  const file = await open(path, 'wx', 0o600)
  try {
    for await (const line of lines) {
      const item = parseItem(line)
      if (!item) {
        skipped += 1
        continue
      }
      const bytes = Buffer.from(JSON.stringify({ ...item, body: await cleanBody(item) }))
      await file.write(bytes)
      places.push({ at, length: bytes.length })
      at += bytes.length
    }
  } finally {
    await file.close()
  }
  return { places, skipped }
}

function parseItem(line: string): ArchivedItem | null {
  try {
    return ItemSchema.parse(JSON.parse(line))
  } catch {
    return null
  }
}

// What the editor wrote is known by its form. Anything else passes through the page's schema.
async function cleanBody({ type, body, body_format }: ArchivedItem): Promise<string> {
  if (type === 'diagram' || body_format === 'text' || isCleanNoteHtml(body)) return body
  const [{ JSDOM }, { NoteReader }] = await Promise.all([
    import('jsdom'),
    import('../../shared/editor'),
  ])
  return new NoteReader(new JSDOM().window.document).canonicalizeNoteHtmlForPersist(body)
}

// One after the other, inside a write.
function* readStaged(path: string, places: readonly Place[]): Generator<ArchivedItem> {
  const file = openSync(path, 'r')
  try {
    for (const { at, length } of places) {
      const bytes = Buffer.alloc(length)
      readSync(file, bytes, 0, length, at)
      yield JSON.parse(bytes.toString()) as ArchivedItem
    }
  } finally {
    closeSync(file)
  }
}

// A copy of the database as it now stands. Written to meanwhile, it is made again: an answered
// save must not get lost between the copy and the restore.
async function keepStore({ backups, home, store }: Context): Promise<string> {
  const path = backups.formerStorePath()
  const part = `${path}.part`
  try {
    for (let round = 0; round < 5; round++) {
      await rm(part, { force: true })
      const before = changesOf(store)
      await copyDatabase(home.database, part)
      if (changesOf(store) !== before) continue
      await rename(part, path)
      return path
    }
  } catch (error) {
    await rm(part, { force: true })
    throw error
  }
  throw new Refusal('backupRestore.busy')
}

function changesOf(store: Store): number {
  return store.get<{ changes: number }>('SELECT total_changes() AS changes')?.changes ?? 0
}
