/*
 * Brings the JSON-lines records of a portable archive into the store, merged with what is there or
 * in its place. Attachments and records are first read in full: small kinds into memory, items
 * into a scratch file by stageItems. Then writeIntoStore copies the live database and drives a
 * generator that writes the records into the copy in short slices. The copy goes live only if the
 * present store did not change meanwhile; otherwise copying and writing start again.
 */
import { closeSync, openSync, readSync } from 'node:fs'
import { mkdir, open, rm } from 'node:fs/promises'
import { join } from 'node:path'
import { setImmediate as nextTurn } from 'node:timers/promises'
import type { PortableRestoreResult } from '../../shared/channels/backup'
import { isCleanNoteHtml } from '../../shared/editor/note-sanitizer'
import type { Basis } from '../basis'
import { bindAgain, boundLinks } from '../files/records'
import { randomId } from '../ids'
import { openStore } from '../store/open'
import type { Store } from '../store/store'
import { copyDatabase, unpackFiles } from './archive-work'
import { parseRecord, readLines, readRecords } from './json-lines'
import { DATABASE, type OpenBackup } from './manifest'
import {
  type ArchivedItem,
  FileSchema,
  FolderSchema,
  ItemFolderSchema,
  ItemSchema,
  ProjectSchema,
} from './records'
import { Refusal, refuseWhileSyncing } from './refusal'
import { enterDatabase, missingBlobs, type RestoreNeeds, takeInBlobs } from './restore-image'
import { clearWorkspace, writeRecords } from './write-records'

// Puts the records of an archive into the store. They are read, checked and cleaned aside, and
// written into a copy of the database, which then takes the place of the present one by the same
// step as a restored image.
export async function restorePortable(
  context: RestoreNeeds,
  backup: OpenBackup,
  mode: 'merge' | 'replace',
): Promise<PortableRestoreResult> {
  refuseWhileSyncing(context)
  const { backups, store } = context
  const { archive } = backup
  const work = join(backups.workshop, randomId(12))
  try {
    await mkdir(work, { recursive: true, mode: 0o700 })
    // Pictures that were destroyed on purpose stay so.
    const missing = (await missingBlobs(context, backup)).filter(
      hash =>
        backup.manifest.files[`attachments/${hash}`] === hash &&
        !store.get('SELECT 1 FROM destroyed_blobs WHERE hash = ?', hash),
    )
    // An attachment gets here only if the manifest's hash for it equals the hash in its name.
    // Others are passed over without ending the restore.
    await unpackFiles(
      backup,
      work,
      missing.map(hash => `attachments/${hash}`),
    )
    const folders = await readRecords(archive, 'folders.jsonl', FolderSchema)
    const projects = await readRecords(archive, 'projects.jsonl', ProjectSchema)
    // It would leave nothing at all.
    if (mode === 'replace' && projects.records.length === 0) {
      throw new Refusal('backupRestore.damaged')
    }
    const itemFolders = await readRecords(archive, 'item-folders.jsonl', ItemFolderSchema)
    const files = await readRecords(archive, 'files.jsonl', FileSchema)
    const staged = join(work, 'items')
    const items = await stageItems(readLines(archive.read('items.jsonl')), staged)

    // Goes before the database step: a kill in between leaves attachments that no record names,
    // not records whose attachments are absent.
    await takeInBlobs(context.blobs, work, missing)
    const {
      kanbanBySpace = {},
      kanbanColumnsByProject = {},
      priorities,
    } = backup.manifest.boards ?? {}
    const boards = {
      folders: folders.records,
      projects: new Map(projects.records.map(({ id, folder_id }) => [id, folder_id])),
      ...{ kanbanBySpace, kanbanColumnsByProject, priorities, used: items.used },
    }
    // This generator can run once per round, so it must draw only on what can be read again: the
    // arrays above and the staged file, not the archive's streams.
    const written = await writeIntoStore(context, join(work, DATABASE), function* (next) {
      // Must be read before the rows are cleared or rewritten; bindAgain needs the earlier state.
      const links = boundLinks(next.store)
      if (mode === 'replace') yield* clearWorkspace(next)
      const written = yield* writeRecords(next, {
        blobs: missing,
        boards,
        folders: folders.records,
        projects: projects.records,
        itemFolders: itemFolders.records,
        files: files.records,
        items: readStaged(staged, items.places),
      })
      bindAgain(next.store, links)
      return written
    })
    const unread = [folders, projects, itemFolders, files, items]
    // Lines that did not parse and records that writeRecords passed over are added up: 2 items, 1
    // file and 3 from writing give 6. A sum of 0 leaves the field out of the result.
    const skipped = unread.reduce((sum, { skipped }) => sum + skipped, written.skipped)
    return { projects: written.projects, items: written.items, ...(skipped > 0 && { skipped }) }
  } finally {
    await rm(work, { recursive: true, force: true }).catch(() => {})
  }
}

