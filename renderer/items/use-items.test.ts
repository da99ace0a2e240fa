// @vitest-environment jsdom
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { startTestBackend, type TestBackend } from '../../backend/testing'
import type { Item } from '../../shared/records'
import { useProjectsStore, useTreeStore } from '../projects'
import { projectOperations } from '../projects/use-projects'
import { connectWorkspacePorts, useAppStore } from '../shell'
import { connectPage } from '../shell/testing'
import { useToastStore } from '../ui'
import { peekItemBody } from './store/item-body-cache'
import { itemById } from './store/item-list'
import { useItemsStore } from './store/items-store'
import { itemOperations } from './use-items'

const { deleteItem, fetchItems, moveItemToFolder, updateItem } = itemOperations
let backend: TestBackend
let page: ReturnType<typeof connectPage>
let item: Item

/**
 * Looks into the store at each call, since a row taken earlier would not show later changes.
 */
const row = () => itemById(useItemsStore.getState().items, item.id)
const toasts = () => useToastStore.getState().toasts
/**
 * Clicks the first action of the oldest toast. Without a toast nothing happens, and the
 * expectation after it has to notice.
 */
const undo = () => toasts()[0]?.actions?.[0]?.onClick()
/**
 * The click isn't awaited by `undo`; a timer lets the promises it started run on before the test
 * looks.
 */
const settle = () => new Promise(resolve => setTimeout(resolve))

beforeEach(async () => {
  backend = startTestBackend()
  page = connectPage((channel, payload) => backend.request(channel, payload))
  useToastStore.setState({ toasts: [] })
  // With no project chosen the list holds the items of all projects.
  useAppStore.setState({ currentProjectId: null })
  connectWorkspacePorts({ flushItemPanelSave: async () => {} })
  // The blanks around the title tell apart what is trimmed: the toast quotes it without them, the
  // stored row keeps them.
  const fields = { type: 'note', title: ' Отчёт ', project_id: backend.projectId } as const
  item = backend.invoke('items:create', fields)
  await fetchItems()
})
afterEach(() => backend.close())

describe('deleting', () => {
  it('takes the item out of the list and can bring it back', async () => {
    await deleteItem(item.id, item)
    expect(row()).toBeUndefined()
    expect(toasts()).toMatchObject([{ message: 'Удалено: «Отчёт»' }])
    undo()
    await settle()
    expect(row()?.title).toBe(' Отчёт ')
  })

  it.each([true, false])('brings a page back to the front if it was there: %s', async isInFront => {
    const openItem = vi.fn()
    useAppStore.setState({ openItem })
    // In front means both that the tab is the active one and that the workspace isn't parked; here
    // only the second varies.
    connectWorkspacePorts({ activeTabId: () => item.id, isParked: () => !isInFront })
    await deleteItem(item.id, item)
    undo()
    await settle()
    expect(row()).toBeDefined()
    expect(openItem).toHaveBeenCalledTimes(isInFront ? 1 : 0)
  })

  it('tells when the item cannot come back', async () => {
    // A title of blanks is empty once trimmed, so the toast falls back to naming the kind. A note
    // off the board counts as a page.
    await deleteItem(item.id, { ...item, title: ' ' })
    expect(toasts()[0]?.message).toBe('Страница удалена')
    // Once purged, the item can't be restored: the request rejects, and the undo has to answer
    // with a warning.
    backend.invoke('items:trash-purge', { id: item.id })
    undo()
    await settle()
    expect(toasts().at(-1)).toMatchObject({
      message: 'Не удалось восстановить страницу',
      level: 'warn',
    })
  })

  it('keeps the row when the request fails', async () => {
    // The row goes only after the backend has answered, so a refused request never touches it.
    page.failing.add('items:delete')
    await expect(deleteItem(item.id, item)).rejects.toThrow()
    expect(row()).toBeDefined()
  })
})

