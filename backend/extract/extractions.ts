/*
 * Keeps one session for each page that looks into a file. Opening starts a profile scan in the
 * background, which finds the encoding; a search waits for that, scans the file and keeps its
 * findings; these can then be made into a page, which ends the session. Much can happen while a
 * method waits, so sessions are looked up again by page and id before they are ended or used for a
 * page. Stopping goes through abort signals.
 */
import type {
  ExtractFailure,
  ExtractQuery,
  ExtractResult,
  ExtractStats,
} from '../../shared/channels/extract'
import { EXTRACT_WINDOW_CHARS, MAX_EDIT_TEXT_BYTES } from '../../shared/limits'
import { type MessageKey, type MessageParams, t } from '../../shared/translate'
import type { Basis } from '../basis'
import { UserError } from '../errors'
import type { ContentNeeds } from '../files/hand-out'
import { randomId } from '../ids'
import type { StoreFollower } from '../store/follower'
import type { Encoding } from './encodings'
import { compareWithScan, createFindingsPage } from './findings-page'
import { type Findings, ScanFailure, type ScanJob, scanFile } from './scan-file'
import { itemsWithFile, openSource } from './source'

const MIB = 1024 * 1024
const MAX_RECORD_BYTES = 64 * MIB
// Beside the findings there can be the names of file and query.
const HEADER_BYTES = 32 * 1024

interface Session {
  id: string
  fileId: string
  fileName: string
  profiling: AbortController
  /**
   * A promise, so that a search can be asked for before the profile is done.
   */
  encoding: Promise<Encoding>
  // The newest scan, and what it found.
  scanning: AbortController | null
  /**
   * Null from the beginning of a search until it succeeds.
   */
  found: Found | null
}

interface Found {
  runId: string
  query: ExtractQuery
  findings: Findings
  // Of a stored copy.
  hash: string | null
}

// Each loaded page has one file at a time that it looks into.
export class Extractions implements StoreFollower {
  /**
   * By page id.
   */
  private readonly sessions = new Map<string, Session>()

  constructor(private readonly context: ContentNeeds) {}

  cutOff(): void {
    for (const pageId of [...this.sessions.keys()]) this.end(pageId)
  }

  async open(pageId: string, fileId: string): Promise<{ sessionId: string }> {
    const { context } = this
    // Opened before the old session ends: if this throws, the page keeps what it had.
    const { content, file } = await openSource(context, fileId)
    this.end(pageId)
    const id = randomId(16)
    const profiling = new AbortController()
    const profile = scanFile(content, { kind: 'profile' }, profiling.signal, progress => {
      const { scannedBytes, totalBytes } = progress
      context.emit('extract:profile-progress', { sessionId: id, scannedBytes, totalBytes })
    })
    const encoding = profile.then(found => found.encoding)
    this.sessions.set(pageId, {
      id,
      fileId,
      fileName: file.name,
      profiling,
      encoding,
      scanning: null,
      found: null,
    })
    profile.then(
      found => {
        // The page is told of two encodings only, so UTF-16 is shown as utf-8. The session keeps
        // the real one, which `auto` uses.
        const shown = found.encoding === 'windows-1251' ? 'windows-1251' : 'utf-8'
        context.emit('extract:profile', { sessionId: id, profile: { ...found, encoding: shown } })
      },
      error => {
        // The session was ended on purpose, so there is nothing to tell.
        if (profiling.signal.aborted) return
        if (!(error instanceof ScanFailure)) context.log.error('extract', error)
        // Also aborts a search that still waits for the encoding, which then answers `cancelled`.
        // A newer session of the page is left alone.
        if (this.find(pageId, id)) this.end(pageId)
        const { failed: reason, message } = failure(context, 'unreadable', 'extract.unreadable', {
          name: file.name,
        })
        context.emit('extract:closed', { sessionId: id, reason, message })
      },
    )
    // Whoever waits for the encoding is told by the session's end.
    encoding.catch(() => {})
    return { sessionId: id }
  }

  async run(
    pageId: string,
    sessionId: string,
    query: ExtractQuery,
  ): Promise<ExtractResult | ExtractFailure> {
    const { context } = this
    const session = this.find(pageId, sessionId)
    if (!session) return failure(context, 'stale-session', 'extract.stale')
    const { fileId, fileName } = session
    session.scanning?.abort()
    // From here on the former run can no longer be made into a page, even if this one fails.
    session.found = null
    const scanning = new AbortController()
    session.scanning = scanning
    const runId = randomId(12)
    try {
      const job = toJob(context, query, await session.encoding)
      // Opened anew for each search, so a file that has gone since is noticed here.
      const { content, file } = await openSource(context, fileId)
      const findings = await scanFile(content, job, scanning.signal, progress => {
        const { matches = 0, written = 0, scannedBytes, totalBytes } = progress
        const counts = { scannedBytes, totalBytes, matches, written }
        context.emit('extract:run-progress', { sessionId, runId, ...counts })
      })
      // The hash comes from the same opening as the scanned content, so `stateOf` compares with
      // what was really searched.
      session.found = { runId, query, findings, hash: file.hash }
      return { runId, stats: findings.stats, preview: findings.preview }
    } catch (error) {
      // Comes first, because a scan that was stopped may end in any error. The signal is set by
      // the next search, by `cancel` and by `end`.
      if (scanning.signal.aborted) return failure(context, 'cancelled', 'extract.stopped')
      // The file itself is readable, so the session stays and another query can be tried.
      if (error instanceof ScanFailure && error.reason === 'record-too-long') {
        return failure(context, error.reason, 'extract.recordTooLong')
      }
      // These two mean that the file cannot be read, and the session ends. Anything else is
      // unexpected and goes on to the caller.
      const isGone = error instanceof UserError || error instanceof ScanFailure
      if (!isGone) throw error
      if (this.find(pageId, sessionId)) this.end(pageId)
      return error instanceof UserError
        ? failure(context, 'unreadable', error.key, error.params)
        : failure(context, 'unreadable', 'extract.unreadable', { name: fileName })
    }
  }

