// @vitest-environment jsdom
import { afterEach, beforeEach, expect, it } from 'vitest'
import { startTestBackend, type TestBackend } from '../../../backend/testing'
import { useLastUsedStore } from '../../projects'
import { useAppStore } from '../../shell'
import { connectPage } from '../../shell/testing'
import { useEditorStore } from '../editor-store'
import { connectWorkspace } from '../save/install'
import { navigateToProjectHome } from './project-home'

/**
 * Goes to the home of two projects, each with one remembered page, and checks which tabs, project
 * and surface result. The stores outlive a test, so the setup resets tabs, editor and current
 * project before each one.
 */
let backend: TestBackend
let shop: { projectId: string; pageId: string }
let garden: typeof shop

const editor = useEditorStore.getState
const app = useAppStore.getState

beforeEach(() => {
  connectWorkspace()
  backend = startTestBackend()
  // Async, so each answer comes a step later and two navigations can overlap.
  connectPage(async (channel, payload) => backend.request(channel, payload))
  const makeProject = (name: string) => {
    const project_id = backend.invoke('projects:create', { name }).id
    const { id } = backend.invoke('items:create', { type: 'note', title: name, project_id })
    // Without this the project would have no last shown page to come back to.
    useLastUsedStore.getState().rememberItem(project_id, id)
    return { projectId: project_id, pageId: id }
  }
  shop = makeProject('Магазин')
  garden = makeProject('Сад')
  editor().closeAllTabs()
  // Raised at the start, so that a minimized editor in a test comes from the navigation itself.
  editor().restoreEditor()
  app().setCurrentProjectId(null)
})
afterEach(() => backend.close())

it('opens what the project last showed, for the later of two quick clicks', async () => {
  // The second call starts before the first has its answers. The shop's page, arriving late, must
  // leave no tab.
  await Promise.all([
    navigateToProjectHome(shop.projectId),
    navigateToProjectHome(garden.projectId),
  ])
  expect(editor().tabs.map(({ itemId }) => itemId)).toEqual([garden.pageId])
  expect(app().currentProjectId).toBe(garden.projectId)
})

it('shows the board when that page belongs to another project now', async () => {
  const { projectId, pageId } = shop
  const elsewhere = { item_id: pageId, folder_id: null, project_id: garden.projectId }
  // Moved directly in the backend: the shop's remembered page is still this id, though it now lies
  // in the garden.
  backend.invoke('items:move-to-folder', elsewhere)
  await navigateToProjectHome(projectId)
  expect(editor()).toMatchObject({ tabs: [], editorMinimized: true })

  // The editor is still minimized from the step before. The garden has a remembered page too, yet
  // only the project changes and no tab opens.
  await navigateToProjectHome(garden.projectId)
  expect(app().currentProjectId).toBe(garden.projectId)
  expect(editor().tabs).toEqual([])
})
