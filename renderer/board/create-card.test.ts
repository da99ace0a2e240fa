// @vitest-environment jsdom
import { expect, it } from 'vitest'
import { startTestBackend } from '../../backend/testing'
import { getBoardColumnTasks } from '../../shared/board/reorder'
import { useItemsStore } from '../items'
import { useProjectsStore } from '../projects'
import { connectPage } from '../shell/testing'
import { showBoard, useBoardStore } from './board-store'
import { saveCardOrder } from './card-order'
import { createCard } from './create-card'
import type { BoardCards } from './model/board-cards'

// The new cards belong to a column that already shows three of another project, so a place behind
// their own project's cards alone would not be enough.
it('a task stands where it was typed, below the cards of all projects', async () => {
  const backend = startTestBackend()
  connectPage((channel, payload) => backend.request(channel, payload))
  const other = backend.invoke('projects:create', { name: 'Ремонт' })
  for (const title of ['Краска', 'Кисти', 'Обои']) {
    backend.invoke('items:create', { type: 'task', title, project_id: other.id })
  }
  useProjectsStore.getState().setProjects(backend.invoke('projects:list'))
  useItemsStore.getState().setItems(backend.invoke('items:list'))
  // A function, so that each call reads the store anew and sees the cards made since.
  const column = () => getBoardColumnTasks(useItemsStore.getState().items, 'todo')
  showBoard({
    getColumnTasks: column,
    passesFilters: () => true,
  } as Partial<BoardCards> as BoardCards)

  const titles = ['Краска', 'Кисти', 'Обои', 'Позвонить', 'Написать']
  // The first three titles exist already; the last two are typed here, one after the other.
  for (const title of titles.slice(3)) await createCard('todo', title)
  expect(column().map(card => card.title)).toEqual(titles)
  expect(useBoardStore.getState().madeId).toBe(column().at(-1)?.id)
  // The order has to reach the backend before the items are read back. The second comparison then
  // checks what was saved, not what the store still held.
  await saveCardOrder()
  useItemsStore.getState().setItems(backend.invoke('items:list'))
  expect(column().map(card => card.title)).toEqual(titles)
  await backend.close()
})
