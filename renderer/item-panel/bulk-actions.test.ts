// @vitest-environment jsdom
import { expect, it } from 'vitest'
import { startTestBackend } from '../../backend/testing'
import { getBoardColumnTasks } from '../../shared/board/reorder'
import type { Item } from '../../shared/records'
import { duplicateItem, itemOperations } from '../items'
import { connectWorkspacePorts } from '../shell'
import { connectPage } from '../shell/testing'
import { newestUndo, useToastStore } from '../ui'
import { bulkActions } from './bulk-actions'

it('cards that were archived or finished by mistake come back to where they stood', async () => {
  const backend = startTestBackend()
  connectPage((channel, payload) => backend.request(channel, payload))
  connectWorkspacePorts({ flushItemPanelSave: async () => {} })
  const titles = ['Аренда', 'Врач', 'Почта', 'Счёт']
  for (const title of titles) {
    backend.invoke('items:create', { type: 'task', title, project_id: backend.projectId })
  }
  await itemOperations.fetchItems()
  const column = () => getBoardColumnTasks(backend.invoke('items:list'), 'todo')
  const left = () => column().map(card => card.title)
  await bulkActions.archive(column().slice(1, 3))
  expect(left()).toEqual(['Аренда', 'Счёт'])
  const undo = () => useToastStore.getState().toasts.at(-1)?.actions?.[0]?.onClick()
  undo()
  await expect.poll(left).toEqual(titles)
  // As the board holds them: what was changed last comes first.
  await bulkActions.complete(column().reverse())
  const done = getBoardColumnTasks(backend.invoke('items:list'), 'done')
  expect(done.map(card => card.title)).toEqual(titles)
  undo()
  await expect.poll(left).toEqual(titles)
  // The key takes back nothing older than what offers no way back itself.
  const changes = [
    (card: Item) => duplicateItem(card.id),
    bulkActions.finish,
    (card: Item) => bulkActions.move([card], 'done'),
  ]
  for (const change of changes) {
    const [archived, moved] = column()
    if (!archived || !moved) throw new Error('The column is empty')
    await bulkActions.archive([archived])
    expect(newestUndo()).not.toBeNull()
    await change(moved)
    expect(newestUndo()).toBeNull()
  }
  await backend.close()
})