/**
 * Where one item lies in the staged file, in bytes. Items of 120 and 80 bytes get 0 and 120 as
 * their starts.
 */
interface Place {
  at: number
  length: number
}

// All bodies together may be larger than the memory.
async function stageItems(
  lines: AsyncIterable<string>,
  path: string,
): Promise<{ places: Place[]; skipped: number; used: ReadonlySet<string> }> {
  const places: Place[] = []
  const used = new Set<string>()
  let skipped = 0
  let at = 0
  // The flag makes opening fail if the file exists, so offsets can start at 0. Only the owner may
  // read the texts in it.
  const file = await open(path, 'wx', 0o600)
  try {
    for await (const line of lines) {
      const item = parseItem(line)
      if (!item) {
        skipped += 1
        continue
      }
      // Measured as a buffer, since a string's length counts UTF-16 units and would give wrong
      // offsets after the first umlaut.
      const bytes = Buffer.from(JSON.stringify({ ...item, body: await cleanBody(item) }))
      await file.write(bytes)
      places.push({ at, length: bytes.length })
      used.add(item.status).add(item.priority)
      at += bytes.length
    }
  } finally {
    await file.close()
  }
  return { places, skipped, used }
}

/**
 * Broken JSON and a record that fails the schema both give null, so one bad line is counted and
 * the rest still come in.
 */
function parseItem(line: string): ArchivedItem | null {
  try {
    return ItemSchema.parse(parseRecord(line))
  } catch {
    return null
  }
}

// What the editor wrote is known by its form. Anything else passes through the page's schema.
async function cleanBody({ type, body, body_format }: ArchivedItem): Promise<string> {
  if (type === 'diagram' || body_format === 'text' || isCleanNoteHtml(body)) return body
  // Loaded only when a body needs it; later calls get the same modules from the cache.
  const [{ JSDOM }, { NoteReader }] = await Promise.all([
    import('jsdom'),
    import('../../shared/editor'),
  ])
  return new NoteReader(new JSDOM().window.document).canonicalizeNoteHtmlForPersist(body)
}

// One after the other, inside a write.
function* readStaged(path: string, places: readonly Place[]): Generator<ArchivedItem> {
  // Read synchronously because the generator advances inside the callback of store.write, which
  // cannot wait for a promise.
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

// Changes a copy of the database and then uses that one. When the present one was written to
// meanwhile, all is done again: an answered save must not get lost.
async function writeIntoStore<T>(
  context: RestoreNeeds,
  path: string,
  write: (next: Basis) => Generator<void, T>,
): Promise<T> {
  const { backups, home, search, store } = context
  for (let round = 0; round < 5; round++) {
    if (!(await backups.mayReplaceStore())) throw new Refusal('backupRestore.unsaved')
    // Taken before the copy is made, so that a write during the copying counts as a change too.
    const before = changesOf(store)
    // An earlier round leaves its outdated copy at this path.
    await rm(path, { force: true })
    await copyDatabase({ path: home.database, key: store.key }, path)
    const next = openStore(path, store.key)
    let written: T
    try {
      written = await inSlices(next, write({ ...context, store: next }))
    } finally {
      next.close()
    }
    // What was typed meanwhile is a change too.
    await backups.mayReplaceStore()
    await search.close()
    // With 40 before and 41 now, the copy lacks a change and is dropped. Nothing is awaited
    // between this check and enterDatabase, so no other code of this thread can write in between.
    if (changesOf(store) !== before) continue
    enterDatabase(context, path)
    return written
  }
  throw new Refusal('backupRestore.busy')
}

/**
 * The time is looked at after each step of the generator, so a single long step can exceed it.
 */
const SLICE_MS = 30

async function inSlices<T>(store: Store, work: Generator<void, T>): Promise<T> {
  for (;;) {
    // Each slice is a write of its own. A failure can leave the copy half filled, which does no
    // harm as it is not yet live.
    const step = store.write(() => {
      const end = performance.now() + SLICE_MS
      for (;;) {
        const next = work.next()
        if (next.done || performance.now() > end) return next
      }
    })
    if (step.done) return step.value
    // Lets waiting events and requests run before the next slice.
    await nextTurn()
  }
}

// Grows with each row that was written.
function changesOf(store: Store): number {
  return store.get<{ changes: number }>('SELECT total_changes() AS changes')?.changes ?? 0
}
