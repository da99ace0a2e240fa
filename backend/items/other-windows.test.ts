/*
 * Sends the backend requests made from a stale view, such as an old order, old labels or an old
 * body, and expects that what was stored in between survives. The helpers create items and read an
 * order back as a string of titles, so ГАВ stands for a column from its first card to its last. A
 * fresh backend for each test keeps items and ranks from leaking into the next.
 */
import { afterEach, beforeEach, expect, it } from 'vitest'
import type { Item, Label } from '../../shared/records'
import { textMark } from '../../shared/text/text-mark'
import { startTestBackend, type TestBackend } from '../testing'

// A page sends what it knows, and that can be older than what another window has stored.

let app: TestBackend
beforeEach(() => {
  app = startTestBackend()
})
afterEach(() => app.close())

const task = (title: string, status = 'todo') =>
  app.invoke('items:create', { type: 'task', title, project_id: app.projectId, status })
const page = (title: string) =>
  app.invoke('items:create', { type: 'note', title, project_id: app.projectId })
/**
 * A missing rank sorts first. The array is sorted in place, so callers pass one whose old order
 * they don't need.
 */
const titlesBy = (rank: 'board_rank' | 'sidebar_rank', items: Item[]) =>
  items.sort((a, b) => ((a[rank] ?? '') < (b[rank] ?? '') ? -1 : 1)).map(({ title }) => title)
const column = (status: string) =>
  titlesBy(
    'board_rank',
    (app.invoke('items:list') as Item[]).filter(item => item.status === status),
  ).join('')
const idsOf = (items: readonly { id: string }[]) => items.map(({ id }) => id)

it('a drop on the board moves only the card that was dragged', () => {
  const [a, b, c, d] = ['А', 'Б', 'В', 'Г'].map(title => task(title)) as [Item, Item, Item, Item]
  const before = idsOf([a, b, c, d])
  // Another window finishes a card, and drags the last one to the front.
  app.invoke('items:complete', { id: b.id })
  // Still holds Б, which is done by now. The reorder must leave it there and put only Г in front
  // of А and В.
  const toFront = [d.id, ...before.slice(0, 3)]
  app.invoke('items:reorder', {
    updates: [{ status: 'todo', item_ids: toFront }],
    dragged: [{ id: d.id, from: 'todo' }],
  })
  expect([column('todo'), column('done')]).toEqual(['ГАВ', 'Б'])

  // These lists follow the order from the start, with Г last. Since only А was dragged, Г keeps
  // its place at the front.
  app.invoke('items:reorder', {
    updates: [
      { status: 'todo', item_ids: before.filter(id => id !== a.id) },
      { status: 'in_progress', item_ids: [a.id] },
    ],
    dragged: [{ id: a.id, from: 'todo' }],
  })
  // Dragged inside of its column by a window that doesn't know that it was finished.
  app.invoke('items:reorder', {
    updates: [{ status: 'todo', item_ids: idsOf([c, b, a, d]) }],
    dragged: [{ id: b.id, from: 'todo' }],
  })
  expect([column('todo'), column('in_progress'), column('done')]).toEqual(['ГВ', 'А', 'Б'])
})

it('a drop in the tree moves only the row that was dragged', () => {
  const [a, b, c] = ['А', 'Б', 'В'].map(page) as [Item, Item, Item]
  const place = { project_id: app.projectId, folder_id: null }
  const reorder = (items: Item[], dragged: Item) =>
    app.invoke('items:reorder-sidebar', { ...place, item_ids: idsOf(items), dragged: dragged.id })
  reorder([c, a, b], c)
  // This window still believes in the order А, Б, В and drags Б to the front. The stored order is
  // В, А, Б, so moving Б alone gives Б, В, А.
  reorder([b, a, c], b)
  expect(titlesBy('sidebar_rank', app.invoke('items:list') as Item[]).join('')).toBe('БВА')

  const [one, two, three] = ['1', '2', '3'].map(name => app.invoke('projects:create', { name }))
  const space = app.invoke('folders:create', { name: 'Дом' })
  app.invoke('projects:update', { id: two?.id ?? '', folder_id: space.id })
  const [own] = app.invoke('projects:list').filter(({ id }) => id === app.projectId)
  // The list names 2 outside its folder and puts own last. Neither was dragged, so 2 stays in the
  // folder and own comes right after 3.
  app.invoke('projects:reorder', {
    updates: [
      { folder_id: null, project_ids: idsOf([three, one, two, own].flatMap(p => p ?? [])) },
    ],
    dragged: three?.id,
  })
  const places = app.invoke('projects:list').map(({ name, folder_id }) => [name, folder_id])
  expect(places.slice(0, 2).map(([name]) => name)).toEqual(['3', own?.name])
  expect(places.at(-1)).toEqual(['2', space.id])
})

