import { basename, dirname, join } from 'node:path'
import type { BackupFailureReason } from '../../shared/channels/backup'
import type { BlobFiles } from '../blobs/blob-files'
import { copyFile, existsSync, link, mkdir, rename, rm, stat } from '../disk/own-files'
import { syncFolder } from '../disk/replace-file'
import { isDiskFull } from '../errors'
import { randomId } from '../ids'
import type { WrappedKeys } from '../keys/key-file'
import type { DatabaseKey } from '../store/connect'
import { isStoreDamaged } from '../store/open'
import { checkDatabase, copyDatabase, type PackedFile, packArchive } from './archive-work'
import { copyWhole, type KeptFolders, keepFile, makeFolders } from './kept-files'
import { DATABASE, VERSIONS } from './manifest'

// An image is a folder: an archive with the database, and the attachments beside it (kept-files.ts).
// It is written from a copy of the database that holds one moment of it, made while the program goes
// on writing. The folder gets its own name when the archive was read again from its beginning to its
// end; the attachments that are there by then serve the next try too.

export interface ImageOrder {
  // Copied first; or a file that nobody writes to any more.
  database: ({ live: string } | { closed: string }) & { key: DatabaseKey }
  // What opens them, when they are encrypted.
  keys: WrappedKeys | null
  blobs: BlobFiles
  // Where half-done work lies, readable by its owner only.
  workshop: string
  // The folder that it becomes.
  target: string
  // Stands in the names of what belongs together there.
  mark: string
  // The database isn't compressed: half the work, and three times as large.
  isHasty: boolean
  // Throws when the work is to end.
  goOn(): void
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
  const { mark, target } = order
  const work = join(order.workshop, randomId(12))
  const part = `${target}.part`
  try {
    await orFail('dest-unwritable', async () => {
      await mkdir(work, { recursive: true, mode: 0o700 })
      await mkdir(part, { recursive: true, mode: 0o700 })
    })
    const { database } = order
    const { key } = database
    const copy = 'live' in database ? join(work, DATABASE) : database.closed
    const hashes = await orFail('unknown', () =>
      'live' in database
        ? copyDatabase({ path: database.live, key }, copy)
        : checkDatabase({ path: copy, key }),
    )
    await orFail('dest-unwritable', async () => {
      const names = hashes.length > 0 ? await keepBlobs(order, hashes, part) : []
      // What is encrypted gets no smaller.
      const packed = { name: DATABASE, path: copy, isPacked: order.isHasty || key !== null }
      await packArchive(join(part, `${basename(target)}.zip`), [packed], {
        format: 'zelkora-image',
        version: VERSIONS['zelkora-image'],
        appVersion: order.appVersion,
        createdAt: order.now.toISOString(),
        ...(order.keys && { keys: order.keys }),
        attachments: { mark, names },
      })
      await rename(part, target)
    })
    syncFolder(dirname(target))
  } catch (error) {
    await rm(part, { recursive: true, force: true }).catch(() => {})
    throw error
  } finally {
    await rm(work, { recursive: true, force: true }).catch(() => {})
  }
}

// The archive of an image. Those of earlier versions are one alone, with the attachments in it.
export function archiveOf(folder: string, image: string): string {
  return image.endsWith('.zip') ? join(folder, image) : join(folder, image, `${image}.zip`)
}

// Answers the names under which they lie there.
async function keepBlobs(
  { blobs, goOn, mark }: ImageOrder,
  hashes: readonly string[],
  image: string,
): Promise<string[]> {
  const folders = await makeFolders(image, mark)
  const names: string[] = []
  for (const hash of hashes) {
    goOn()
    const name = await keepBlob(blobs, hash, folders)
    if (name) names.push(name)
  }
  for (const folder of Object.values(folders)) syncFolder(folder)
  return names
}

function keepBlob(blobs: BlobFiles, hash: string, folders: KeptFolders): Promise<string | null> {
  return takeBlob(blobs, hash, async source => {
    const name = basename(source)
    const { size } = await stat(source)
    await keepFile(folders, name, part => copyWhole(source, part), size)
    return name
  })
}

// Null: the attachment is missing, in the store too.
async function takeBlob<T>(
  blobs: BlobFiles,
  hash: string,
  take: (source: string) => Promise<T>,
): Promise<T | null> {
  const source = blobs.pathOf(hash)
  try {
    return await take(source)
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'ENOENT' || existsSync(source)) throw error
    // Sealed in this moment, it lies elsewhere.
    return blobs.pathOf(hash) !== source ? takeBlob(blobs, hash, take) : null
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
    throw new BackupError(isStoreDamaged(error) ? 'store-damaged' : reason, error)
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
    const packed = await takeBlob(blobs, hash, async source => {
      // Some disks know no second names.
      await link(source, path).catch(() => copyFile(source, path))
      return { name: `attachments/${hash}`, path, isPacked: true }
    })
    if (packed) held.push(packed)
  }
  return held
}
