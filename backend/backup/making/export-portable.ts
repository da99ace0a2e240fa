/*
 * Writes the store's unlocked, undeleted items, together with folders, projects, files and
 * attachments, to one zip in the given folder. `writePortable` copies the live database into a
 * work folder and reads everything from that copy, so the records and the list of attachments
 * agree with each other while the program goes on writing. The records become JSON Lines files,
 * the attachments get second names beside them, and `packArchive` puts both into a part file. That
 * file takes its final name last, and the work folder goes whether or not the export succeeded.
 */
import { basename, join } from 'node:path'
import { format } from 'date-fns'
import { t } from '../../../shared/translate'
import type { ExitFlush } from '../../app/exit-flush'
import type { Basis } from '../../basis'
import { keyIdAt, openContent } from '../../blobs/blob-content'
import type { BlobFiles } from '../../blobs/blob-files'
import { namedBlobs } from '../../blobs/blob-refs'
import { DamagedContent } from '../../blobs/sealed'
import { mkdir, open, rename, rm } from '../../disk/own-files'
import { listFolders } from '../../folders/store'
import { randomId } from '../../ids'
import { listItemFolders } from '../../item-folders/store'
import { type ItemRow, toItem } from '../../items/rows'
import { UnlockedItems } from '../../items/unlocked-items'
import { listProjects } from '../../projects/store'
import { boardSettingsOf } from '../../settings/settings'
import { openStore } from '../../store/open'
import type { Store } from '../../store/store'
import { copyDatabase, type PackedFile, packArchive } from '../archive-work'
import type { Backups } from '../backups'
import { holdBlobs } from '../image'
import { DATABASE, type RecordFile, VERSIONS } from '../manifest'

type Needs = Basis & { backups: Backups; blobs: BlobFiles; exitFlush: ExitFlush }

const PROGRESS_MS = 250

// Everything but what a lock hides, in a form that does not depend on this program's tables.
// Read from a copy that holds one moment of the store.
export function exportPortable(context: Needs): Promise<string> {
  return context.backups.alone(() => writePortable(context, context.home.exports))
}

// The same, for whoever has the store to himself already.
export async function writePortable(context: Needs, folder: string): Promise<string> {
  const { backups, emit, exitFlush, home, host, now, settings, store } = context
  // Has to come before the copy: what reaches the store after `copyDatabase` isn't in the export.
  await exitFlush.saveOpenPages()
  await mkdir(folder, { recursive: true, mode: 0o700 })
  const name = `zelkora-${format(now(), 'yyyy-MM-dd-HHmmss')}.zip`
  const target = join(folder, name)
  const part = backups.partOf(target)
  const work = join(backups.workshop, randomId(12))
  // Stays undefined until `openStore` has succeeded, so the clean-up also works after an earlier
  // failure.
  let copy: Store | undefined
  try {
    await mkdir(work, { recursive: true, mode: 0o700 })
    const path = join(work, DATABASE)
    await copyDatabase({ path: home.database, key: store.key }, path)
    copy = openStore(path, store.key)
    const records = await writeRecordFiles(context, copy, work)
    // The list comes from the copy, but the contents from the live store. Their second names in
    // `work` keep them readable until they are packed, even if the store drops its own meanwhile.
    const blobs = await unsealed(context, await holdBlobs(context.blobs, work, blobsOf(copy)))
    await packArchive(part, [...records, ...blobs], {
      format: 'zelkora-portable',
      version: VERSIONS['zelkora-portable'],
      appVersion: host.build.appVersion,
      createdAt: now().toISOString(),
      boards: boardSettingsOf(copy),
    })
    await rename(part, target)
    // Counted in the copy too, so the number fits what `OPEN_ITEMS` left out. Deleted items aren't
    // counted, locked or not.
    const locked = copy.get<{ count: number }>(
      'SELECT COUNT(*) AS count FROM items WHERE locked AND deleted_at IS NULL',
    )
    if (locked?.count) {
      const { uiLocale } = settings.onDevice()
      const message = t(uiLocale, 'backupRestore.lockedLeftOut', { count: locked.count })
      emit('app:toast', { level: 'warn', message })
    }
    return target
  } finally {
    // Closed first, because its file lies in the folder that is removed below.
    copy?.close()
    // After a successful rename there is no part any more, which `force` accepts. A failed
    // clean-up neither hides the first error nor spoils a finished export.
    await rm(part, { force: true }).catch(() => {})
    await rm(work, { recursive: true, force: true }).catch(() => {})
  }
}

