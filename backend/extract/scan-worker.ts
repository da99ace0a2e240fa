import { fstatSync, readSync } from 'node:fs'
import { parentPort, workerData } from 'node:worker_threads'
import { DamagedContent, readRange, type SealedContent } from '../blobs/sealed'
import { Findings } from './findings'
import { byteOrderMark, Counter, EncodingGuess, enoughRecords, recordTokens } from './profile'
import type { Findings as Found, Profile, ProfileJob, ScanJob } from './scan-file'
import { type FileScan, HeadScan, RecordScan, RecordTooLong, WindowScan } from './scans'

// Reads one file beside the main thread, piece by piece. Whoever wants it to stop ends the
// worker, whatever it is doing.

const PIECE_BYTES = 4 * 1024 * 1024
const PROFILED_BYTES = 64 * 1024 * 1024
const PROGRESS_MS = 250
// Longer than the text around a match, and than what begins a record.
const OVERLAP_BYTES = 16 * 1024
// Its end is looked at again before the findings become a page.
const TAIL_BYTES = 4096

const { fd, job, sealed } = workerData as {
  fd: number
  sealed: SealedContent | null
  job: ProfileJob | ScanJob
}
const before = fstatSync(fd)
const size = sealed?.size ?? before.size

// A file that grows is read to where it ended when the reading began, one that shrinks to its
// new end. `take` gets each piece, and answers from which place on it needs it again: the next
// one begins with that.
function readPieces(
  limit: number,
  take: (bytes: string, isLast: boolean, fresh: Buffer) => number | null,
  counts = () => ({}),
): number {
  let buffer = Buffer.allocUnsafe(Math.min(limit, PIECE_BYTES) + OVERLAP_BYTES)
  let kept = 0
  let scannedBytes = 0
  // Says at once how much there is to read.
  let toldAt = Number.NEGATIVE_INFINITY
  for (let isLast = false; !isLast; ) {
    if (performance.now() - toldAt >= PROGRESS_MS) {
      toldAt = performance.now()
      parentPort?.postMessage({ kind: 'progress', scannedBytes, totalBytes: limit, ...counts() })
    }
    const wanted = Math.min(PIECE_BYTES, limit - scannedBytes)
    if (buffer.length < kept + wanted) {
      buffer = Buffer.concat([buffer.subarray(0, kept)], 2 * kept + wanted)
    }
    const length = wanted && readInto(buffer, kept, wanted, scannedBytes)
    scannedBytes += length
    isLast = length === 0 || scannedBytes === limit
    const end = kept + length
    const neededFrom = take(buffer.toString('latin1', 0, end), isLast, buffer.subarray(kept, end))
    // Enough was seen.
    if (neededFrom === null) return scannedBytes
    buffer.copyWithin(0, neededFrom, end)
    kept = end - neededFrom
  }
  return scannedBytes
}

function readInto(buffer: Buffer, at: number, length: number, position: number): number {
  if (!sealed) return readSync(fd, buffer, at, length, position)
  return readRange(fd, sealed, position, position + length).copy(buffer, at)
}

function profile(): Profile {
  // From the first piece on, and there is always one.
  let guess!: EncodingGuess
  let counters: Counter[] = []
  let base = 0
  const sampledBytes = readPieces(Math.min(size, PROFILED_BYTES), (bytes, _, fresh) => {
    const isFirst = counters.length === 0
    if (isFirst) guess = new EncodingGuess(byteOrderMark(bytes).encoding)
    guess.push(fresh)
    if (isFirst) {
      const tokens = ['\n', ...recordTokens(bytes, guess.encoding)]
      counters = tokens.map(token => new Counter(token, guess.encoding))
    }
    for (const counter of counters) counter.push(bytes, base)
    const near = Math.max(0, bytes.length - OVERLAP_BYTES)
    const neededFrom = near - (near % 2)
    base += neededFrom
    return neededFrom
  })
  const [lines, ...records] = counters
  const newlineCount = lines?.count ?? 0
  return {
    totalBytes: size,
    sampledBytes,
    encoding: guess.encoding,
    singleLine: newlineCount === 0,
    newlineCount,
    recordCandidates: records.filter(enoughRecords).map(({ token, count }) => ({ token, count })),
  }
}

function scan(job: ScanJob): Found {
  const findings = new Findings(job)
  const isHead = job.query === '' && job.mode === 'windows'
  const limit = isHead ? Math.min(size, job.pageBytes + TAIL_BYTES) : size
  const Scan = isHead ? HeadScan : job.mode === 'records' ? RecordScan : WindowScan
  let run = null as FileScan | null
  let tail = ''
  const readBytes = readPieces(
    limit,
    (bytes, isLast) => {
      run ??= new Scan(job, findings, byteOrderMark(bytes).length)
      tail = bytes.slice(-TAIL_BYTES)
      const neededFrom = run.push(bytes, isLast)
      // The first records fill the page: the rest of the file has nothing to add.
      return job.query === '' && findings.isFull ? null : neededFrom
    },
    () => ({ matches: run?.matches ?? 0, written: findings.written }),
  )

  const after = fstatSync(fd)
  const { matches, totalRecords, firstMatchedRecordBytes } = run!
  const { written, truncated, replacedChars, preview, text } = findings
  return {
    stats: {
      // Without a query nothing matches, unless no record at all is small enough for a page.
      matches: job.query === '' && written > 0 ? 0 : matches,
      written,
      truncated: truncated || limit < size,
      replacedChars,
      fileChangedDuringScan: after.size !== before.size || after.mtimeMs !== before.mtimeMs,
      ...(job.mode === 'records' && { totalRecords, firstMatchedRecordBytes }),
    },
    preview,
    text,
    source: { size: after.size, changedAt: after.mtimeMs, readBytes, tail },
  }
}

try {
  const result = job.kind === 'profile' ? profile() : scan(job)
  parentPort?.postMessage({ kind: 'done', result })
} catch (error) {
  // The disk, or the server that the file lies on, doesn't give it any more.
  const isUnreadable =
    error instanceof DamagedContent || (error instanceof Error && 'syscall' in error)
  if (!isUnreadable && !(error instanceof RecordTooLong)) throw error
  const reason = isUnreadable ? 'unreadable' : 'record-too-long'
  parentPort?.postMessage({ kind: 'failed', reason })
}
