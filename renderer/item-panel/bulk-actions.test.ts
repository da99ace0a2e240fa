// @vitest-environment jsdom
import { expect, it } from 'vitest'
import { startTestBackend } from '../../backend/testing'
import { getBoardColumnTasks } from '../../shared/board/reorder'
import type { Item } from '../../shared/records'
import { duplicateItem, itemOperations } from '../items'
import { connectWorkspacePorts } from '../shell'
import { connectPage } from '../shell/testing'
import { invoke, newestUndo, undoBy, useToastStore } from '../ui'
import { bulkActions } from './bulk-actions'
import { removeEntry } from './checklist/remove-entry'
import { editedItem, editItem, flushItemEdits } from './item-edits'

// Runs against a test backend, so order and undo are checked on what is really stored.
it('cards that were archived or finished by mistake come back to where they stood', async () => {
  const backend = startTestBackend()
  connectPage((channel, payload) => backend.request(channel, payload))
  connectWorkspacePorts({ flushItemPanelSave: async () => {} })
  const titles = ['Аренда', 'Врач', 'Почта', 'Счёт']
  for (const title of titles) {
    backend.invoke('items:create', { type: 'task', title, project_id: backend.projectId })
  }
  await itemOperations.fetchItems()
  // Asks the backend anew each time; the cards held by the page could hide a change that was never
  // stored.
  const column = () => getBoardColumnTasks(backend.invoke('items:list'), 'todo')
  const left = () => column().map(card => card.title)
  // The two in the middle, "Врач" and "Почта": put back at either end, they would break the order
  // expected below.
  await bulkActions.archive(column().slice(1, 3))
  expect(left()).toEqual(['Аренда', 'Счёт'])
  // Presses the first button of the newest message, as a user would.
  const undo = () => useToastStore.getState().toasts.at(-1)?.actions?.[0]?.onClick()
  undo()
  // Polled, because the button does not return the promise of the work it starts.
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
    ({ project_id }: Item) => invoke('items:create', { type: 'note', title: 'Отчёт', project_id }),
    bulkActions.finish,
    (card: Item) => bulkActions.move([card], 'done'),
    (card: Item) => editItem(card.id, { priority: 'high' }),
    () => invoke('item-folders:create', { project_id: backend.projectId, name: 'Письма' }),
    () => invoke('llm:apply-action', { actionId: 'правка' }).catch(() => {}),
  ]
  // Each round puts up a message with a way back, makes one change and expects that way back to be
  // gone. The last change may fail; its error is swallowed, and the same is expected.
  for (const change of changes) {
    const [card] = column()
    if (!card) throw new Error('The column is empty')
    useToastStore.getState().push('Удалено', 'info', { actions: [undoBy(() => {})] })
    expect(newestUndo()).not.toBeNull()
    await change(card)
    expect(newestUndo()).toBeNull()
  }
  // What offers one leaves those before it.
  const id = column()[0]?.id ?? ''
  // Each removal adds its own undo. They are called newest first: "хлеб" returns, then "молоко",
  // and the list must be as it was, order included.
  const checklist = ['молоко', 'хлеб'].map(text => ({ id: text, text, done: false }))
  editItem(id, { checklist })
  for (const entry of checklist) removeEntry(id, entry.id)
  for (const _entry of checklist) newestUndo()?.()
  expect(editedItem(id)?.checklist).toEqual(checklist)
  // The edits are sent while the backend can still answer.
  await flushItemEdits()
  await backend.close()
})
