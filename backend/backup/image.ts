import { createHash } from 'node:crypto'
import { copyFile, link, mkdir, rename, rm, stat } from 'node:fs/promises'
import { join } from 'node:path'
import { Worker } from 'node:worker_threads'
import type { BackupFailureReason } from '../../shared/channels/backup'
import { isDiskFull } from '../errors'
import { randomId } from '../ids'
import { syncFolder } from '../settings/replace-file'
import { BACKUP_VERSION, DATABASE, type ImageManifest, MANIFEST, openBackup } from './manifest'
import { type ArchivePart, readHashed, writeArchive } from './write-archive'

// An image is written from a copy of the database that holds one moment of it, made while the
// program goes on writing, and from the attachments that this copy knows: each has a second name
// meanwhile, so that none can vanish under the archive. The file gets its own name when it was
// read again from its beginning to its end.

export interface ImageOrder {
  // Copied first; or a file that nobody writes to any more.
  database: { live: string } | { closed: string }
  attachments: string
  // Where half-done work lies, readable by its owner only.
  workshop: string
  target: string
  appVersion: string
  now: Date
}

export class BackupError extends Error {
  constructor(
    readonly reason: BackupFailureReason,
    cause: unknown,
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
    const copy = 'live' in database ? join(work, DATABASE) : database.closed
    const hashes = await orFail('unknown', () =>
      checkDatabase('live' in database ? { from: database.live, to: copy } : { to: copy }),
    )
    const blobs = await orFail('attachments-scan-failed', () =>
      holdBlobs(order.attachments, work, hashes),
    )
    await orFail('dest-unwritable', async () => {
      await rm(part, { force: true })
      await writeArchive(part, await partsOf(order, copy, blobs))
      await checkImage(part, blobs.length)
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

// Copies `from` when it is given. Answers the attachments that the database knows, and rejects
// when it is damaged.
export function checkDatabase(workerData: { from?: string; to: string }): Promise<string[]> {
  return new Promise((resolve, reject) => {
    const worker = new Worker(new URL('./database-worker.js', import.meta.url), { workerData })
    worker.unref()
    worker.once('message', (blobs: string[] | null) =>
      blobs ? resolve(blobs) : reject(new Error('The database is damaged')),
    )
    worker.once('error', reject)
    worker.once('exit', () => reject(new Error('The worker ended without an answer')))
  })
}

interface Blob {
  hash: string
  path: string
  size: number
}

// One that is missing is missing in the store too.
export async function holdBlobs(
  folder: string,
  work: string,
  hashes: readonly string[],
): Promise<Blob[]> {
  const held: Blob[] = []
  for (const hash of hashes) {
    const path = join(work, hash)
    const source = join(folder, hash)
    try {
      await link(source, path).catch(error => {
        if (error.code === 'ENOENT') throw error
        // Some disks know no second names.
        return copyFile(source, path)
      })
      held.push({ hash, path, size: (await stat(path)).size })
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== 'ENOENT') throw error
    }
  }
  return held
}

async function partsOf(
  { appVersion, now }: ImageOrder,
  database: string,
  blobs: readonly Blob[],
): Promise<ArchivePart[]> {
  const manifest: ImageManifest = {
    format: 'zelkora-image',
    appVersion,
    createdAt: now.toISOString(),
    database: '',
    damaged: [],
  }
  return [
    {
      name: DATABASE,
      size: (await stat(database)).size,
      content: () =>
        readHashed(database, hash => {
          manifest.database = hash
        }),
    },
    ...blobs.map(({ hash, path, size }) => ({
      name: `attachments/${hash}`,
      isPacked: true,
      size,
      content: () =>
        readHashed(path, actual => {
          if (actual !== hash) manifest.damaged.push(hash)
        }),
    })),
    // Last, for it tells what was found in the others.
    {
      name: MANIFEST,
      content: () => [JSON.stringify({ ...manifest, version: BACKUP_VERSION }, null, 2)],
    },
  ]
}

// What was written is read again from the disk.
async function checkImage(path: string, blobs: number): Promise<void> {
  const backup = await openBackup(path)
  if (backup?.manifest.format !== 'zelkora-image') throw new Error('The archive has no manifest')
  const { archive, manifest } = backup
  try {
    if (archive.names.length !== blobs + 2) throw new Error('The archive is not whole')
    const damaged = new Set(manifest.damaged)
    for (const name of archive.names) {
      const hash = createHash('sha256')
      for await (const part of await archive.read(name)) hash.update(part)
      const expected = name === DATABASE ? manifest.database : name.split('/')[1]
      if (expected && !damaged.has(expected) && hash.digest('hex') !== expected) {
        throw new Error(`The archive holds another ${name}`)
      }
    }
  } finally {
    archive.close()
  }
}
