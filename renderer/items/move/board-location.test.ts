// @vitest-environment jsdom
import { afterEach, beforeEach, describe, expect, it } from 'vitest'
import { startTestBackend, type TestBackend } from '../../../backend/testing'
import type { Item } from '../../../shared/records'
import { projectOperations } from '../../projects/use-projects'
import { useAppStore } from '../../shell'
import { connectPage } from '../../shell/testing'
import { useToastStore } from '../../ui'
import { itemById } from '../store/item-list'
import { useItemsStore } from '../store/items-store'
import { itemOperations } from '../use-items'
import { beginBoardLocationOp, boardLocation, endBoardLocationOp } from './board-location'
import { moveToTree } from './move-to-tree'

/**
 * Plain functions that don't use `this`, so they can be taken out of the object.
 */
const { moveToBoard, returnToTree } = boardLocation
let backend: TestBackend
let page: ReturnType<typeof connectPage>
let item: Item
let folderId: string

/**
 * Reads the record from the backend, while `shown` reads the renderer's copy in the store, so a
 * test can tell whether a move reached both.
 */
const stored = () => backend.invoke('items:get', { id: item.id }) as Item
const shown = () => itemById(useItemsStore.getState().items, item.id)
const toasts = () => useToastStore.getState().toasts
const sent = (channel: string) => page.sent.filter(request => request.channel === channel)
/**
 * `undo` doesn't get a promise from the click, so a short timer gives the requests time to run
 * before the test looks at the result.
 */
const settle = () => new Promise(resolve => setTimeout(resolve, 5))
const undo = async () => {
  toasts().at(-1)?.actions?.[0]?.onClick()
  await settle()
}

// The stores are module state that outlives a test, so the toasts and the current project are
// reset by hand. The fetches come last: the stores then start with the renamed project and with
// the item already in its folder.
beforeEach(async () => {
  backend = startTestBackend()
  page = connectPage((channel, payload) => backend.request(channel, payload))
  useToastStore.setState({ toasts: [] })
  useAppStore.setState({ currentProjectId: null })
  const project_id = backend.projectId
  backend.invoke('projects:update', { id: project_id, name: 'Запуск' })
  folderId = backend.invoke('item-folders:create', { project_id, name: 'Черновики' }).id
  item = backend.invoke('items:create', { type: 'note', title: 'План', project_id })
  backend.invoke('items:move-to-folder', { item_id: item.id, folder_id: folderId })
  // Read again, since the answer to the create call dates from before the item had its folder.
  item = stored()
  await projectOperations.fetchProjects()
  await itemOperations.fetchItems()
})
afterEach(() => backend.close())

describe('between tree and board', () => {
  it('moves there and back into its folder, and says where it went', async () => {
    await moveToBoard(item)
    expect(stored()).toMatchObject({ on_board: true })
    expect(toasts()[0]?.message).toBe('Страница перемещена на доску · Запуск · Бэклог')

    await returnToTree(stored())
    expect(toasts()[1]?.message).toBe('Страница возвращена в дерево · Запуск / Черновики')
    expect(shown()?.on_board).toBe(false)
  })

  it('is undone to the very place', async () => {
    await moveToBoard(item)
    await undo()
    const { sidebar_folder_id, sidebar_rank, status } = item
    expect(stored()).toMatchObject({ on_board: false, sidebar_folder_id, sidebar_rank, status })
    // Still the toast of the move alone: an undo that succeeds adds none of its own.
    expect(toasts()).toHaveLength(1)
  })

  it('is undone without what another window has done since', async () => {
    // The snapshot behind this undo holds the old folder and the old status. Both are changed in
    // the backend after the move, so they keep their newer values and `on_board` alone goes back.
    await moveToBoard(item)
    backend.invoke('items:move-to-folder', { item_id: item.id, folder_id: null })
    backend.invoke('items:complete', { id: item.id })
    await undo()
    expect(stored()).toMatchObject({ on_board: false, sidebar_folder_id: null, status: 'done' })
  })

  it('happens once, however often it is asked for', async () => {
    // The first call claims the item before its first await, so the second one finds the claim and
    // returns without a request or a toast.
    await Promise.all([moveToBoard(item), moveToBoard(item)])
    expect(sent('items:set-board')).toHaveLength(1)
    expect(toasts()).toHaveLength(1)

    // Claimed by hand, as if another move were running: the undo gives up before it sends
    // anything.
    beginBoardLocationOp(item.id)
    await undo()
    expect(sent('items:update')).toEqual([])
    // The claims are module state too and would otherwise outlast this test.
    endBoardLocationOp(item.id)
  })

  it('can be tried again after a failure', async () => {
    page.failing.add('items:set-board')
    await moveToBoard(item)
    expect(toasts()).toMatchObject([{ level: 'error', message: 'Связь прервалась' }])
    page.failing.clear()
    // Works only because the failed attempt gave its claim back.
    await moveToBoard(item)
    page.failing.add('items:update')
    await undo()
    expect(toasts().at(-1)).toMatchObject({
      level: 'warn',
      message: 'Не удалось отменить перенос',
    })
  })
})

it('moves a planned task into the tree, without its date, and back', async () => {
  backend.invoke('items:update', { id: item.id, due_date: '2026-04-01' })
  await moveToBoard(stored())
  const before = stored()
  // The project's root, not the folder that the item came from, so the message names the project
  // alone.
  const target = { itemId: item.id, projectId: backend.projectId, folderId: null }
  expect(await moveToTree({ ...target, clearSchedule: true })).toBe(true)
  expect(stored()).toMatchObject({ on_board: false, due_date: null, sidebar_folder_id: null })
  expect(toasts().at(-1)?.message).toBe('Страница возвращена в дерево · Запуск · дата снята')

  await undo()
  // `board_rank` is compared as well: the item has to return to its old position on the board, not
  // just to the board.
  const { board_rank, due_date, on_board, sidebar_folder_id } = before
  expect(stored()).toMatchObject({ board_rank, due_date, on_board, sidebar_folder_id })
})
