// @vitest-environment jsdom
import { act, createElement } from 'react'
import { createRoot } from 'react-dom/client'
import { beforeEach, expect, it, vi } from 'vitest'
import type { ExtractQuery, ExtractResult } from '../../../shared/channels/extract'
import { connectPage } from '../../shell/testing'
import { invoke, pointAnchorRect, useToastStore } from '../../ui'
import { useExtractStore } from './extract-store'
import { followExtraction } from './follow-extraction'
import { closeFindInFile, openFindInFile, replaceSession } from './open-find-in-file'
import { makePage, runSearch } from './search-file'
import { FileSearch } from './search-form'

// Tells React that `act` is in use here; without it React warns.
vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)

/**
 * A function, so each `store()` reads the state of that moment and not an old snapshot.
 */
const store = useExtractStore.getState
const anchor = pointAnchorRect(10, 10)
const query = (text: string): ExtractQuery => ({
  query: text,
  caseSensitive: false,
  allWords: false,
  mode: 'windows',
  encoding: 'auto',
  plain: true,
})
const found = (runId: string): ExtractResult => ({
  runId,
  stats: {
    matches: 1,
    written: 1,
    truncated: false,
    replacedChars: 0,
    fileChangedDuringScan: false,
  },
  preview: [{ offset: 0, text: runId, clipped: false }],
})
const profile = {
  totalBytes: 9,
  sampledBytes: 9,
  encoding: 'utf-8',
  singleLine: true,
  newlineCount: 0,
  recordCandidates: [],
} as const

let page: ReturnType<typeof connectPage>
/**
 * Resolvers of the searches in the order they were started. A test decides when and how each one
 * ends.
 */
let runs: ((answer: unknown) => void)[]
beforeEach(() => {
  store().reset()
  runs = []
  let sessions = 0
  // `extract:open` hands out `s1`, `s2` and so on, counted anew for each test. A search hangs
  // until its resolver is called, and other channels answer undefined.
  page = connectPage(channel => {
    if (channel === 'extract:run') return new Promise(resolve => runs.push(resolve))
    if (channel !== 'extract:open') return undefined
    sessions += 1
    return { sessionId: `s${sessions}` }
  })
})

async function open(fileId: string): Promise<void> {
  await openFindInFile(invoke, fileId, `${fileId}.log`, anchor, 'не вышло')
}
/**
 * Brings the session to `ready` by hand, as the connected page sends no profile.
 */
async function openReady(fileId: string): Promise<void> {
  await open(fileId)
  store().profileReady(store().sessionId ?? '', { ...profile, recordCandidates: [] })
}

it('shows what the newest of two searches found', async () => {
  await openReady('a')
  const first = runSearch(query('один'))
  const second = runSearch(query('два'))
  // The first search ends as cancelled after the second has begun. It yields null and must not
  // move the phase, which already belongs to the second.
  runs[0]?.({ failed: 'cancelled', message: 'Поиск остановлен' })
  expect(await first).toBeNull()
  expect(store().phase).toBe('scanning')
  runs[1]?.(found('r2'))
  await second
  expect(store()).toMatchObject({ phase: 'scanned', result: { runId: 'r2' } })

  // A failure that isn't a cancellation gives its message back to the caller, and the phase
  // returns to `ready`.
  const third = runSearch(query('три'))
  runs[2]?.({ failed: 'stale-session', message: 'Поиск устарел' })
  expect(await third).toBe('Поиск устарел')
  expect(store().phase).toBe('ready')
})

it('leaves the bar to the search that runs', async () => {
  const stop = followExtraction()
  // Calls the listener that `followExtraction` has set up, as an incoming event would.
  const tell = (runId: string, matches: number) =>
    page.listeners.get('extract:run-progress')?.({
      ...{
        sessionId: store().sessionId,
        runId,
        scannedBytes: 5,
        totalBytes: 9,
        matches,
        written: 0,
      },
    } as never)
  await openReady('a')
  void runSearch(query('один'))
  tell('r1', 1)
  void runSearch(query('два'))
  // `r1` reported before the second start, so it is stale now and the bar stays at 0 of 0. `r2` is
  // the first new id and takes the bar; `r3` comes too late for that, which leaves 3 matches and
  // not 4.
  tell('r1', 2)
  expect(store().progress).toEqual({ scanned: 0, total: 0 })
  tell('r2', 3)
  tell('r3', 4)
  expect(store().progress).toEqual({ scanned: 5, total: 9, matches: 3, written: 0 })
  stop()
})

it('asks before another file takes the place of a running search', async () => {
  await openReady('a')
  // No search runs in `a`, so `b` takes its place without a question.
  await openReady('b')
  expect(store()).toMatchObject({ fileId: 'b', conflict: null })
  void runSearch(query('один'))
  await open('c')
  expect(store()).toMatchObject({ fileId: 'b', phase: 'scanning', conflict: { withName: 'b.log' } })
  // Closing while the question is up turns the new file down: the search in `b` goes on.
  closeFindInFile(invoke)
  expect(store()).toMatchObject({ fileId: 'b', phase: 'scanning', conflict: null })
  await open('c')
  // The waiting file opens and has no profile yet, hence `profiling`. `s1` was closed when `b`
  // took its place and `s2` is closed here, while `s3` stays open.
  await replaceSession(invoke)
  expect(store()).toMatchObject({ fileId: 'c', phase: 'profiling', conflict: null })
  const closed = page.sent.filter(({ channel }) => channel === 'extract:close')
  expect(closed.map(({ payload }) => payload)).toEqual([{ sessionId: 's1' }, { sessionId: 's2' }])
})

it('tells of no matches when nothing was sought', async () => {
  await openReady('a')
  // With an empty query something can be written without a single match, here 5 against 0. The
  // toast must then speak of the start of the file and not of matches.
  const head = { ...found('r1').stats, matches: 0, written: 5 }
  store().scanned('s1', { ...found('r1'), stats: head })
  page = connectPage(() => ({ itemId: 'n_1', stats: head }))
  await makePage(query(''))
  expect(useToastStore.getState().toasts.at(-1)?.message).toBe('Начало файла')
})

it('tells why a file can’t be opened', async () => {
  page = connectPage(() => Promise.reject(new Error('Файл не найден: a.log')))
  await open('a')
  // Polled, so the test doesn't depend on the toast being there the moment `open` resolves.
  await expect
    .poll(() => useToastStore.getState().toasts.at(-1)?.message)
    .toBe('Файл не найден: a.log')
  expect(store().phase).toBe('closed')
})

it('takes what is typed while a file is being read, except for another field', async () => {
  await open('a')
  const root = createRoot(document.body.appendChild(document.createElement('div')))
  await act(async () => root.render(createElement(FileSearch, { isShown: false })))
  // `dispatchEvent` returns false once a listener has called `preventDefault` on a cancelable
  // event, so the negation is true when the form took the key.
  const isTaken = (target: Element) =>
    !target.dispatchEvent(
      new KeyboardEvent('keydown', { key: 'п', bubbles: true, cancelable: true }),
    )
  const password = document.body.appendChild(document.createElement('input'))
  await act(async () => {
    // A key typed into another field stays there. One that lands on the body is taken, although
    // the form is hidden while the file is read.
    expect(isTaken(password)).toBe(false)
    expect(isTaken(document.body)).toBe(true)
  })
  // Unmounting inside `act` runs the cleanup of the effects before the page is emptied.
  await act(async () => root.unmount())
  document.body.replaceChildren()
})
