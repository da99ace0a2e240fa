import { mkdir, rename, rm, statfs } from 'node:fs/promises'
import { basename, join } from 'node:path'
import type { ImageRestoreResult } from '../../shared/channels/backup'
import type { Context } from '../context'
import { randomId } from '../ids'
import { ensureFirstProject } from '../projects/handlers'
import { syncFolder } from '../settings/replace-file'
import { openStore, replaceDatabase } from '../store/open'
import type { Store } from '../store/store'
import { checkDatabase } from './archive-work'
import { BLOB_NAME, DATABASE, type OpenBackup } from './manifest'
import { Refusal, refuseWhileSyncing } from './refusal'

// How a whole store is replaced, so that a program that is killed at any moment leaves either
// the old store or the new one:
//
// 1. Aside, in backups/unfinished: the archive is unpacked and checked, and its database brought
//    up to date. The next start throws this folder away.
// 2. Its attachments move in beside the present ones. Each is named by its own content, so
//    nothing is replaced; those that no text names go after a week, as always.
// 3. The database is closed, gets a second name in backups/ and is replaced by one rename. That
//    rename is the step. When it did not come to pass, the second name still means the live
//    database, by which the next start knows it and takes it away.
// 4. The old database becomes an image like the others: the way back. After a kill, a later run
//    makes it.

export async function restoreImage(
  context: Context,
  { archive, manifest: { files } }: OpenBackup,
): Promise<ImageRestoreResult> {
  refuseWhileSyncing()
  const { backups, emit, exitFlush, home, store } = context
  const work = join(backups.workshop, randomId(12))
  try {
    const blobs = archive.names.flatMap(name => BLOB_NAME.exec(name)?.[1] ?? [])
    const missing = blobs.filter(hash => !context.blobs.has(hash))
    const names = [DATABASE, ...missing.map(hash => `attachments/${hash}`)]
    await mkdir(work, { recursive: true, mode: 0o700 })
    await requireSpace(
      work,
      names.reduce((sum, name) => sum + archive.sizeOf(name), 0),
    )

    for (const name of names) {
      const hash = await archive.unpack(name, join(work, basename(name)))
      if (hash !== files[name]) throw new Refusal('backupRestore.damaged')
    }
    const database = join(work, DATABASE)
    const counts = await prepare(database, store)

    await mkdir(home.attachments, { recursive: true, mode: 0o700 })
    for (const hash of missing) await rename(join(work, hash), join(home.attachments, hash))
    syncFolder(home.attachments)
    if (!(await exitFlush.saveOpenPages())) throw new Refusal('backupRestore.unsaved')
    replaceDatabase(store, home.database, database, backups.formerStorePath())
    takeOver(context)
    emit('data:restored', undefined)
    emit('items:changed', {})
    return { encrypted: false, counts }
  } finally {
    await rm(work, { recursive: true, force: true }).catch(() => {})
  }
}

export async function requireSpace(folder: string, bytes: number): Promise<void> {
  const { bavail, bsize } = await statfs(folder)
  // The program itself goes on writing.
  const needed = bytes + 64 * 1024 * 1024
  if (bavail * bsize < needed) {
    throw new Refusal('backupRestore.noSpace', { size: Math.ceil(needed / 1024 / 1024) })
  }
}

// Brings an older database up to date and looks whether it is one of ours.
async function prepare(path: string, present: Store): Promise<ImageRestoreResult['counts']> {
  let next: Store | undefined
  try {
    await checkDatabase(path)
    next = openStore(path)
    // A trigger or view of somebody else's would run with every write.
    if (schemaOf(next) !== schemaOf(present)) throw new Error('The database has other tables')
    const count = (table: string) =>
      next?.get<{ count: number }>(`SELECT COUNT(*) AS count FROM ${table}`)?.count ?? 0
    return { projects: count('projects'), items: count('items WHERE deleted_at IS NULL') }
  } catch (error) {
    const isNewer = error instanceof Error && 'kind' in error && error.kind === 'newer'
    throw new Refusal(isNewer ? 'backupRestore.newer' : 'backupRestore.damaged', {}, error)
  } finally {
    next?.close()
  }
}

function schemaOf(store: Store): string {
  return JSON.stringify(
    store.all(
      `SELECT type, name, sql FROM sqlite_schema WHERE name NOT LIKE 'sqlite\\_%' ESCAPE '\\'
       ORDER BY type, name`,
    ),
  )
}

// What the program remembers belongs to the old store.
function takeOver(context: Context): void {
  context.summaries.forget()
  context.unlockedItems.clear()
  context.formerPlaces.clear()
  ensureFirstProject(context)
}
