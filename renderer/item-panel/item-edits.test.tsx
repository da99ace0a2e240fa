// @vitest-environment jsdom
import { act, type ReactNode } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, it, vi } from 'vitest'
import type { ChecklistItem, Item } from '../../shared/records'
import { useItemsStore } from '../items'
import { TooltipProvider, useToastStore } from '../ui'
import { ChecklistEditor } from './checklist/checklist-editor'
import { removeEntry } from './checklist/remove-entry'
import { editItem, flushItemEdits, useEditedItem } from './item-edits'

// The backend answers when the test says so.
const requests: { change: Partial<Item>; answer(isStored: boolean): Promise<void> }[] = []

// An invoke adds an entry to requests and stays pending until the test calls its answer. The list
// and the store are shared by the tests below, so the later ones count from the length they find.
vi.stubGlobal('api', {
  on: () => () => {},
  invoke: (_channel: string, change: Partial<Item>) =>
    new Promise((resolve, reject) => {
      requests.push({
        change,
        // Wrapped in act, so that the updates following the answer are applied before the next
        // expectation.
        answer: isStored =>
          act(async () => {
            // Read when the answer is given, not when the request was made: a success returns the
            // item as it then stands in the store, with the change laid over it.
            const item = useItemsStore.getState().items[0]
            if (isStored) resolve({ ...item, ...change })
            else reject(new Error('Хранилище заблокировано'))
          }),
      })
    }),
})
// React warns about act in an environment that does not set this flag.
vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)

const first: ChecklistItem = { id: 'a', text: 'купить', done: false }
// The cast allows an item with only the fields needed here. It stays in the store as t_1 for the
// tests that follow.
useItemsStore.getState().updateLocal({ id: 't_1', checklist: [first] } as Item)

/**
 * Connects the editor as a panel would: it shows the item with its pending edits and sends each
 * new list to editItem.
 */
function Card(): ReactNode {
  const item = useItemsStore(state => state.items[0]) as Item
  const { checklist } = useEditedItem(item)
  return (
    <ChecklistEditor
      value={checklist}
      onChange={list => editItem(item.id, { checklist: list })}
      onRemove={id => removeEntry(item.id, id)}
    />
  )
}

it('keeps every letter of a checklist, however slow its store is', async () => {
  const root = document.body.appendChild(document.createElement('div'))
  await act(async () =>
    createRoot(root).render(
      <TooltipProvider>
        <Card />
      </TooltipProvider>,
    ),
  )
  const field = root.querySelector('textarea')
  // Takes the whole new content of the field, not a single key.
  const type = (text: string) =>
    act(async () => {
      // React listens to the value's own setter.
      Object.getOwnPropertyDescriptor(HTMLTextAreaElement.prototype, 'value')?.set?.call(
        field,
        text,
      )
      // React listens at the root, so an event that did not bubble would never reach onChange.
      field?.dispatchEvent(new Event('input', { bubbles: true }))
    })

  await type('купить ')
  await type('купить м')
  await type('купить молоко')
  expect(field?.value).toBe('купить молоко')
  await requests[0]?.answer(true)
  expect(field?.value).toBe('купить молоко')
  // What was typed while the first request was open goes out as one change with the last text;
  // "купить м" is not sent on its own.
  expect(requests[1]?.change.checklist).toEqual([{ ...first, text: 'купить молоко' }])
  await requests[1]?.answer(false)
  expect(field?.value).toBe('купить молоко')

  // Not awaited yet: the promise depends on a request that the test itself has to answer two lines
  // further down, so waiting here would never end.
  const failed = flushItemEdits()
  await expect.poll(() => requests).toHaveLength(3)
  await requests[2]?.answer(false)
  expect(await failed).toBe(false)
  // It is tried again by itself.
  await expect.poll(() => requests).toHaveLength(4)
  await requests[3]?.answer(true)
  expect(await flushItemEdits()).toBe(true)
  expect(useItemsStore.getState().items[0]?.checklist).toEqual([
    { ...first, text: 'купить молоко' },
  ])
})

it('never takes for its own what another window wrote while a change was on its way', async () => {
  // The first letter serves as the id, so "мои", "мои с" and "мои слова" are one entry at three
  // moments, and "чужие" is the other.
  const list = (...texts: string[]) => texts.map(text => ({ id: text[0] ?? '', text, done: false }))
  const row = (checklist: ChecklistItem[]) =>
    useItemsStore.getState().updateLocal({ id: 't_1', checklist } as Item)
  const sent = requests.length
  row(list('мои', 'чужие'))
  editItem('t_1', { checklist: list('мои с', 'чужие') })
  await expect.poll(() => requests).toHaveLength(sent + 1)
  // The other window's write arrives while the first change is still unanswered. It touches only
  // the second entry.
  row(list('мои', 'чужие слова'))
  editItem('t_1', { checklist: list('мои слова', 'чужие слова') })
  await requests[sent]?.answer(true)
  await expect.poll(() => requests).toHaveLength(sent + 2)
  // The base of the second change is mixed: the own entry as it was last sent, "мои с", and the
  // other one as the store now has it, "чужие слова". Only the first entry then counts as changed
  // here.
  expect(requests[sent + 1]?.change).toMatchObject({
    checklist: list('мои слова', 'чужие слова'),
    began: { checklist: list('мои с', 'чужие слова') },
  })
  await requests[sent + 1]?.answer(true)
})

it('tells that a task went to another project, and leads back', async () => {
  const sent = requests.length
  useItemsStore.getState().updateLocal({ id: 't_1', project_id: 'home', status: 'todo' } as Item)
  editItem('t_1', { project_id: 'work' })
  await expect.poll(() => requests).toHaveLength(sent + 1)
  await requests[sent]?.answer(true)
  // Looks up the newest toast anew at each call, because it appears only after the answer; until
  // then this is undefined and the poll goes on.
  const back = () => useToastStore.getState().toasts.at(-1)?.actions?.[0]
  await expect.poll(back).toBeDefined()
  back()?.onClick()
  await expect.poll(() => requests).toHaveLength(sent + 2)
  // The way back is a request of its own, which names the project being left beside the one
  // returned to.
  expect(requests[sent + 1]?.change).toMatchObject({
    project_id: 'home',
    left: { project_id: 'work' },
  })
  // Answered so that no request for the shared item is still open when the next test begins.
  await requests[sent + 1]?.answer(true)
})

it('stores what else is changed when a lock refuses the checklist', async () => {
  const sent = requests.length
  editItem('t_1', { checklist: [] })
  await expect.poll(() => requests).toHaveLength(sent + 1)
  await requests[sent]?.answer(false)
  editItem('t_1', { priority: 'high' })
  await expect.poll(() => requests).toHaveLength(sent + 2)
  // toEqual instead of toMatchObject, since the point is what is absent: a refused checklist sent
  // along would get the priority refused as well.
  expect(requests[sent + 1]?.change).toEqual({ id: 't_1', priority: 'high' })
  await requests[sent + 1]?.answer(true)
  expect(useItemsStore.getState().items[0]?.priority).toBe('high')
})