describe('moving', () => {
  it('goes back to the former project, folder and place', async () => {
    const project_id = backend.projectId
    const other = backend.invoke('projects:create', { name: 'Другой' })
    const folder = backend.invoke('item-folders:create', { project_id, name: 'Папка' })
    await moveItemToFolder({ item_id: item.id, folder_id: folder.id })
    // A second page behind the first gives the folder an order, so that coming back to the right
    // folder but the wrong place would fail.
    const next = backend.invoke('items:create', { type: 'note', title: 'Б', project_id })
    const order = { item_ids: [item.id, next.id] }
    backend.invoke('items:move-to-folder', { item_id: next.id, folder_id: folder.id, ...order })
    // The move into the folder left a toast of its own, and `undo` clicks the first one it finds.
    useToastStore.setState({ toasts: [] })
    await moveItemToFolder({ item_id: item.id, folder_id: null, project_id: other.id })
    expect(row()).toMatchObject({ project_id: other.id, sidebar_folder_id: null })
    undo()
    await settle()
    expect(row()).toMatchObject({ project_id, sidebar_folder_id: folder.id })
    // The order is asked of the backend, because project and folder alone don't tell the place
    // among the pages.
    const pages = backend.invoke('sidebar:today').notesByProject[project_id]
    expect(pages?.map(({ id }) => id)).toEqual([item.id, next.id])
  })

  // А and Б leave their neighbours one after the other and come back in reverse: Б first, while А
  // is still in the folder, then А. In the end all four pages must stand as they were created.
  it('goes back beside another one that has just gone back, too', async () => {
    const project_id = backend.projectId
    const folder = backend.invoke('item-folders:create', { project_id, name: 'Папка' })
    const place = { type: 'note', project_id } as const
    const ids = ['А', 'Б', 'В'].map(title => backend.invoke('items:create', { ...place, title }).id)
    // `moveItemToFolder` takes the former neighbours from the tree. Without a new reading before
    // the second move, the tree would still show А beside Б.
    const readTree = () => useTreeStore.setState({ tree: backend.invoke('sidebar:today') })
    for (const item_id of ids.slice(0, 2)) {
      readTree()
      await moveItemToFolder({ item_id, folder_id: folder.id })
    }
    readTree()
    // Newest first, as steps are usually undone. The reversed copy stays the same even if the
    // clicks change the toasts.
    for (const { actions } of toasts().toReversed()) {
      actions?.[0]?.onClick()
      await settle()
    }
    const ranks = [item.id, ...ids].map(
      id =>
        backend.store.get<{ rank: string }>(
          'SELECT sidebar_rank AS rank FROM items WHERE id = ?',
          id,
        )?.rank,
    )
    // Checked apart from the order: equal ranks would pass the sorted comparison below and yet
    // leave the order of the pages open.
    expect(new Set(ranks).size).toBe(4)
    expect(ranks).toEqual([...ranks].sort())
  })

  it('says nothing when the item stays where it is, and warns when it fails', async () => {
    // The item already lies outside any folder, so project and folder are the same before and
    // after, and no way back is offered.
    await moveItemToFolder({ item_id: item.id, folder_id: null })
    expect(toasts()).toEqual([])
    // The failure is both shown as a toast and passed on to the caller.
    await expect(moveItemToFolder({ item_id: item.id, folder_id: 'gone' })).rejects.toThrow()
    expect(toasts()).toMatchObject([{ message: 'Папка не найдена', level: 'warn' }])
  })
})

it('writes what the side panel holds before a change that could overtake it', async () => {
  connectWorkspacePorts({
    // Writes straight to the backend, past the page's store. The text can reach the page only with
    // the answer to the title's update, which shows that the flush came first.
    flushItemPanelSave: async () => backend.invoke('items:update', { id: item.id, body: 'текст' }),
  })
  await updateItem(item.id, { title: 'Новый' })
  expect(row()?.title).toBe('Новый')
  expect(peekItemBody(item.id)?.body).toBe('текст')
})

it('keeps the list of the newest request', async () => {
  // Collects the resolvers, so the test decides which request is answered when.
  const answers: ((list: unknown) => void)[] = []
  connectPage(() => new Promise(resolve => answers.push(resolve)))
  const both = [fetchItems(), fetchItems()]
  // Both requests must have been sent before their answers can be given by index.
  await settle()
  // The second request is answered first. One row is fewer than `readItems` asks for, so no
  // further step follows.
  answers[1]?.([{ ...item, title: 'новее' }])
  // The late, empty answer belongs to the overtaken request and must not clear the list.
  answers[0]?.([])
  await Promise.all(both)
  expect(row()?.title).toBe('новее')
  // The newest request ended the loading, and the older one must leave that alone.
  expect(useItemsStore.getState().loading).toBe(false)
})

it('puts back only the project whose move failed', async () => {
  const { createProject, fetchProjects, moveProjectToFolder } = projectOperations
  const space = backend.invoke('folders:create', { name: 'Дом' })
  const other = await createProject({ name: 'Другой' })
  await fetchProjects()
  page.failing.add('projects:update')
  // Not awaited yet: the next check wants the new folder to show before the backend has answered.
  const move = moveProjectToFolder(other.id, space.id)
  const spaceOf = (id: string) =>
    useProjectsStore.getState().projects.find(project => project.id === id)?.folder_id ?? null
  expect(spaceOf(other.id)).toBe(space.id)
  // Another change arrives while the move is on its way.
  useProjectsStore.setState(({ projects }) => ({
    projects: projects.map(each =>
      each.id === other.id ? each : { ...each, name: 'Переименован' },
    ),
  }))
  await expect(move).rejects.toThrow()
  // Putting back a copy of the whole list would restore the folder too, but lose the name that
  // changed meanwhile.
  expect(spaceOf(other.id)).toBeNull()
  expect(useProjectsStore.getState().projects.map(each => each.name)).toContain('Переименован')
})
