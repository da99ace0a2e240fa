/*
 * Checks how `items:changed` events are gathered: a burst comes out as one event that names pages
 * and fields, or only their project, or nothing. Each test starts with 21 pages, and listens only
 * after the events of their creation have passed.
 */
import { afterEach, beforeEach, expect, it } from 'vitest'
import type { Events } from '../shared/channels/index'
import type { Item } from '../shared/records'
import { startTestBackend, type TestBackend } from './testing'

type Change = Events['items:changed']

let app: TestBackend
let pages: Item[]
let changes: Change[]
beforeEach(async () => {
  app = startTestBackend()
  // One page more than the 20 that a gathered change may name.
  pages = Array.from({ length: 21 }, (_, number) =>
    app.invoke('items:create', { type: 'note', title: `${number}`, project_id: app.projectId }),
  )
  await quiet()
  changes = []
  app.backend.onEvent((name, payload) => {
    if (name === 'items:changed') changes.push(payload as Change)
  })
})
afterEach(() => app.close())

// Longer than changes are gathered.
const quiet = () => new Promise(resolve => setTimeout(resolve, 250))
const save = (number: number, change: { title?: string; body?: string; project_id?: string }) => {
  app.clock.pass(1000)
  return app.invoke('items:update', { id: pages[number]?.id ?? '', ...change })
}

it('a saved text is told of once, as the text of this page', async () => {
  // The title is sent as it was, so only `body` may be listed.
  const { id, title, updated_at } = save(0, { title: '0', body: '<p>Текст</p>' })
  await quiet()
  expect(title).toBe('0')
  expect(changes).toEqual([
    { projectId: app.projectId, items: [{ id, updated_at, fields: ['body'] }] },
  ])
})

it('a burst of changes is told of as one, each page with all its fields', async () => {
  save(0, { title: 'Новая' })
  const other = save(1, { body: 'Раз' })
  const { id, updated_at } = save(0, { body: 'Два' })
  await quiet()
  // Page 0 keeps its first place in the list, but has the `updated_at` of its later save and the
  // fields of both.
  expect(changes).toEqual([
    {
      projectId: app.projectId,
      items: [
        { id, updated_at, fields: ['title', 'body'] },
        { id: other.id, updated_at: other.updated_at, fields: ['body'] },
      ],
    },
  ])
})

it.each<[string, () => unknown]>([
  ['a deletion', () => app.invoke('items:delete', { id: pages[1]?.id ?? '' })],
  [
    'a new folder',
    () => app.invoke('item-folders:create', { project_id: app.projectId, name: 'П' }),
  ],
  [
    'a new order of the tree',
    () =>
      app.invoke('items:reorder-sidebar', {
        project_id: app.projectId,
        folder_id: null,
        item_ids: pages.map(({ id }) => id).reverse(),
      }),
  ],
  ['more than twenty pages', () => pages.map((_, number) => save(number, { body: 'Текст' }))],
])('%s in a burst leaves only the project to tell of', async (_name, act) => {
  save(0, { body: 'Один' })
  act()
  save(0, { body: 'Два' })
  await quiet()
  // Once one change of a burst names no pages, the save after it can't bring them back.
  expect(changes).toEqual([{ projectId: app.projectId }])
})

it('a move into another project leaves nothing to tell of', async () => {
  const { id } = app.invoke('projects:create', { name: 'Другой' })
  // Creating the project may send an event too. It is waited for and thrown away, so that only the
  // move is looked at.
  await quiet()
  changes = []
  save(0, { project_id: id })
  await quiet()
  expect(changes).toEqual([{}])
})
