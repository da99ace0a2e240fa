/*
 * Checks which tab layout a page load gets back and which saves count. Each test has a home
 * directory of its own, and another `SessionTabs` on the same directory plays the next start, as
 * the two share nothing but the files. A page first takes the layout, and its saves are then
 * measured against that load. A sender without a `tab` is the program's own window.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, it } from 'vitest'
import type { SessionTabsSnapshot } from '../../shared/app/session-tabs'
import type { Sender } from '../basis'
import { type Home, openHome } from '../home'
import { SessionTabs } from './tabs'

let home: Home
let tabs: SessionTabs

beforeEach(() => {
  home = openHome(mkdtempSync(join(tmpdir(), 'zelkora-tabs-')))
  tabs = new SessionTabs(home, { error: () => {} })
})
afterEach(() => rmSync(home.root, { recursive: true }))

function snapshot(seq: number, ...tabIds: string[]): SessionTabsSnapshot {
  return {
    v: 1,
    savedAt: '2026-01-01T10:00:00.000Z',
    seq,
    tabIds,
    activeTabId: tabIds[0] ?? null,
    splitTabIds: [],
    otherPaneActiveTabId: null,
    focusedPane: 'primary',
    pinnedIds: [],
  }
}

const cold = { mode: 'cold', snapshot: null }
const page = (id: string, tab?: string): Sender => ({ id, page: 'main', ...(tab && { tab }) })
const nextStart = () => new SessionTabs(home, { error: () => {} }).take('next', page('next'))

it('gives the newest layout back, whatever order the saves came in', async () => {
  const own = page('page 1')
  expect(await tabs.take('load 1', own)).toEqual(cold)
  expect(tabs.save(snapshot(2, 'n_two'), own)).toEqual({ outcome: 'stored' })
  // 1 isn't above the 2 that was stored last, so the file keeps "n_two".
  expect(tabs.save(snapshot(1, 'n_one'), own)).toEqual({ outcome: 'stale' })
  // The same load asking again gets what it got.
  expect(await tabs.take('load 1', own)).toEqual(cold)
  expect(await nextStart()).toEqual({ mode: 'restore', snapshot: snapshot(2, 'n_two') })
})

it('counts anew with each page load, and refuses late saves of the one before', async () => {
  await tabs.take('load 1', page('page 1'))
  tabs.save(snapshot(7, 'n_old'), page('page 1'))
  await tabs.take('load 2', page('page 2'))
  // Taking the layout set the count back to 0, so 1 is newer here although the page before had
  // reached 7.
  expect(tabs.save(snapshot(1, 'n_new'), page('page 2'))).toEqual({ outcome: 'stored' })
  // 8 would be high enough, but the layout now belongs to "page 2".
  expect(tabs.save(snapshot(8, 'n_old'), page('page 1'))).toEqual({ outcome: 'stale' })
  expect(await nextStart()).toMatchObject({ snapshot: { tabIds: ['n_new'] } })
})

it('gives each window its own layout back, and the next start that of the program’s own', async () => {
  await tabs.take('load 1', page('page 1'))
  tabs.save(snapshot(1, 'n_own'), page('page 1'))
  // Another browser begins with the same.
  const begun = await tabs.take('load 2', page('page 2', 'tab'))
  expect(begun).toMatchObject({ snapshot: { tabIds: ['n_own'] } })
  // Stored in memory for this tab alone: while the program's own window is held, the file takes
  // only its saves.
  expect(tabs.save(snapshot(1, 'n_other'), page('page 2', 'tab'))).toEqual({ outcome: 'stored' })
  expect(tabs.save(snapshot(2, 'n_later'), page('page 1'))).toEqual({ outcome: 'stored' })
  expect(tabs.save(snapshot(2, 'n_last'), page('page 2', 'tab'))).toEqual({ outcome: 'stored' })

  const again = await tabs.take('load 3', page('page 3', 'tab'))
  expect(again).toMatchObject({ snapshot: { tabIds: ['n_last'] } })
  expect(await nextStart()).toMatchObject({ snapshot: { tabIds: ['n_later'] } })

  // From here on the other browser's saves reach the file. Its 1 counts, as "load 3" began at 0
  // again.
  tabs.windowGone()
  tabs.save(snapshot(1, 'n_alone'), page('page 3', 'tab'))
  expect(await nextStart()).toMatchObject({ snapshot: { tabIds: ['n_alone'] } })
})

it.each([
  ['a damaged file', '{"v": 1, "tabIds"'],
  ['no tabs', JSON.stringify(snapshot(3))],
])('starts cold with %s', async (_name, text) => {
  writeFileSync(home.tabs, text)
  expect(await tabs.take('load', page('page'))).toEqual(cold)
})

it('tells one start alone that the window had stopped, however that one ends', async () => {
  // No page has taken a layout yet, so there is no count to compare with and the save goes
  // straight to the file.
  tabs.save(snapshot(1, 'n_one'), page('page'))
  writeFileSync(home.windowStopped, '')
  expect(await nextStart()).toMatchObject({ mode: 'unanswered' })
  expect(await nextStart()).toMatchObject({ mode: 'restore' })
})

it('lets a window go also where it can’t be kept that it answers', () => {
  // A directory in the place of the file makes writing it fail, and the test holds as long as
  // neither call throws.
  mkdirSync(home.windowStopped)
  for (const isDone of [false, true]) tabs.coming(isDone, page('page'))
})
