import { Worker } from 'node:worker_threads'
import type { Manifest } from './manifest'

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
