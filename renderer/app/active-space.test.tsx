// @vitest-environment jsdom
import { act } from 'react'
import { createRoot, type Root } from 'react-dom/client'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { startTestBackend, type TestBackend } from '../../backend/testing'
import { DEFAULT_SPACE_ID } from '../../shared/projects/spaces'
import type { Item, ProjectFolder } from '../../shared/records'
import { changeColumns } from '../board/column-set-writer'
import { openCard } from '../board/open-card'
import { type ActiveSpace, selectSpace, useActiveSpace, useTreeStore } from '../projects'
import {
  claimSessionRestore,
  refreshWorkspace,
  releaseSessionRestore,
  useAppStore,
  useScopeStore,
} from '../shell'
import { connectPage } from '../shell/testing'
import { useEditorStore, useNavHistoryStore } from '../workspace'
import { useSpaceInStep } from './active-space'

import '../items/area'
import '../projects/area'
import '../workspace/area'

// React warns about updates in act() unless this is set.
vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)

let backend: TestBackend
let root: Root
/**
 * What the hook gave at the last render of Probe; up to date once act() has returned.
 */
let space: ActiveSpace
let work: ProjectFolder
// One page in the default space, one in the other.
let atHome: Item
let atWork: Item

function Probe() {
  space = useActiveSpace()
  useSpaceInStep()
  return null
}

/**
 * These are the functions, not their results: each call reads the store as it is then, where a
 * kept result would go stale.
 */
const app = useAppStore.getState
const editor = useEditorStore.getState
const refresh = () => act(refreshWorkspace)
const open = (item: Item) => act(async () => editor().addNoteTab(item))

async function render() {
  root = createRoot(document.createElement('div'))
  await act(async () => root.render(<Probe />))
}

beforeEach(async () => {
  backend = startTestBackend()
  connectPage((channel, payload) => backend.request(channel, payload))
  // The stores belong to their modules and outlive a test, so what the last one left is cleared
  // before anything is mounted.
  useAppStore.setState({
    activeSpaceId: null,
    activeSpaceProjectIds: null,
    settingsSeeded: false,
  })
  useTreeStore.setState({ tree: null })
  editor().closeAllTabs()
  // A folder is a space of its own, under the same id. The backend's first project lies in none,
  // and so in the default space.
  work = backend.invoke('folders:create', { name: 'Работа' })
  const project = backend.invoke('projects:create', { name: 'Склад', folder_id: work.id })
  const page = (project_id: string) =>
    backend.invoke('items:create', { type: 'note', title: 'Страница', project_id })
  atHome = page(backend.projectId)
  atWork = page(project.id)
  // Mounted before the data comes, so the hooks also go through the time when the stores are still
  // empty.
  await render()
  await refresh()
})
afterEach(async () => {
  await act(async () => root.unmount())
  await backend.close()
})

it('follows an opened page into its space, and shows each space its own tab', async () => {
  expect(space.id).toBe(DEFAULT_SPACE_ID)
  await open(atHome)
  await open(atWork)
  expect(space.id).toBe(work.id)
  expect(backend.invoke('settings:get').activeSpaceId).toBe(work.id)
  expect(editor().activeTabId).toBe(atWork.id)

  await act(() => selectSpace(DEFAULT_SPACE_ID))
  expect(editor().activeTabId).toBe(atHome.id)
  // Both tabs stay open: changing the space changes which one is in front, and closes none.
  expect(editor().tabs).toHaveLength(2)
})

it('stays in the space that the user chose while the tabs of a start were coming back', async () => {
  // The hooks from beforeEach go first, so that the new ones find the restore claimed from their
  // first render on.
  await act(async () => root.unmount())
  claimSessionRestore()
  await render()
  await open(atHome)
  await act(() => selectSpace(work.id))
  // Comes back as a restored tab does, without being brought to the front. Neither this nor the
  // release may move the user out of the chosen space.
  await act(async () => editor().addTabInBackground(atWork))
  await act(async () => releaseSessionRestore())
  expect(space.id).toBe(work.id)
  expect(editor().activeTabId).toBe(atWork.id)
})

it('follows a project that becomes the current one, or moves while it is', async () => {
  await open(atHome)
  await act(async () => app().setCurrentProjectId(atWork.project_id))
  expect(space.id).toBe(work.id)
  expect(useScopeStore.getState().scope).toEqual({ kind: 'project', projectId: atWork.project_id })

  // Without a folder the project falls to the default space. The space follows it, and the project
  // stays the current one.
  backend.invoke('projects:update', { id: atWork.project_id, folder_id: null })
  await refresh()
  expect(space.id).toBe(DEFAULT_SPACE_ID)
  expect(app().currentProjectId).toBe(atWork.project_id)
})

