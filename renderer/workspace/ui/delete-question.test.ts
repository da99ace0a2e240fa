// @vitest-environment jsdom
import { act, createElement } from 'react'
import { createRoot } from 'react-dom/client'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { startTestBackend, type TestBackend } from '../../../backend/testing'
import type { Item } from '../../../shared/records'
import { itemPlaceActions, usePageActionsStore } from '../../items'
import { folderActions, projectActions, useProjectDialogs, useProjectsStore } from '../../projects'
import { connectWorkspacePorts, refreshWorkspace, useAppStore } from '../../shell'
import { connectPage } from '../../shell/testing'
import { useToastStore } from '../../ui'
import { useEditorStore } from '../editor-store'
import { connectWorkspace } from '../save/install'
import { confirmDelete, DeleteQuestion } from './delete-question'

import '../../items/area'
import '../../projects/area'

/**
 * All three are filled anew before each test, so no test meets the pages or the recorded requests
 * of another.
 */
let backend: TestBackend
let page: ReturnType<typeof connectPage>
let items: Item[]

const messages = () => useToastStore.getState().toasts.map(toast => toast.message)
/**
 * Asks the backend itself, past the stores of the page, so a test sees what is really stored and
 * not what the page believes.
 */
const stored = () => backend.invoke('items:list').map(item => item.title)
const asked = () => usePageActionsStore.getState().deleteTarget

// The backend has to run before the page is connected, since the page hands its requests to it.
// The toast and editor stores are modules that outlive a test, so toasts and tabs are cleared by
// hand. Saving succeeds unless a test puts another port in place.
beforeEach(async () => {
  backend = startTestBackend()
  page = connectPage((channel, payload) => backend.request(channel, payload))
  useToastStore.setState({ toasts: [] })
  connectWorkspace()
  connectWorkspacePorts({ saveTab: async () => true, flushAndSaveAll: async () => true })
  useEditorStore.getState().closeAllTabs()
  items = ['Первая', 'Вторая'].map(title =>
    backend.invoke('items:create', { type: 'note', title, project_id: backend.projectId }),
  )
  for (const item of items) useEditorStore.getState().addNoteTab(item)
  // The items were made directly on the backend; this lets the stores of the page learn of them.
  await refreshWorkspace()
})
afterEach(() => backend.close())

describe('deleting a page', () => {
  // The fallback is for the type checker only: an indexed item may be undefined to it, while the
  // setup makes two.
  const ask = (item: Item | undefined) => itemPlaceActions.requestItemDelete(item?.id ?? '')

  it('closes its tab and goes on with the next one', async () => {
    ask(items[1])
    await confirmDelete()
    expect(stored()).toEqual(['Первая'])
    expect(useEditorStore.getState().tabs).toHaveLength(1)
    expect(useEditorStore.getState().activeTabId).toBe(items[0]?.id)
    expect(asked()).toBeNull()
  })

  it('keeps a page whose text could not be stored', async () => {
    // A save that answers false makes confirmDelete skip the deletion and push its toast, so both
    // pages stay stored.
    connectWorkspacePorts({ saveTab: async () => false })
    ask(items[0])
    await confirmDelete()
    expect(stored()).toHaveLength(2)
    expect(messages()).toEqual(['Правки не сохранились\u00a0— страница не удалена'])
  })

  it('is no question any more once somebody else did it', async () => {
    // React's act expects this flag; without it React warns that the environment isn't set up for
    // act.
    vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
    const root = createRoot(document.createElement('div'))
    // The component has to be mounted here, because the watch for a vanished item is a hook inside
    // it and not part of confirmDelete.
    await act(async () => root.render(createElement(DeleteQuestion)))
    await act(async () => ask(items[0]))
    // The other page goes first: the question must stay, as it isn't about that one.
    backend.invoke('items:delete', { id: items[1]?.id ?? '' })
    await act(refreshWorkspace)
    expect(asked()?.id).toBe(items[0]?.id)
    // Now the asked page itself goes, past confirmDelete, so it is the component that has to close
    // the question.
    backend.invoke('items:delete', { id: items[0]?.id ?? '' })
    await act(refreshWorkspace)
    expect(asked()).toBeNull()
    await act(async () => root.unmount())
    vi.unstubAllGlobals()
  })

  it('does nothing for a question that was withdrawn while the text was being stored', async () => {
    // A placeholder until the promise below puts its own resolve here. confirmDelete reaches
    // saveTab before its first await, so the real one is in place as soon as that call returns.
    let finishSave = (_isSaved: boolean) => {}
    connectWorkspacePorts({ saveTab: () => new Promise(resolve => (finishSave = resolve)) })
    ask(items[0])
    const deletion = confirmDelete()
    // The second request takes the place of the first while its save hangs. After the save
    // confirmDelete compares the request ids, finds another one and leaves without deleting, so
    // both pages stay and the new question stays open.
    ask(items[1])
    finishSave(true)
    await deletion
    expect(stored()).toHaveLength(2)
    expect(asked()?.id).toBe(items[1]?.id)
  })
})

describe('deleting a project', () => {
  it('leaves it for the next one of its space, with its tabs closed', async () => {
    const foreign = backend.invoke('projects:create', { name: 'Из другого спейса' })
    const other = backend.invoke('projects:create', { name: 'Другой' })
    await refreshWorkspace()
    // The space holds the project to be deleted and `other`. `foreign` stands before `other` in
    // the list, so a choice that ignored the space would land on it.
    useAppStore.setState({ activeSpaceProjectIds: new Set([backend.projectId, other.id]) })
    useAppStore.getState().setCurrentProjectId(backend.projectId)
    // A failed save doesn't keep the project: its pages can be taken out of the trash.
    connectWorkspacePorts({ flushAndSaveAll: async () => false })
    await projectActions.requestProjectDelete(backend.projectId)
    // The question counts the two pages made in the setup.
    expect(useProjectDialogs.getState().toDelete?.items).toBe(2)
    await projectActions.deleteProject()
    expect(useProjectsStore.getState().projects).toMatchObject([
      { id: foreign.id },
      { id: other.id },
    ])
    expect(useAppStore.getState().currentProjectId).toBe(other.id)
    expect(useEditorStore.getState().tabs).toEqual([])
    expect(messages()).toEqual(['Проект удалён\u00a0— страницы в корзине'])
  })

  it('tells why it could not', async () => {
    await projectActions.requestProjectDelete(backend.projectId)
    // From here on this channel fails, as if the connection broke after the question was opened.
    page.failing.add('projects:delete')
    await projectActions.deleteProject()
    expect(messages()).toEqual(['Связь прервалась'])
    expect(useProjectDialogs.getState().toDelete).toBeNull()
    // The project wasn't deleted, so its two tabs must stay, though the dialog is gone.
    expect(useEditorStore.getState().tabs).toHaveLength(2)
  })
})

it('refuses to put a space into another one', async () => {
  await expect(folderActions.moveFolder('a', 'b', 0)).rejects.toThrow()
  expect(messages()).toEqual(['Вложенные папки проектов больше не поддерживаются'])
  // The refusal has to come before any request: nothing may have gone out on this channel.
  expect(page.sent.map(({ channel }) => channel)).not.toContain('folders:move')
})
