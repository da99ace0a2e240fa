import { basename, dirname, join } from 'node:path'
import type { Worker } from 'node:worker_threads'
import type { SealedContent } from '../blobs/sealed'
import { hasSpace, leaveSpace, RESERVE_BYTES } from '../disk/disk-space'
import { stat } from '../disk/own-files'
import { isDiskFull } from '../errors'
import { type DatabaseFile, forWorker, type WorkerDatabase } from '../store/connect'
import { StoreError } from '../store/open'
import { startThread } from '../threads/start-thread'
import type { Manifest, OpenBackup } from './manifest'
import { Refusal } from './refusal'

// What takes long, done beside the main thread.

export type ArchiveJob =
  | { job: 'copy'; from: WorkerDatabase; to: string }
  | { job: 'recode'; from: WorkerDatabase; to: WorkerDatabase }
  | ({ job: 'check' } & WorkerDatabase)
  | {
      job: 'pack'
      target: string
      files: readonly PackedFile[]
      manifest: Omit<Manifest, 'files'>
    }
  | { job: 'unpack'; archive: string; files: readonly { name: string; path: string }[] }

export interface PackedFile {
  name: string
  path: string
  // Gains nothing by being packed again.
  isPacked?: boolean
  // How an attachment is read that is to be packed in the clear.
  sealed?: SealedContent
}

// Copies the database as it stands at one moment, while the program goes on writing to it.
// Answers the attachments that it knows.
export async function copyDatabase(from: DatabaseFile, to: string): Promise<string[]> {
  await leaveSpace(dirname(to), (await stat(from.path)).size)
  return soundOnly(from, run({ job: 'copy', from: forWorker(from), to }))
}

// The same into a database with another key.
export async function recodeDatabase(from: DatabaseFile, to: DatabaseFile): Promise<void> {
  await leaveSpace(dirname(to.path), 2 * (await stat(from.path)).size)
  await soundOnly(from, run({ job: 'recode', from: forWorker(from), to: forWorker(to) }))
}

// Rejects when the closed database is damaged. Answers the attachments that it knows.
export function checkDatabase(file: DatabaseFile): Promise<string[]> {
  return soundOnly(file, run({ job: 'check', ...forWorker(file) }))
}

// Writes a new archive and reads it again. Half of one stays after a failure.
export async function packArchive(
  target: string,
  files: readonly PackedFile[],
  manifest: Omit<Manifest, 'files'>,
): Promise<void> {
  const sizes = files.map(async ({ path, isPacked }) => {
    const { size } = await stat(path)
    return isPacked ? size : size / USUAL_SHRINKING
  })
  await leaveSpace(
    dirname(target),
    (await Promise.all(sizes)).reduce((sum, size) => sum + size, 0),
  )
  return run({ job: 'pack', target, files, manifest })
}

// Writes entries of an archive into `folder`, without their folders. Rejects when one is not
// what it was when it was packed.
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

async function soundOnly(
  { path }: DatabaseFile,
  work: Promise<string[] | null>,
): Promise<string[]> {
  const blobs = await work
  if (!blobs) throw new StoreError('damaged', path)
  return blobs
}

// Whoever waits for it gets an error.
export function endArchiveWork(): void {
  for (const worker of running) void worker.terminate()
  running.clear()
}

const running = new Set<Worker>()

function run<Answer>(workerData: ArchiveJob): Promise<Answer> {
  return new Promise((resolve, reject) => {
    const worker = startThread('archive-worker', { workerData })
    running.add(worker)
    worker.once('message', resolve)
    worker.once('error', reject)
    worker.once('exit', () => {
      running.delete(worker)
      reject(Object.assign(new Error('The worker ended without an answer'), { code: 'ENDED' }))
    })
  })
}

const MEGABYTE = 1024 * 1024
const USUAL_SHRINKING = 2

async function requireSpace(folder: string, bytes: number): Promise<void> {
  if (await hasSpace(folder, bytes)) return
  const size = Math.ceil((bytes + RESERVE_BYTES) / MEGABYTE)
  throw new Refusal('backupRestore.noSpace', { size })
}