  /**
   * Stops the search alone. The session stays open for the next one, unlike with `close`.
   */
  cancel(pageId: string, sessionId: string): void {
    this.find(pageId, sessionId)?.scanning?.abort()
  }

  async toPage(
    pageId: string,
    sessionId: string,
    runId: string,
  ): Promise<{ itemId: string; stats: ExtractStats } | ExtractFailure> {
    const { context } = this
    const session = this.find(pageId, sessionId)
    const found = session?.found
    if (!session || found?.runId !== runId) {
      return failure(context, 'stale-session', 'extract.stale')
    }
    const { findings, query } = found
    const state = await this.stateOf(session.fileId, found)
    // The page may have been made meanwhile, or another search begun.
    if (this.find(pageId, sessionId)?.found !== found) {
      return failure(context, 'stale-session', 'extract.stale')
    }
    const owners = itemsWithFile(context, session.fileId)
    // One unlocked page with the file is enough. The refusal for a lock comes when all of them are
    // locked.
    const owner = owners.find(item => !item.locked)
    if (owners.length > 0 && !owner) {
      this.end(pageId)
      return failure(context, 'locked', 'refusal.pageLockedRetry')
    }
    if (!owner || state === 'changed')
      return failure(context, 'source-changed', 'extract.sourceChanged')
    // Nothing is awaited between the check above and `end`, so of two requests at once the second
    // finds no session and makes no second page.
    const itemId = createFindingsPage(context, owner, session.fileName, query, findings)
    this.end(pageId)
    const { stats } = findings
    return { itemId, stats: state === 'grown' ? { ...stats, fileChangedDuringScan: true } : stats }
  }

  close(pageId: string, sessionId: string): void {
    if (this.find(pageId, sessionId)) this.end(pageId)
  }

  // Without a word to the page.
  end(pageId: string): void {
    const session = this.sessions.get(pageId)
    session?.profiling.abort()
    session?.scanning?.abort()
    this.sessions.delete(pageId)
  }

  private find(pageId: string, sessionId: string): Session | undefined {
    const session = this.sessions.get(pageId)
    return session?.id === sessionId ? session : undefined
  }

  /**
   * Tells whether the findings still fit the file. A stored copy is judged by its hash, a file
   * without one is compared with what the scan noted.
   */
  private async stateOf(fileId: string, { findings, hash }: Found) {
    try {
      const { content, file } = await openSource(this.context, fileId)
      try {
        // A copy is what it is, whatever the store does with its file.
        if (file.hash) return file.hash === hash ? 'same' : 'changed'
        return await compareWithScan(content.file, findings.source)
      } finally {
        await content.close()
      }
    } catch {
      // A file that cannot be opened or compared counts as changed.
      return 'changed'
    }
  }
}

function toJob({ settings }: Basis, query: ExtractQuery, found: Encoding): ScanJob {
  const { mode, plain, encoding, delimiter, caseSensitive } = query
  // Apart from this case the query is taken with its spaces: ` ошибка` needs the space before the
  // word.
  const allWords = mode === 'records' && query.allWords
  // A plain page of records joins them with nothing between, as they stood in the file. A page
  // that is not plain gets 32 KiB less for findings, which leaves room for its header.
  return {
    kind: 'scan',
    mode,
    delimiter,
    caseSensitive,
    allWords,
    query: allWords ? query.query.trim() : query.query,
    encoding: encoding === 'auto' ? found : encoding,
    windowChars: EXTRACT_WINDOW_CHARS,
    recordBytes: MAX_RECORD_BYTES,
    pageBytes: plain ? MAX_EDIT_TEXT_BYTES : MAX_EDIT_TEXT_BYTES - HEADER_BYTES,
    separator: mode === 'records' && plain ? '' : '\n\n',
    offsetLine: plain ? null : t(settings.get().uiLocale, 'extract.pageOffset'),
  }
}

function failure(
  { settings }: Basis,
  failed: ExtractFailure['failed'],
  text: MessageKey,
  params?: MessageParams,
): ExtractFailure {
  // Put into words at once, in the language set at this moment.
  return { failed, message: t(settings.get().uiLocale, text, params) }
}
