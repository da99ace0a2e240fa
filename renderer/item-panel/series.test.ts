// @vitest-environment jsdom
import { expect, it } from 'vitest'
import { startTestBackend } from '../../backend/testing'
import type { Item } from '../../shared/records'
import { itemOperations } from '../items'
import { connectWorkspacePorts } from '../shell'
import { connectPage } from '../shell/testing'
import { useToastStore } from '../ui'
import { bulkActions } from './bulk-actions'
import { editItem } from './item-edits'

// A row holds words for the test's name, the start of the expected message and one way to end a
// weekly task. The steps below are the same for every row.
it.each<[string, string, (item: Item) => unknown]>([
  ['finished by its card', 'Выполнена', bulkActions.finish],
  ['finished by a menu', 'Выполнена', item => bulkActions.complete([item])],
  ['moved into the last column', 'Выполнена', item => bulkActions.move([item], 'done')],
  ['finished in its properties', 'Выполнена', ({ id }) => editItem(id, { status: 'done' })],
  ['archived', 'В архиве', item => bulkActions.archive([item])],
])('says that the whole series is %s, and takes it back', async (_name, told, act) => {
  const backend = startTestBackend()
  connectPage((channel, payload) => backend.request(channel, payload))
  connectWorkspacePorts({ flushItemPanelSave: async () => {} })
  // The toasts live in a store that outlasts a test, and the whole list is compared below, so it
  // has to start empty.
  useToastStore.setState({ toasts: [] })
  const task = { type: 'task', title: 'Зарядка', project_id: backend.projectId } as const
  const { id } = backend.invoke('items:create', { ...task, due_date: '2026-03-05' })
  // Kept for its status, which is the one that taking back must restore.
  const item = backend.invoke('items:update', { id, recurrence: 'weekly' })
  // The task was written straight to the backend, so the client's own list has to be read before
  // an action runs.
  await itemOperations.fetchItems()
  // Not awaited, as a row may return anything; the poll below waits for the message instead.
  act(item)
  const toasts = () => useToastStore.getState().toasts
  await expect
    .poll(() => toasts().map(toast => toast.message))
    .toEqual([`${told} вся серия · Зарядка`])
  // Asks the backend and not the store, so the change and its undoing must both have been stored.
  const status = () => backend.invoke('items:get', { id })?.status
  expect(status()).not.toBe(item.status)
  toasts()[0]?.actions?.[0]?.onClick()
  await expect.poll(status).toBe(item.status)
  await backend.close()
})

it('tells of several series at once, and takes all of them back', async () => {
  const backend = startTestBackend()
  connectPage((channel, payload) => backend.request(channel, payload))
  connectWorkspacePorts({ flushItemPanelSave: async () => {} })
  useToastStore.setState({ toasts: [] })
  const titles = ['Аренда', 'Бег', 'Свет', 'Связь', 'Сон', 'Сад']
  for (const title of titles) {
    const task = { type: 'task', title, project_id: backend.projectId } as const
    const { id } = backend.invoke('items:create', { ...task, due_date: '2026-03-05' })
    backend.invoke('items:update', { id, recurrence: 'weekly' })
  }
  await itemOperations.fetchItems()
  // The distinct statuses of all items: six tasks with the same status give a set of one.
  const states = () => new Set(backend.invoke('items:list').map(({ status }) => status))
  const before = states()
  await bulkActions.move(backend.invoke('items:list'), 'done')
  const { toasts } = useToastStore.getState()
  // One move of six series gives one message, not six.
  expect(toasts).toHaveLength(1)
  // Those that were changed at the same moment come in any order.
  const told = toasts[0]?.message.split(': ')[1]?.split(', ')
  expect(told?.sort()).toEqual(titles.sort())
  expect(states()).not.toEqual(before)
  toasts[0]?.actions?.[0]?.onClick()
  await expect.poll(states).toEqual(before)
  await backend.close()
})
