/*
 * Checks the records of an archive, writes them into a copy of the database and hands that copy
 * over to take the place of the present one. Attachments and items are first laid out in a work
 * folder, the items in one file of which only ids and positions stay in memory. `replaceContent`
 * or `mergeContent` then runs the generators given here, possibly several times when others write
 * meanwhile, so these read the laid-out items afresh each time. Records that don't fit are counted
 * instead of ending the restore.
 */
import { closeSync, readSync } from 'node:fs'
import { join } from 'node:path'
import type { PortableRestoreResult } from '../../../shared/channels/backup'
import { isCleanNoteHtml } from '../../../shared/editor/note-sanitizer'
import { mkdir, open, openSync, rm } from '../../disk/own-files'
import { bindAgain, boundLinks } from '../../files/records'
import { randomId } from '../../ids'
import { unpackFiles } from '../archive-work'
import { DATABASE, type OpenBackup } from '../manifest'
import { Refusal, refuseWhileSyncing } from '../refusal'
import { parseRecord, readLines, readRecords } from './json-lines'
import {
  type ArchivedItem,
  FileSchema,
  FolderSchema,
  ItemFolderSchema,
  ItemSchema,
  ProjectSchema,
} from './records'
import { keepPresentBlobs, lackingBlobs, type RestoreNeeds, takeInBlobs } from './restore-image'
import { mergeContent, replaceContent } from './write-into-store'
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
    // Has to come before the look at what is lacking: an attachment that counts as present is not
    // unpacked, so it must not be cleared away before the new database names it.
    keepPresentBlobs(context, backup)
    // Pictures that were destroyed on purpose stay so.
    const missing = (await lackingBlobs(context.blobs, backup)).filter(
      hash =>
        backup.manifest.files[`attachments/${hash}`] === hash &&
        !store.get('SELECT 1 FROM destroyed_blobs WHERE id = ?', hash),
    )
    await unpackFiles(
      backup,
      work,
      missing.map(hash => `attachments/${hash}`),
    )
    const folders = await readRecords(archive, 'folders.jsonl', FolderSchema)
    const projects = await readRecords(archive, 'projects.jsonl', ProjectSchema)
    // It would leave nothing at all.
    if (mode === 'replace' && projects.records.length === 0) {
      // Only records that passed the schema count: an archive with three unreadable projects is
      // refused like an empty one. A merge may go on without projects, as it clears nothing.
      throw new Refusal('backupRestore.damaged')
    }
    const itemFolders = await readRecords(archive, 'item-folders.jsonl', ItemFolderSchema)
    const files = await readRecords(archive, 'files.jsonl', FileSchema)
    const staged = join(work, 'items')
    const items = await stageItems(readLines(archive.read('items.jsonl')), staged)

    await takeInBlobs(context.blobs, work, missing)
    const {
      kanbanBySpace = {},
      kanbanColumnsByProject = {},
      priorities,
    } = backup.manifest.boards ?? {}
    // `used` holds each status and priority of the readable items, so it is known only once all of
    // them are staged.
    const boards = {
      folders: folders.records,
      projects: new Map(projects.records.map(({ id, folder_id }) => [id, folder_id])),
      ...{ kanbanBySpace, kanbanColumnsByProject, priorities, used: items.used },
    }
    const places = {
      blobs: missing,
      boards,
      folders: folders.records,
      projects: projects.records,
      itemFolders: itemFolders.records,
    }
    const database = join(work, DATABASE)
    const written =
      mode === 'replace'
        ? await replaceContent(context, database, function* (next) {
            // Taken before the workspace is cleared, and bound again only when the new files are
            // written.
            const links = boundLinks(next.store)
            yield* clearWorkspace(next)
            const written = yield* writeRecords(next, {
              ...{ ...places, files: files.records },
              items: readStaged(staged, items.places),
            })
            bindAgain(next.store, links)
            return written
          })
        : await mergeContent(context, database, {
            // `held` are the items that others changed meanwhile. The set can grow with each
            // round, so the places are filtered anew each time. Files wait for `writeRest`, since
            // the item they belong to may be a held one.
            writeMost: (next, held) =>
              writeRecords(next, {
                ...{ ...places, files: [] },
                items: readStaged(
                  staged,
                  items.places.filter(({ id }) => !held.has(id)),
                ),
              }),
            // Folders, projects and attachments were written by `writeMost`, so they are empty
            // here and the number of projects comes from `most` alone. This runs in a single
            // write, so it should stay short.
            *writeRest(next, held, most) {
              const rest = yield* writeRecords(next, {
                ...{ blobs: [], boards, folders: [], projects: [], itemFolders: [] },
                files: files.records,
                items: readStaged(
                  staged,
                  items.places.filter(({ id }) => held.has(id)),
                ),
              })
              return {
                projects: most.projects,
                items: most.items + rest.items,
                skipped: most.skipped + rest.skipped,
              }
            },
          })
    // Adds what could not be read to what the writing left out: 2 unreadable lines and 3 skipped
    // records give 5. With 0 the field is missing from the answer.
    const unread = [folders, projects, itemFolders, files, items]
    const skipped = unread.reduce((sum, { skipped }) => sum + skipped, written.skipped)
    return { projects: written.projects, items: written.items, ...(skipped > 0 && { skipped }) }
  } finally {
    await rm(work, { recursive: true, force: true }).catch(() => {})
  }
}

interface Place {
  id: string
  /**
   * Counted in bytes, not characters, as is `length`.
   */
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
      places.push({ id: item.id, at, length: bytes.length })
      used.add(item.status).add(item.priority)
      // Items lie end to end without a separator: one of 120 bytes at 0 puts the next at 120. A
      // skipped line leaves the position as it was.
      at += bytes.length
    }
  } finally {
    await file.close()
  }
  return { places, skipped, used }
}

function parseItem(line: string): ArchivedItem | null {
  try {
    return ItemSchema.parse(parseRecord(line))
  } catch {
    return null
  }
}

// What the editor wrote is known by its form. Anything else passes through the page's schema.
async function cleanBody({ type, body, body_format }: ArchivedItem): Promise<string> {
  // These bodies stay as they are, so jsdom is loaded only when a page needs it.
  if (type === 'diagram' || body_format === 'text' || isCleanNoteHtml(body)) return body
  const [{ JSDOM }, { NoteReader }] = await Promise.all([
    import('jsdom'),
    import('../../../shared/editor'),
  ])
  return new NoteReader(new JSDOM().window.document).canonicalizeNoteHtmlForPersist(body)
}

// One after the other, inside a write.
function* readStaged(path: string, places: readonly Place[]): Generator<ArchivedItem> {
  // Synchronous, because a store write can't wait for a promise. Each call opens the file itself,
  // so a repeated round starts from the beginning.
  const file = openSync(path, 'r')
  try {
    for (const { at, length } of places) {
      const bytes = Buffer.alloc(length)
      readSync(file, bytes, 0, length, at)
      // Needs no second check: only items that passed the schema were staged.
      yield JSON.parse(bytes.toString()) as ArchivedItem
    }
  } finally {
    closeSync(file)
  }
}
