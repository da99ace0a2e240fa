import { join } from 'node:path'
import type { ImageRestoreResult } from '../../../shared/channels/backup'
import type { Basis } from '../../basis'
import type { BlobFiles } from '../../blobs/blob-files'
import { HEAD_BYTES, sealedWith } from '../../blobs/sealed'
import { mkdir, renameSync, rm } from '../../disk/own-files'
import { syncFolder } from '../../disk/replace-file'
import { randomId } from '../../ids'
import { opens, type WrappedKeys } from '../../keys/key-file'
import type { Keyring } from '../../keys/keyring'
import type { Search } from '../../search/search'
import { keepReport } from '../../session/places'
import type { Followers } from '../../store/followers'
import { keepFile, openStore, replaceDatabase, requireNoLog, StoreError } from '../../store/open'
import type { Store } from '../../store/store'
import { noteRestored } from '../../sync/count-state'
import type { Sync } from '../../sync/service/sync'
import { checkDatabase, recodeDatabase, unpackFiles } from '../archive-work'
import { pathAside } from '../backup-names'
import type { Backups } from '../backups'
import { keptContents, takeKept } from '../kept-files'
import { formerStorePath } from '../making/former-stores'
import { BLOB_NAME, DATABASE, type OpenBackup } from '../manifest'
import type { Archive } from '../read-archive'
import { Refusal, refuseWhileSyncing } from '../refusal'
import { choicesIn, keepChosen, remembered } from './chosen-here'
import { keepAccess } from './keep-access'

export type RestoreNeeds = Basis & {
  backups: Backups
  blobs: BlobFiles
  followers: Followers
  search: Search
  sync: Sync
}

type ImageNeeds = RestoreNeeds & {
  keyring: Keyring
  // Closes the store for good, and has its file exchanged.
  storeLock: { close(change: () => void): Promise<void> }
}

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
  context: ImageNeeds,
  backup: OpenBackup,
): Promise<ImageRestoreResult> {
  refuseWhileSyncing(context)
  const { backups, search, store } = context
  const work = join(backups.workshop, randomId(12))
  try {
    await mkdir(work, { recursive: true, mode: 0o700 })
    await unpackFiles(backup, work, [DATABASE])
    const missing = await bringBlobs(context, backup, work)
    const database = join(work, DATABASE)
    const { keys } = backup.manifest
    if (keys) {
      if (!opens(keys, database)) throw new Refusal('backupRestore.damaged')
      await takeInBlobs(context.blobs, work, missing)
      if (!(await backups.mayReplaceStore())) throw new Refusal('backupRestore.unsaved')
      await enterLocked(context, backup, database, keys)
      return { encrypted: true, counts: { projects: 0, items: 0 } }
    }
    const counts = await prepare(database, store)
    // Restoring does not take the password off.
    const next = store.key ? join(work, 'encrypted.db') : database
    if (store.key) {
      await recodeDatabase({ path: database, key: null }, { path: next, key: store.key })
    }

    await takeInBlobs(context.blobs, work, missing)
    if (!(await backups.mayReplaceStore())) throw new Refusal('backupRestore.unsaved')
    await search.close()
    backups.expect(backup)
    enterDatabase(context, next)
    return { encrypted: false, counts }
  } finally {
    await rm(work, { recursive: true, force: true }).catch(() => {})
  }
}

// Brings an older database up to date and looks whether it is one of ours.
export async function prepare(path: string, present: Store): Promise<ImageRestoreResult['counts']> {
  let next: Store | undefined
  try {
    await checkDatabase({ path, key: null })
    next = openStore(path)
    // A trigger or view of somebody else's would run with every write.
    if (schemaOf(next) !== schemaOf(present)) throw new Error('The database has other tables')
    const count = (table: string) =>
      next?.get<{ count: number }>(`SELECT COUNT(*) AS count FROM ${table}`)?.count ?? 0
    return { projects: count('projects'), items: count('items WHERE deleted_at IS NULL') }
  } catch (error) {
    const kind = error instanceof StoreError ? error.kind : null
    if (kind === 'full') throw error
    throw new Refusal(kind === 'newer' ? 'backupRestore.newer' : 'backupRestore.damaged', {}, error)
  } finally {
    next?.close()
  }
}

export function schemaOf(store: Store): string {
  return JSON.stringify(
    store.all(
      `SELECT type, name, sql FROM sqlite_schema WHERE name NOT LIKE 'sqlite\\_%' ESCAPE '\\'
       ORDER BY type, name`,
    ),
  )
}

