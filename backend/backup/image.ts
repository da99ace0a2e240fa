import { copyFile, link, mkdir, rename, rm } from 'node:fs/promises'
import { join } from 'node:path'
import type { BackupFailureReason } from '../../shared/channels/backup'
import type { BlobFiles } from '../blobs/blob-files'
import { syncFolder } from '../disk/replace-file'
import { isDiskFull } from '../errors'
import { randomId } from '../ids'
import type { WrappedKeys } from '../keys/key-file'
import type { DatabaseKey } from '../store/connect'
import { checkDatabase, copyDatabase, type PackedFile, packArchive } from './archive-work'
import { BACKUP_VERSION, DATABASE } from './manifest'

// An image is written from a copy of the database that holds one moment of it, made while the
// program goes on writing, and from the attachments that this copy knows: each has a second name
// meanwhile, so that none can vanish under the archive. The file gets its own name when it was
// read again from its beginning to its end.

export interface ImageOrder {
  // Copied first; or a file that nobody writes to any more.
  database: ({ live: string } | { closed: string }) & { key: DatabaseKey }
  // What opens them, when they are encrypted.
  keys: WrappedKeys | null
  blobs: BlobFiles
  // Where half-done work lies, readable by its owner only.
  workshop: string
  target: string
  appVersion: string
  now: Date
}

export class BackupError extends Error {
  constructor(
    readonly reason: BackupFailureReason,
    cause?: unknown,
    // Of attachments that are not sealed.
    readonly count = 0,
  ) {
    super(reason, { cause })
  }
}

export async function writeImage(order: ImageOrder): Promise<void> {
  const work = join(order.workshop, randomId(12))
  const part = `${order.target}.part`
  try {
    await orFail('dest-unwritable', () => mkdir(work, { recursive: true, mode: 0o700 }))
    const { database } = order
    const { key } = database
    const copy = 'live' in database ? join(work, DATABASE) : database.closed
    const hashes = await orFail('unknown', () =>
      'live' in database
        ? copyDatabase({ path: database.live, key }, copy)
        : checkDatabase({ path: copy, key }),
    )
    const blobs = await orFail('attachments-scan-failed', () =>
      holdBlobs(order.blobs, work, hashes),
    )
    await orFail('dest-unwritable', async () => {
      await rm(part, { force: true })
      await packArchive(part, [{ name: DATABASE, path: copy }, ...blobs], {
        format: 'zelkora-image',
        version: BACKUP_VERSION,
        appVersion: order.appVersion,
        createdAt: order.now.toISOString(),
        ...(order.keys && { keys: order.keys }),
      })
      await rename(part, order.target)
    })
    syncFolder(join(order.target, '..'))
  } catch (error) {
    await rm(part, { force: true }).catch(() => {})
    throw error
  } finally {
    await rm(work, { recursive: true, force: true }).catch(() => {})
  }
}

async function orFail<T>(reason: BackupFailureReason, work: () => Promise<T>): Promise<T> {
  try {
    return await work()
  } catch (error) {
    if (error instanceof BackupError) throw error
    const code = error instanceof Error && 'code' in error ? String(error.code) : ''
    if (isDiskFull(error)) throw new BackupError('dest-unwritable', error)
    if (code.startsWith('SQLITE_BUSY')) throw new BackupError('snapshot-busy', error)
    throw new BackupError(reason, error)
  }
}

// Gives the attachments second names in `work`. One that is missing is missing in the store too.
export async function holdBlobs(
  blobs: BlobFiles,
  work: string,
  hashes: readonly string[],
): Promise<PackedFile[]> {
  const held: PackedFile[] = []
  for (const hash of hashes) {
    const path = join(work, hash)
    if (await hold(blobs, hash, path)) {
      held.push({ name: `attachments/${hash}`, path, isPacked: true })
    }
  }
  return held
}

async function hold(blobs: BlobFiles, hash: string, path: string): Promise<boolean> {
  const source = blobs.pathOf(hash)
  try {
    await link(source, path).catch(error => {
      if (error.code === 'ENOENT') throw error
      // Some disks know no second names.
      return copyFile(source, path)
    })
    return true
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'ENOENT') throw error
    // It was sealed in this moment, or isn't there.
    return blobs.pathOf(hash) !== source && hold(blobs, hash, path)
  }
}
