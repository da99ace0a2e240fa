// @vitest-environment jsdom
import { act } from 'react'
import { createRoot, type Root } from 'react-dom/client'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { startTestBackend, type TestBackend } from '../../backend/testing'
import { DEFAULT_SPACE_ID } from '../../shared/projects/spaces'
import type { Item, ProjectFolder } from '../../shared/records'
import { type ActiveSpace, selectSpace, useActiveSpace, useTodayStore } from '../projects'
import { refreshWorkspace, useAppStore } from '../shell'
import { connectPage } from '../shell/testing'
import { useEditorStore } from '../workspace'
import { useSpaceInStep } from './active-space'

import '../items/area'
import '../projects/area'

vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)

let backend: TestBackend
let root: Root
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

const app = useAppStore.getState
const editor = useEditorStore.getState
const refresh = () => act(refreshWorkspace)
const open = (item: Item) => act(async () => editor().addNoteTab(item))

beforeEach(async () => {
  backend = startTestBackend()
  connectPage((channel, payload) => backend.request(channel, payload))
  useAppStore.setState({
    activeSpaceId: null,
    activeSpaceProjectIds: null,
    settingsSeeded: false,
  })
  useTodayStore.setState({ today: null })
  editor().closeAllTabs()
  work = backend.invoke('folders:create', { name: 'Работа' })
  const project = backend.invoke('projects:create', { name: 'Склад', folder_id: work.id })
  const page = (project_id: string) =>
    backend.invoke('items:create', { type: 'note', title: 'Страница', project_id })
  atHome = page(backend.projectId)
  atWork = page(project.id)
  root = createRoot(document.createElement('div'))
  await act(async () => root.render(<Probe />))
  await refresh()
})
afterEach(async () => {
  await act(async () => root.unmount())
  backend.close()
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
  expect(editor().tabs).toHaveLength(2)
})

it('stays when the project of the tab in front moves to another space', async () => {
  await open(atHome)
  backend.invoke('projects:update', { id: backend.projectId, folder_id: work.id })
  backend.invoke('projects:create', { name: 'Остаётся' })
  await refresh()
  expect(space.id).toBe(DEFAULT_SPACE_ID)
  expect(editor().activeTabId).toBeNull()
})

it('leaves a space that was deleted, also in the settings', async () => {
  await act(() => selectSpace(work.id))
  backend.invoke('folders:delete', { id: work.id })
  await refresh()
  expect(space.id).toBe(DEFAULT_SPACE_ID)
  expect(backend.invoke('settings:get').activeSpaceId).toBe(DEFAULT_SPACE_ID)
})

it('tells others which projects belong to the space, and only when that changes', async () => {
  const before = app().activeSpaceProjectIds
  expect([...(before ?? [])]).toEqual([backend.projectId])
  backend.invoke('projects:update', { id: backend.projectId, name: 'Иначе' })
  await refresh()
  expect(app().activeSpaceProjectIds).toBe(before)
})