// Answers the attachments that the store lacks, which then lie in `work`.
async function bringBlobs(
  context: ImageNeeds,
  backup: OpenBackup,
  work: string,
): Promise<string[]> {
  const { backups } = context
  keepPresentBlobs(context, backup)
  const missing = await lackingBlobs(context.blobs, backup)
  const lost = await fetchBlobs(backup, work, missing)
  // The texts alone may be wanted, too.
  if (lost.size > 0 && !backups.incomplete.has(backup.path)) {
    backups.incomplete.add(backup.path)
    throw new Refusal('backupRestore.incomplete', { count: lost.size })
  }
  return missing.filter(hash => !lost.has(hash))
}

// Answers those that the backup lacks.
export async function fetchBlobs(
  backup: OpenBackup,
  work: string,
  hashes: readonly string[],
): Promise<ReadonlySet<string>> {
  const packed = hashes.map(hash => `attachments/${hash}`).filter(backup.archive.has)
  await unpackFiles(backup, work, packed)
  return takeKept(backup, work, hashes)
}

// Of the attachments that the backup names, those that are here may not go before the restore is done.
export function keepPresentBlobs({ now, store }: Basis, backup: OpenBackup): void {
  store.write(() => {
    for (const hash of contentsOf(backup)) {
      store.run(
        'UPDATE blobs SET unnamed_since = ? WHERE hash = ? AND unnamed_since IS NOT NULL',
        ...[now().toISOString(), hash],
      )
    }
  })
}

// The attachments that have to come from the backup.
export async function lackingBlobs(blobs: BlobFiles, backup: OpenBackup): Promise<string[]> {
  const kept = keptContents(backup.manifest)
  const missing: string[] = []
  for (const hash of contentsOf(backup)) {
    const beside = kept.get(hash)
    // The restored store can have another key than this one.
    const keyId = beside
      ? beside.keyId
      : blobs.isSealed(hash) && sealedWith(hash, await headOf(backup.archive, hash))
    if (!(keyId ? blobs.hasFor(hash, keyId) : blobs.has(hash))) missing.push(hash)
  }
  return missing
}

function contentsOf({ archive, manifest }: OpenBackup): string[] {
  const packed = archive.names.flatMap(name => BLOB_NAME.exec(name)?.[1] ?? [])
  return [...packed, ...keptContents(manifest).keys()]
}

async function headOf(archive: Archive, hash: string): Promise<Buffer> {
  let head = Buffer.alloc(0)
  for await (const part of archive.read(`attachments/${hash}`)) {
    head = Buffer.concat([head, part])
    if (head.length >= HEAD_BYTES) break
  }
  return head
}

// Unpacked attachments, under their own names.
export async function takeInBlobs(
  blobs: BlobFiles,
  work: string,
  hashes: readonly string[],
): Promise<void> {
  await blobs.takeRestored(new Map(hashes.map(hash => [hash, join(work, hash)])))
}

// The step itself, for which nobody else may read the database.
export function enterDatabase(context: RestoreNeeds, path: string): void {
  const { emit, home, now, store } = context
  exchangeStore(context, path, formerStorePath(home, now()))
  // The old store needs its attachments until it is a backup.
  store.run(
    'UPDATE blobs SET unnamed_since = ? WHERE unnamed_since IS NOT NULL',
    now().toISOString(),
  )
  emit('data:restored', undefined)
  emit('items:changed', {})
}

// The step for a database that only its own password opens. Nobody could make an image of the
// old one later, so that comes first.
async function enterLocked(
  context: ImageNeeds,
  backup: OpenBackup,
  path: string,
  keys: WrappedKeys,
): Promise<void> {
  const { backups, emit, home, keyring, store, storeLock } = context
  const { key } = store
  const isKept = await backups.keepPresentStore()
  await storeLock.close(() => {
    requireNoLog({ path: home.database, key })
    if (!isKept) keepFile(home.database, pathAside(home))
    backups.expect(backup)
    keyring.announce({ ...keys, isRestored: true })
    renameSync(path, home.database)
    syncFolder(home.root)
    keyring.enter({ ...keys, isRestored: true }, null)
    emit('data:restored', { isLocked: true })
  })
}

export function exchangeStore(
  context: Basis & { followers: Followers },
  path: string,
  former: string,
): void {
  const next = openStore(path, context.store.key)
  try {
    keepAccess(context.store, next)
    keepReport(context.store, next)
    keepChosen(next, choicesIn(context.store, remembered(context.home)))
    noteRestored({ now: context.now, store: next }, context.store)
  } finally {
    next.close()
  }
  replaceDatabase(context.store, context.home.database, path, former)
  context.followers.tell('storeReplaced')
}
