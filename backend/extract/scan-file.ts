import type { ExtractFragment, ExtractProfile, ExtractStats } from '../../shared/channels/extract'
import type { BlobContent } from '../blobs/blob-content'
import { startThread } from '../threads/start-thread'
import type { Encoding } from './encodings'

export interface ProfileJob {
  kind: 'profile'
}
export type Profile = Omit<ExtractProfile, 'encoding'> & { encoding: Encoding }

export interface ScanJob {
  kind: 'scan'
  mode: 'windows' | 'records'
  query: string
  caseSensitive: boolean
  allWords: boolean
  delimiter?: string | undefined
  encoding: Encoding
  windowChars: number
  // The longest record, and the longest text of all findings.
  recordBytes: number
  pageBytes: number
  // Between two fragments, and before each of them ("{offset}" in it is its place); null: none.
  separator: string
  offsetLine: string | null
}

export interface Findings {
  stats: ExtractStats
  preview: ExtractFragment[]
  text: string
  // The file as it was when the scan had ended.
  source: { size: number; changedAt: number; readBytes: number; tail: string }
}

export interface ScanProgress {
  scannedBytes: number
  totalBytes: number
  matches?: number
  written?: number
}

export class ScanFailure extends Error {
  constructor(readonly reason: 'record-too-long' | 'unreadable') {
    super(reason)
  }
}

type Message =
  | ({ kind: 'progress' } & ScanProgress)
  | { kind: 'done'; result: never }
  | { kind: 'failed'; reason: ScanFailure['reason'] }

// Reads the file in a thread of its own, and closes it. A scan that is stopped rejects at once
// with the signal's reason.
export function scanFile(
  content: BlobContent,
  job: ProfileJob,
  signal: AbortSignal,
  onProgress: (progress: ScanProgress) => void,
): Promise<Profile>
export function scanFile(
  content: BlobContent,
  job: ScanJob,
  signal: AbortSignal,
  onProgress: (progress: ScanProgress) => void,
): Promise<Findings>
export function scanFile(
  content: BlobContent,
  job: ProfileJob | ScanJob,
  signal: AbortSignal,
  onProgress: (progress: ScanProgress) => void,
): Promise<unknown> {
  return new Promise((resolve, reject) => {
    const worker = startThread('scan-worker', { workerData: { ...content.forWorker, job } })
    const stop = () => {
      reject(signal.reason)
      void worker.terminate()
    }
    if (signal.aborted) stop()
    let isDone = false
    signal.addEventListener('abort', stop, { once: true })
    worker.on('message', (message: Message) => {
      if (signal.aborted) return
      if (message.kind === 'progress') onProgress(message)
      else if (message.kind === 'failed') reject(new ScanFailure(message.reason))
      else {
        isDone = true
        // Its last progress is still on its way to the page.
        setImmediate(resolve, message.result)
      }
    })
    worker.once('error', reject)
    worker.once('exit', () => {
      signal.removeEventListener('abort', stop)
      if (!isDone) reject(new Error('The worker ended without a result'))
      void content.close()
    })
  })
}
