import { statfs } from 'node:fs/promises'
import { basename, join } from 'node:path'
import { Worker } from 'node:worker_threads'
import { isDiskFull } from '../errors'
import type { Manifest, OpenBackup } from './manifest'
import { Refusal } from './refusal'

// What takes long, done beside the main thread.

export interface PackedFile {
  name: string
  path: string
  // Gains nothing by being packed again.
  isPacked?: boolean
}

// Copies the database as it stands at one moment, while the program goes on writing to it.
// Answers the attachments that it knows.
export function copyDatabase(from: string, to: string): Promise<string[]> {
  return soundOnly(run({ job: 'copy', from, to }))
}

// Rejects when the closed database is damaged. Answers the attachments that it knows.
export function checkDatabase(path: string): Promise<string[]> {
  return soundOnly(run({ job: 'check', path }))
}

// Writes a new archive and reads it again. Half of one stays after a failure.
export function packArchive(
  target: string,
  files: readonly PackedFile[],
  manifest: Omit<Manifest, 'files'>,
): Promise<void> {
  return run({ job: 'pack', target, files, manifest })
}

// Writes entries of an archive into `folder`, without their folders. Rejects when one is not what it was when it was
// packed.
export async function unpackFiles(
  { archive, manifest, path }: OpenBackup,
  folder: string,
  names: readonly string[],
): Promise<void> {
  const files = names.map(name => ({ name, path: join(folder, basename(name)) }))
  await requireSpace(
    folder,
    files.reduce((sum, { name }) => sum + archive.sizeOf(name), 0),
  )
  let hashes: Map<string, string>
  try {
    hashes = await run({ job: 'unpack', archive: path, files })
  } catch (error) {
    throw isDiskFull(error) ? error : new Refusal('backupRestore.damaged', {}, error)
  }
  if (files.some(({ name }) => hashes.get(name) !== manifest.files[name])) {
    throw new Refusal('backupRestore.damaged')
  }
}

async function soundOnly(work: Promise<string[] | null>): Promise<string[]> {
  const blobs = await work
  if (!blobs) throw new Error('The database is damaged')
  return blobs
}

function run<Answer>(workerData: object): Promise<Answer> {
  return new Promise((resolve, reject) => {
    const worker = new Worker(new URL('./archive-worker.js', import.meta.url), { workerData })
    worker.unref()
    worker.once('message', resolve)
    worker.once('error', reject)
    worker.once('exit', () => reject(new Error('The worker ended without an answer')))
  })
}

async function requireSpace(folder: string, bytes: number): Promise<void> {
  const { bavail, bsize } = await statfs(folder)
  // The program itself goes on writing.
  const needed = bytes + 64 * 1024 * 1024
  if (bavail * bsize < needed) {
    throw new Refusal('backupRestore.noSpace', { size: Math.ceil(needed / 1024 / 1024) })
  }
}