it('labels that are given to many stay beside those that another window gives', () => {
  const label = (name: string): Label => ({ name, color: '#ff0000' })
  const { id } = task('А')
  const began = { labels: [] }
  app.invoke('items:update-many', { updates: [{ id, patch: { labels: [label('раз')] }, began }] })
  // began says that there were no labels yet, so два counts as an addition and раз, stored in
  // between, is kept.
  const updates = [{ id, patch: { labels: [label('два')] }, began }]
  expect(app.invoke('items:update-many', { updates })[0]?.labels).toEqual([
    label('раз'),
    label('два'),
  ])
})

it('taking back leaves alone what was changed since', () => {
  const { id, recurrence } = task('А')
  const noDate = { due_date: null, due_end_date: null, scheduled_at: null, recurrence }
  // left is the item as the change to be taken back returned it, so a difference from it shows
  // what came later.
  const left = app.invoke('items:update', { id, due_date: '2030-01-07' })
  app.invoke('items:update', { id, priority: 'high' })
  const takeBack = () => app.invoke('items:update', { id, ...noDate, left })
  expect(takeBack()).toMatchObject({ due_date: null, priority: 'high' })

  app.invoke('items:update', { id, due_date: '2030-01-07' })
  // With a recurrence set since, the whole schedule stays, even the date that still equals the one
  // in left.
  app.invoke('items:update', { id, recurrence: 'weekly' })
  expect(takeBack()).toMatchObject({ due_date: '2030-01-07', recurrence: 'weekly' })
})

it('taking back leads to the place among the others, whatever the ranks elsewhere are', () => {
  const [, b] = ['А', 'Б', 'В'].map(title => task(title)) as [Item, Item, Item]
  task('Г', 'done')
  const done = app.invoke('items:complete', { id: b.id })
  const { status, board_rank = '' } = b
  app.invoke('items:update', { id: b.id, status, board_rank, left: done })
  expect([column('todo'), column('done')]).toEqual(['АБВ', 'Г'])

  const project_id = app.projectId
  const { id: folder_id } = app.invoke('item-folders:create', { project_id, name: 'Папка' })
  const [, e] = ['Д', 'Е', 'Ё'].map(page) as [Item, Item, Item]
  app.invoke('items:create', { type: 'note', title: 'Ж', project_id, sidebar_folder_id: folder_id })
  const { undoToken } = app.invoke('items:move-to-tree', { id: e.id, project_id, folder_id })
  // Е must come back between Д and Ё. Ж stays in the folder and is left out of the list below.
  app.invoke('items:undo-move-to-tree', { token: undoToken })
  const pages = (app.invoke('items:list') as Item[]).filter(
    item => !item.on_board && item.sidebar_folder_id === null,
  )
  expect(titlesBy('sidebar_rank', pages).join('')).toBe('ДЕЁ')
})

it('what a page sends once more, since it had no answer, goes in once', () => {
  const { id } = page('А')
  const list = (...lines: string[]) =>
    `<ul>${lines.map(line => `<li><p>${line}</p></li>`).join('')}</ul>`
  const began = list('хлеб')
  const save = (pageId: string, body: string) =>
    app.request(
      'items:update',
      { id, body, began_from: textMark(began), began_text: began },
      pageId,
    ) as Item
  app.invoke('items:update', { id, body: began })
  save('other', '<p>хлеб</p>')
  // It has gone on meanwhile.
  for (const word of ['сыр', 'сыр мягкий']) {
    expect(save('one', list('хлеб', word)).body).toBe(`<p>хлеб</p><p>${word}</p>`)
  }
})