// The archive is for any store. What is damaged goes into it as far as it can be read.
async function unsealed(
  { log, protection }: Basis,
  blobs: readonly PackedFile[],
): Promise<PackedFile[]> {
  const key = protection.key('attachments')
  const readable: PackedFile[] = []
  for (const file of blobs) {
    try {
      // `holdBlobs` names each file by its bare hash, so the path gives it back.
      const hash = basename(file.path)
      const isSealed = (await keyIdAt(file.path, hash)) !== null
      const content = await openContent(file.path, isSealed && key ? { hash, key } : null)
      content.acceptDamage()
      const { sealed } = content.forWorker
      readable.push({ ...file, ...(sealed && { sealed }) })
      await content.close()
    } catch (error) {
      // Only damage costs a single attachment, and the log tells of it; any other error ends the
      // export. The record in `files.jsonl` is written by then and still names the hash.
      if (!(error instanceof DamagedContent)) throw error
      log.error('export', error)
    }
  }
  return readable
}

const OPEN_ITEMS = 'SELECT id FROM items WHERE deleted_at IS NULL AND NOT locked'

// A file belongs to its item, or to one that shows it.
const FILES = `SELECT id, kind, name, mime, size, hash, COALESCE(
    (SELECT id FROM items WHERE id = files.item_id AND id IN (${OPEN_ITEMS})),
    (SELECT item_id FROM file_refs WHERE file_id = files.id AND version_id IS NULL
       AND item_id IN (${OPEN_ITEMS}) LIMIT 1)
  ) AS item_id FROM files`

/**
 * References that belong to a version are left out. The set matters because a hash listed twice
 * would be packed twice under one name: with a, b from the rows and b, c from project texts, the
 * answer is a, b, c.
 */
function blobsOf(store: Store): string[] {
  const rows = store.all<{ hash: string }>(
    `SELECT hash FROM blob_refs WHERE version_id IS NULL AND item_id IN (${OPEN_ITEMS})
     UNION SELECT hash FROM (${FILES}) WHERE item_id IS NOT NULL AND hash IS NOT NULL`,
  )
  const inProjects = listProjects(store).flatMap(({ body }) => [...namedBlobs(body ?? '')])
  return [...new Set([...rows.map(({ hash }) => hash), ...inProjects])]
}

async function writeRecordFiles(
  { emit }: Basis,
  store: Store,
  folder: string,
): Promise<PackedFile[]> {
  async function* items() {
    let done = 0
    let toldAt = 0
    for (const { id } of store.all<{ id: string }>(OPEN_ITEMS)) {
      const row = store.get<ItemRow>('SELECT * FROM items WHERE id = ?', id)
      if (!row) continue
      // Takes these three fields off the record; `item` is what remains.
      const { links, active_version_id, locked, ...item } = toItem(
        { store, unlockedItems: new UnlockedItems() },
        row,
      )
      yield item
      done += 1
      // With items done at 1000, 1100 and 1251 ms, the first and third are told, as 251 is more
      // than 250. The last count may go untold.
      if (performance.now() - toldAt > PROGRESS_MS) {
        toldAt = performance.now()
        emit('export:progress', { done })
      }
    }
  }
  // `items()` reads nothing until the loop below asks for its first record. The order here is also
  // the order in the archive, ahead of the attachments.
  const records: Record<RecordFile, Iterable<object> | AsyncIterable<object>> = {
    'folders.jsonl': listFolders(store),
    'projects.jsonl': listProjects(store).map(({ origin, ...project }) => project),
    'item-folders.jsonl': listItemFolders(store),
    'items.jsonl': items(),
    'files.jsonl': store.all<object>(`SELECT * FROM (${FILES}) WHERE item_id IS NOT NULL`),
  }
  const files: PackedFile[] = []
  for (const [name, all] of Object.entries(records)) {
    const path = join(folder, name)
    const file = await open(path, 'wx', 0o600)
    try {
      // `JSON.stringify` escapes line breaks within texts, so one line is one record. A list
      // without records still leaves an empty file.
      for await (const record of all) await file.write(`${JSON.stringify(record)}\n`)
    } finally {
      await file.close()
    }
    files.push({ name, path })
  }
  return files
}