it("shows a new column also while others are read that don't have it yet", async () => {
  // Replaced at once, for a promise runs its function while it is being made.
  let store = () => {}
  const stored = new Promise<void>(resolve => {
    store = resolve
  })
  // Holds back the saving of settings until store() is called, while reading goes through. A
  // refresh in between therefore gets the old columns.
  connectPage(async (channel, payload) => {
    if (channel === 'settings:save') await stored
    return backend.request(channel, payload)
  })
  const { columns } = app().kanban
  const named = { columns: [{ id: 'new', label: 'Новая', color: '#111111' }, ...columns] }
  const shown = () => app().kanban.columns[0]?.label
  // Not awaited yet: it can't end before store().
  const saving = changeColumns(named, 'board.saveColumnLabelFailed')
  await refresh()
  expect(shown()).toBe('Новая')
  store()
  await act(() => saving)
  expect(shown()).toBe('Новая')
  // Written past the page, straight into the backend. With the saving over, what is read counts
  // again, or the page would hold on to its own columns for good.
  backend.invoke('settings:save', { kanbanBySpace: { [DEFAULT_SPACE_ID]: { columns } } })
  await refresh()
  expect(shown()).toBe(columns[0]?.label)
})

it('leads back from a page of another space in one step', async () => {
  const history = useNavHistoryStore.getState
  await act(async () => app().setCurrentProjectId(atHome.project_id))
  await act(async () => app().openItem(atHome.id))
  const { index } = history()
  await act(async () => app().openItem(atWork.id))
  expect(space.id).toBe(work.id)
  // The change of space that comes with the page may not add a step of its own, or going back once
  // would end halfway.
  expect(history().index).toBe(index + 1)
  await act(() => history().back())
  expect(editor().activeTabId).toBe(atHome.id)
  expect(space.id).toBe(DEFAULT_SPACE_ID)
  await act(() => history().forward())
  expect(editor().activeTabId).toBe(atWork.id)
  expect(space.id).toBe(work.id)
})

it('leads back to the board of the space that it showed', async () => {
  const history = useNavHistoryStore.getState
  await act(async () => app().setActiveScope({ kind: 'all' }))
  // By way of the calendar, so that going to the board is a change even if it was the view
  // already.
  await act(async () => app().setCurrentView('calendar'))
  await act(async () => app().setCurrentView('board'))
  await act(async () => app().openItem(atWork.id))
  expect(space.id).toBe(work.id)
  await act(() => history().back())
  // A minimised editor means that the board is in front, with the tab still there behind it.
  expect(editor().editorMinimized).toBe(true)
  expect(space.id).toBe(DEFAULT_SPACE_ID)
})

it('leads back from a card to the board of all projects', async () => {
  await act(async () => app().setActiveScope({ kind: 'all' }))
  await act(async () => app().setCurrentView('board'))
  await act(async () => openCard(atHome))
  // Opening the card has made its project the current one, so going back has to undo that as well
  // as show the board.
  expect(app().currentProjectId).toBe(atHome.project_id)
  await act(() => useNavHistoryStore.getState().back())
  expect(editor().editorMinimized).toBe(true)
  expect(app().currentProjectId).toBeNull()
})

it('leads back over projects that were deleted', async () => {
  const gone = backend.invoke('projects:create', { name: 'Удалён' })
  await refresh()
  await act(async () => app().setCurrentView('calendar'))
  await act(async () => app().setActiveScope({ kind: 'all' }))
  await act(async () => app().setCurrentProjectId(gone.id))
  await act(async () => app().setCurrentProjectId(atHome.project_id))
  backend.invoke('projects:delete', { id: gone.id })
  await refresh()
  // The steps were all projects, the deleted one, then atHome's. One step back passes over the
  // deleted one and ends at all projects.
  await act(() => useNavHistoryStore.getState().back())
  expect(useScopeStore.getState().scope).toEqual({ kind: 'all' })
})

it.each([
  ['in front stays', false],
  ['behind the board gives way', true],
])('a page %s when its project moves to another space', async (_name, isBehind) => {
  await open(atHome)
  if (isBehind) await act(async () => app().setCurrentView('board'))
  backend.invoke('projects:update', { id: backend.projectId, folder_id: work.id })
  // Without it the default space would have no project left once its only one has moved.
  backend.invoke('projects:create', { name: 'Остаётся' })
  await refresh()
  expect(space.id).toBe(DEFAULT_SPACE_ID)
  // In front, the page may stay although its project now belongs elsewhere. Behind the board
  // nobody sees it, and the space keeps no foreign tab as its active one.
  expect(editor().activeTabId).toBe(isBehind ? null : atHome.id)
})

it('leaves a space that was deleted, also in the settings', async () => {
  await act(() => selectSpace(work.id))
  backend.invoke('folders:delete', { id: work.id })
  await refresh()
  expect(space.id).toBe(DEFAULT_SPACE_ID)
  // If the settings kept the id, the next start would look for a space that is gone.
  expect(backend.invoke('settings:get').activeSpaceId).toBe(DEFAULT_SPACE_ID)
})

it('tells others which projects belong to the space, and only when that changes', async () => {
  const before = app().activeSpaceProjectIds
  expect([...(before ?? [])]).toEqual([backend.projectId])
  backend.invoke('projects:update', { id: backend.projectId, name: 'Иначе' })
  await refresh()
  // The very same object, not an equal one: a new name doesn't change which projects belong, so
  // whoever compares by identity sees no change.
  expect(app().activeSpaceProjectIds).toBe(before)
})
