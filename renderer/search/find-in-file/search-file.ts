/*
 * Runs a search in the open file, cancels it, or makes a page of its findings, and writes the
 * outcome to the extract store. runSearch and makePage answer a text for the caller to show, or
 * null. Both keep the session id from before the wait and compare it with the store's afterwards,
 * as the session may have changed. makePage needs the result that an earlier runSearch left in the
 * store.
 */
import type { ExtractQuery, ExtractStats } from '../../../shared/channels/extract'
import { localeTag } from '../../../shared/translate'
import { formatFileSize } from '../../items'
import { workspacePorts } from '../../shell'
import {
  invoke,
  localizeIpcError,
  readCachedLocale,
  translateCached as t,
  useToastStore,
} from '../../ui'
import { useExtractStore } from './extract-store'

const store = useExtractStore.getState

export function formatCount(n: number): string {
  return n.toLocaleString(localeTag(readCachedLocale() ?? 'ru'))
}

// After these the user may simply search again.
const EXTRACT_RETRYABLE_REASONS: ReadonlySet<string> = new Set(['cancelled', 'record-too-long'])

/**
 * Counts the searches begun, so that each can tell whether a later one has started.
 */
let newestRun = 0

// Answers what the user is told when nothing came of it. Null: there is nothing to tell, or a
// newer search has taken its place.
export async function runSearch(query: ExtractQuery): Promise<string | null> {
  const { sessionId, startRun } = store()
  if (!sessionId) return null
  newestRun += 1
  const own = newestRun
  // Asked after the wait. If search 1 answers when search 2 has begun, own is 1 and newestRun is
  // 2, so the late answer is dropped.
  const isCurrent = () => own === newestRun && store().sessionId === sessionId
  startRun()
  try {
    const answer = await invoke('extract:run', { sessionId, query })
    if (!isCurrent()) return null
    if (!('failed' in answer)) {
      if (answer.stats.written > 0) {
        store().scanned(sessionId, answer)
        return null
      }
      store().setPhase('ready')
      return emptyText(query, answer.stats)
    }
    const { failed, message } = answer
    // For these the phase goes back to ready and the caller gets the message. Other failures go to
    // the store's closed, and the caller gets null.
    if (failed === 'stale-session' || EXTRACT_RETRYABLE_REASONS.has(failed)) {
      store().setPhase('ready')
      return message
    }
    store().closed(sessionId, failed, message)
  } catch (error) {
    // The failure of a replaced search must not touch the phase of the newer one.
    if (!isCurrent()) return null
    store().setPhase('ready')
    return localizeIpcError(error, t('extract.openFailed'))
  }
  return null
}

// The search answers for itself.
export function cancelSearch(): void {
  const { sessionId } = store()
  if (sessionId) invoke('extract:cancel', { sessionId }).catch(() => {})
}

/**
 * Called only when nothing was written. With 3 matches it tells the size of the first matched
 * record; with none among 500 records it tells the 500.
 */
function emptyText({ mode, delimiter = '' }: ExtractQuery, stats: ExtractStats): string {
  const { matches, totalRecords = 0, firstMatchedRecordBytes = 0 } = stats
  if (mode === 'records' && totalRecords === 0) return t('extract.noDelimiter', { delimiter })
  if (matches > 0) return t('extract.nothingFit', { size: formatFileSize(firstMatchedRecordBytes) })
  if (mode === 'windows') return t('extract.noMatches')
  return t('extract.noMatchesRecords', { total: formatCount(totalRecords) })
}

// The same for the page of what was found. Its tab opens when it is there.
export async function makePage({
  mode,
  plain,
}: Pick<ExtractQuery, 'mode' | 'plain'>): Promise<string | null> {
  const { sessionId, result, reset } = store()
  if (!sessionId || !result) return null
  const toast = useToastStore.getState().push
  try {
    const answer = await invoke('extract:to-page', { sessionId, runId: result.runId })
    if ('failed' in answer) {
      const { failed, message } = answer
      // The message would be about a file that is no longer the open one.
      if (store().sessionId !== sessionId) return null
      if (failed === 'locked' || failed === 'vault-locked') {
        store().closed(sessionId, failed, message)
      } else if (failed === 'stale-session' || failed === 'source-changed') {
        store().setPhase('ready')
      }
      return message
    }
    // The user may have opened another file meanwhile.
    if (store().sessionId === sessionId) reset()
    await workspacePorts.openNoteEditor(answer.itemId)
    toast(successText(mode, plain, answer.stats))
  } catch (error) {
    // The session may be reset by now, and its form gone with it, so this failure is told in a
    // toast and not in the answer.
    toast(localizeIpcError(error, t('extract.pageFailed')), 'error')
  }
  return null
}

function successText(mode: ExtractQuery['mode'], plain: boolean, stats: ExtractStats): string {
  const counts = { written: formatCount(stats.written), matches: formatCount(stats.matches) }
  const { replacedChars, fileChangedDuringScan } = stats
  const found = mode === 'records' ? 'extract.successToast' : 'extract.successToastWindows'
  return [
    // Without a word nothing was sought.
    t(stats.matches === 0 ? 'extract.headOfFile' : found, counts),
    ...(plain && replacedChars > 0
      ? [t('extract.replacedSuffix', { count: formatCount(replacedChars) })]
      : []),
    ...(plain && fileChangedDuringScan ? [t('extract.fileChangedSuffix')] : []),
  ].join(' · ')
}
