import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, it } from 'vitest'
import type { SessionTabsSnapshot } from '../../shared/app/session-tabs'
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

it('gives the newest layout back, whatever order the saves came in', async () => {
  expect(await tabs.take('load 1', 'page 1')).toEqual(cold)
  expect(tabs.save(snapshot(2, 'n_two'), 'page 1')).toEqual({ outcome: 'stored' })
  expect(tabs.save(snapshot(1, 'n_one'), 'page 1')).toEqual({ outcome: 'stale' })
  // The same load asking again gets what it got.
  expect(await tabs.take('load 1', 'page 1')).toEqual(cold)

  const restarted = new SessionTabs(home, { error: () => {} })
  expect(await restarted.take('load 2', 'page 2')).toEqual({
    mode: 'restore',
    snapshot: snapshot(2, 'n_two'),
  })
})

it('counts anew with each page load, and refuses late saves of the one before', async () => {
  await tabs.take('load 1', 'page 1')
  tabs.save(snapshot(7, 'n_old'), 'page 1')
  await tabs.take('load 2', 'page 2')
  expect(tabs.save(snapshot(1, 'n_new'), 'page 2')).toEqual({ outcome: 'stored' })
  expect(tabs.save(snapshot(8, 'n_old'), 'page 1')).toEqual({ outcome: 'stale' })
  expect(await tabs.take('load 3', 'page 3')).toMatchObject({ snapshot: { tabIds: ['n_new'] } })
})

it.each([
  ['a damaged file', '{"v": 1, "tabIds"'],
  ['no tabs', JSON.stringify(snapshot(3))],
])('starts cold with %s', async (_name, text) => {
  writeFileSync(home.tabs, text)
  expect(await tabs.take('load', 'page')).toEqual(cold)
})
