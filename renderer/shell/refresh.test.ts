// @vitest-environment jsdom
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { startTestBackend, type TestBackend } from '../../backend/testing'
import { useItemsStore, useRecentStore } from '../items'
import {
  cancelDeferredItemsRefresh,
  refreshItemsOrDefer,
  suppressItemsRefresh,
} from '../items/store/items-refresh'
import { useProjectsStore, useTreeStore } from '../projects'
import { useAppStore } from './app-store/app-store'
import { checkStorage, openStore, refreshSoon, refreshWorkspace, showLocked } from './refresh'
import { connectPage } from './testing'

import '../items/area'
import '../projects/area'

let backend: TestBackend
let page: ReturnType<typeof connectPage>
// Answers that are kept back until the test lets them go.
let held: Map<string, Promise<void>>

const app = useAppStore.getState
const tree = () => useTreeStore.getState().tree
const noteTitles = () => Object.values(tree()?.notesByProject ?? {}).flat()
const refreshes = () => page.sent.filter(({ channel }) => channel === 'projects:list').length
const quiet = () => new Promise(resolve => setTimeout(resolve, 200))

beforeEach(() => {
  backend = startTestBackend()
  held = new Map()
  page = connectPage(async (channel, payload) => {
    const wait = held.get(channel)
    held.delete(channel)
    // Read now, told later: as an answer that is slow on its way.
    const answer = backend.request(channel, payload)
    await wait
    return answer
  })
  useTreeStore.setState({ tree: null })
  useAppStore.setState({
    activeSpaceId: null,
    currentProjectId: null,
    refreshFailure: null,
    settingsSeeded: false,
  })
  vi.spyOn(console, 'error').mockImplementation(() => {})
})
afterEach(async () => {
  vi.useRealTimers()
  cancelDeferredItemsRefresh()
  await quiet()
  await backend.close()
  vi.restoreAllMocks()
})

const addPage = (title: string) =>
  backend.invoke('items:create', { type: 'note', title, project_id: backend.projectId })

it('drops an older answer that arrives after a newer one', async () => {
  let release = () => {}
  held.set('sidebar:today', new Promise(resolve => (release = resolve)))
  const older = refreshWorkspace()
  await expect.poll(() => held.size).toBe(0)
  addPage('Новая')
  await refreshWorkspace()
  release()
  await older
  expect(noteTitles()).toMatchObject([{ title: 'Новая' }])
  // The steps that happen once were left to the refresh that was not overtaken.
  expect(app().settingsSeeded).toBe(true)
})

it('lets nobody go on before the refresh that took over has read everything', async () => {
  addPage('Новая')
  const older = refreshWorkspace()
  void refreshWorkspace()
  await older
  expect(noteTitles()).toMatchObject([{ title: 'Новая' }])
})

it('reads once for a burst of changes, and again for one that came meanwhile', async () => {
  for (let event = 0; event < 20; event++) refreshSoon()
  await expect.poll(tree).not.toBeNull()
  expect(refreshes()).toBe(1)

  let release = () => {}
  held.set('items:recent', new Promise(resolve => (release = resolve)))
  refreshSoon()
  await expect.poll(() => held.size).toBe(0)
  addPage('Между делом')
  refreshSoon()
  refreshSoon()
  release()
  await expect.poll(noteTitles).toMatchObject([{ title: 'Между делом' }])
  await quiet()
  expect(refreshes()).toBe(3)
})

it('waits while a board move is being written, then reads once', async () => {
  vi.useFakeTimers()
  suppressItemsRefresh(150)
  for (let event = 0; event < 3; event++) refreshItemsOrDefer(refreshSoon)
  await vi.advanceTimersByTimeAsync(149)
  expect(refreshes()).toBe(0)
  await vi.advanceTimersByTimeAsync(1000)
  expect(refreshes()).toBe(1)
})

it.each([
  'storage:status',
  'projects:list',
  'items:list',
  'sidebar:today',
  'settings:get',
  'items:recent',
])('starts without an answer of %s and recovers', async channel => {
  addPage('Старая')
  page.failing.add(channel)
  await checkStorage()
  await quiet()
  const isFatal = channel !== 'storage:status'
  expect(app().refreshFailure).toBe(isFatal ? 'Связь прервалась' : null)
  expect(app().storageLocked).toBe(false)

  page.failing.clear()
  refreshSoon()
  await expect.poll(() => app().refreshFailure).toBeNull()
  expect(useItemsStore.getState().items).toMatchObject([{ title: 'Старая' }])
  expect(useProjectsStore.getState().projects).toHaveLength(1)
})

it('judges once for each lock whether the page may stay behind the screen', () => {
  const isJudged = () => {
    showLocked()
    const { storageLeft } = app()
    useAppStore.setState({ storageLeft: false })
    return storageLeft
  }
  openStore()
  // Idleness hides the store, and tells again when it closes: the screen has the focus by then.
  expect([isJudged(), isJudged()]).toEqual([true, false])
  openStore()
  expect(isJudged()).toBe(true)
  openStore()
})

it('reads nothing while the store is locked, and everything when it opens', async () => {
  addPage('Запертая')
  showLocked()
  refreshSoon()
  await quiet()
  expect(refreshes()).toBe(0)
  openStore()
  await expect.poll(noteTitles).toMatchObject([{ title: 'Запертая' }])
})

it('changes nothing on screen when nothing changed in the store', async () => {
  addPage('Страница')
  await refreshWorkspace()
  const before = {
    tree: tree(),
    recent: useRecentStore.getState().recent,
    app: useAppStore.getState(),
  }
  await refreshWorkspace()
  expect(tree()).toBe(before.tree)
  expect(useRecentStore.getState().recent).toBe(before.recent)
  const after = useAppStore.getState()
  for (const key of ['kanbanBySpace', 'priorities', 'recentSettings'] as const) {
    expect(after[key]).toBe(before.app[key])
  }
})
