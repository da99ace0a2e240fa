/*
 * Runs the item channels against a backend that is started anew for each test, so a test sees only
 * what it has made itself. Most steps go through app.invoke, as a page would ask. SQL through
 * app.store.run sets up states that a request would not give so directly, such as a bare lock,
 * equal ranks or a failing write, and app.clock moves the time by hand. Titles and messages are
 * Russian, so the expected texts depend on that language.
 */
import { afterEach, beforeEach, describe, expect, it } from 'vitest'
import type { Item } from '../../shared/records'
import { migrations } from '../store/migrations'
import { startTestBackend, type TestBackend } from '../testing'

let app: TestBackend
beforeEach(() => {
  app = startTestBackend()
})
afterEach(() => app.close())

/**
 * The given fields are spread last, so they win over each default, including the type: a diagram
 * is made with this too.
 */
function page(fields: Partial<Item> = {}): Item {
  return app.invoke('items:create', {
    type: 'note',
    title: 'Страница',
    project_id: app.projectId,
    body: '<p>Текст</p>',
    prepend_note_date: false,
    ...(fields as { title?: string }),
  })
}

function task(title: string, status?: string): Item {
  // The status is left out unless given, not sent as undefined, so that the backend picks the
  // column itself.
  return app.invoke('items:create', {
    type: 'task',
    title,
    project_id: app.projectId,
    ...(status && { status }),
  })
}

/**
 * Null stands for an item that is in the trash or gone for good.
 */
const reread = (id: string) => app.invoke('items:get', { id })

describe('a new item', () => {
  it('gets an address from its title that no other item of the project has', () => {
    const slugs = [
      page({ title: 'Ёжик в тумане!' }),
      page({ title: 'ёжик  в тумане' }),
      page({ title: '???' }),
    ]
    // Case, the second space and the exclamation mark don't make an address differ, so the second
    // page needs a number. '???' leaves no character to use and falls back to 'page'.
    expect(slugs.map(item => item.slug)).toEqual(['ёжик-в-тумане', 'ёжик-в-тумане-2', 'page'])
    // Links to a page that is gone, or that another device made, must not lead to the next new one.
    const blank = () => page({ title: 'Новая страница' })
    const { id, slug } = blank()
    app.invoke('items:discard-draft', { id })
    // The draft is gone from the items, yet its address stays taken.
    expect(blank().slug).not.toBe(slug)
  })

  it('stands on the board as a task, last in the first column, else in the tree', () => {
    const [first, second, other] = [task('Раз'), task('Два'), page()]
    expect(first).toMatchObject({
      on_board: true,
      status: 'todo',
      priority: 'medium',
      all_day: true,
    })
    // Ranks are strings and compare as text: the later card must have the greater one.
    expect((first.board_rank ?? '') < (second.board_rank ?? '')).toBe(true)
    expect(other).toMatchObject({ on_board: false, body: '<p>Текст</p>', links: [] })
  })

  it('refuses content that comes from a page with a lock', () => {
    const source = page()
    // Sets the flag alone, without the other work of a real lock.
    app.store.run('UPDATE items SET locked = 1 WHERE id = ?', source.id)
    expect(() =>
      app.invoke('items:create', {
        type: 'note',
        title: 'Копия',
        project_id: app.projectId,
        source_item_id: source.id,
      }),
    ).toThrow('Страница заблокирована — снимите замок, чтобы переносить её содержимое')
  })
})

describe('a change', () => {
  it('writes the fields it names and no others', () => {
    const item = page()
    app.clock.pass(1000)
    const updated = app.invoke('items:update', { id: item.id, due_date: '2026-03-09' })
    // Comparing with the whole earlier item shows that no unnamed field has moved. The second that
    // passed before makes the new time differ from the old.
    expect(updated).toEqual({
      ...item,
      due_date: '2026-03-09',
      updated_at: app.clock.now.toISOString(),
    })
    // Null clears both fields, but a cleared body comes back as an empty string, not as null.
    expect(app.invoke('items:update', { id: item.id, due_date: null, body: null })).toMatchObject({
      due_date: null,
      body: '',
      title: 'Страница',
    })
  })

  it('that changes nothing makes neither a version nor a new time', () => {
    const item = page()
    app.clock.pass(60 * 60 * 1000)
    // After an hour a real change would show a later updated_at, so equality with the first answer
    // proves that nothing was written. The one version in the list is the one from the creation.
    expect(app.invoke('items:update', { id: item.id, title: item.title, body: item.body })).toEqual(
      item,
    )
    expect(app.invoke('versions:list', { itemId: item.id })).toHaveLength(1)
  })

  it('never shows or overwrites the content of a page with a lock', () => {
    const item = page()
    app.store.run('UPDATE items SET locked = 1 WHERE id = ?', item.id)
    const hidden = reread(item.id)
    // The body stays as a key with null, while checklist and links are missing altogether: a page
    // can tell hidden content from empty content.
    expect(hidden?.body).toBeNull()
    expect(hidden).not.toHaveProperty('checklist')
    expect(hidden).not.toHaveProperty('links')
    // Even clearing the text is refused, as an empty string is still a new content. The title is
    // no content and may change.
    expect(() => app.invoke('items:update', { id: item.id, body: '' })).toThrow('заблокирована')
    expect(app.invoke('items:update', { id: item.id, title: 'Новый' }).title).toBe('Новый')
  })

  it('into another project keeps the old address working and takes a free one there', () => {
    const other = app.invoke('projects:create', { name: 'Другой' })
    // Takes the address 'страница' in the target project, so the page that moves in has to become
    // 'страница-2'.
    app.invoke('items:create', { type: 'note', title: 'Страница', project_id: other.id })
    const item = page()
    const moved = app.invoke('items:update', { id: item.id, project_id: other.id })
    expect(moved.slug).toBe('страница-2')
    // The old address must go on working, the new one even with a wrong type and a full stop
    // behind it, as at the end of a sentence, and the id alone behind a hash sign.
    const addresses = [
      `${app.projectId}/note/страница`,
      `${other.id}/task/страница-2.`,
      `#${item.id}`,
    ]
    for (const address of addresses) {
      expect(app.invoke('items:resolve-ref', { ref: address })?.item.id).toBe(item.id)
    }
  })
})

describe('the board', () => {
  it('moves one card and leaves the ranks of the others', () => {
    const [a, b, c] = [task('А'), task('Б'), task('В')]
    // The list wants В, А, Б. Only В gets a new rank, below that of А, so it is the only item in
    // the answer. An id that no longer exists is passed over, and an empty column is no error.
    const changed = app.invoke('items:reorder', {
      updates: [
        { status: 'todo', item_ids: [c.id, a.id, b.id, 't_gone'] },
        { status: 'done', item_ids: [] },
      ],
    })
    expect(changed.map(item => item.id)).toEqual([c.id])
    expect((changed[0]?.board_rank ?? '') < (a.board_rank ?? '')).toBe(true)
  })

  it('leaves the time of their last change to cards that only make way', () => {
    const [a, b] = [task('А'), task('Б')]
    // A time that no clock here would give: any write that touches updated_at would show.
    app.store.run(`UPDATE items SET updated_at = '2020'`)
    const status = b.status
    app.invoke('items:reorder', { updates: [{ status, item_ids: [b.id, a.id] }] })
    // Both cards stay in their column, so neither the one that moves nor the one that makes way
    // counts as changed.
    expect([a, b].map(({ id }) => reread(id)?.updated_at)).toEqual(['2020', '2020'])
  })

  it('completes many cards or none of them', () => {
    const [a, b] = [task('А'), task('Б')]
    // The valid id comes first on purpose: its change would already be made when the missing one
    // fails, and has to be undone with it.
    expect(() => app.invoke('items:complete-many', { ids: [a.id, 't_gone'] })).toThrow(
      'Элемент не найден',
    )
    expect(reread(a.id)?.status).toBe('todo')
    const done = app.invoke('items:complete-many', { ids: [a.id, b.id] })
    expect(done.map(item => item.status)).toEqual(['done', 'done'])
  })
})

describe('a move into the tree', () => {
  it('puts a card behind the pages that are there', () => {
    const [card, first, second] = [task('Дело'), page(), page()]
    // The card is the oldest of the three, so only its move can explain the last place.
    app.invoke('items:move-to-tree', { id: card.id, project_id: app.projectId, folder_id: null })
    const { notesByProject } = app.invoke('sidebar:today')
    expect(notesByProject[app.projectId]?.map(item => item.id)).toEqual([
      first.id,
      second.id,
      card.id,
    ])
  })

  it('can be taken back whole, also twice', () => {
    const other = app.invoke('projects:create', { name: 'Другой' })
    const item = app.invoke('items:update', {
      id: task('Встреча', 'in_progress').id,
      due_date: '2026-03-09',
      recurrence: '{"freq":"daily"}',
    })
    const target = { id: item.id, project_id: other.id, folder_id: null }
    // With this flag a repeating item is refused before anything changes; the same target then
    // works without it.
    expect(() =>
      app.invoke('items:move-to-tree', { ...target, require_no_recurrence: true }),
    ).toThrow('сначала снимите повторение')
    const {
      undoToken,
      effects,
      item: moved,
    } = app.invoke('items:move-to-tree', {
      ...target,
      clear_schedule: true,
    })
    expect(moved).toMatchObject({ on_board: false, due_date: null, recurrence: null })
    expect(effects).toEqual({ leftBoard: true, clearedSchedule: true, clearedRecurrence: true })

    // A change made between the move and its undoing. The undo must bring back place, schedule and
    // recurrence but leave this title, so it can't simply restore the former row.
    app.invoke('items:update', { id: item.id, title: 'Переименована' })
    const undone = app.invoke('items:undo-move-to-tree', { token: undoToken })
    expect(undone).toMatchObject({
      slugChanged: false,
      item: {
        ...item,
        title: 'Переименована',
        updated_at: expect.anything(),
        active_version_id: expect.anything(),
      },
    })
    // The token is not used up: a request that is sent twice gets the same answer, not an error.
    expect(app.invoke('items:undo-move-to-tree', { token: undoToken })).toEqual(undone)
  })
})

describe('a move into a folder', () => {
  // Title and folder of each page, in the order in which the sidebar shows them.
  const tree = () =>
    app
      .invoke('sidebar:today')
      .notesByProject[app.projectId]?.map(({ title, sidebar_folder_id }) => [
        title,
        sidebar_folder_id,
      ])
  const folder = () =>
    app.invoke('item-folders:create', { project_id: app.projectId, name: 'Папка' }).id

  it('counts before the folder is deleted, also in the folders below that', () => {
    const inProject = { project_id: app.projectId }
    const [outer, folder_id] = [folder(), folder()]
    app.invoke('item-folders:move', { ...inProject, id: folder_id, parent_id: outer, index: 0 })
    for (const title of ['1', '2']) {
      app.invoke('items:move-to-folder', { item_id: page({ title }).id, folder_id })
    }
    const count = (id: string) => app.invoke('item-folders:count-items', { ...inProject, id })
    // Notes, diagrams and folders count what lies directly inside, pages what lies in the folders
    // below. The outer folder thus has 1 folder and 2 pages but 0 notes; the inner one has 2 notes
    // and 0 pages.
    expect(count(outer)).toEqual({ notes: 0, diagrams: 0, folders: 1, pages: 2 })
    expect(count(folder_id)).toEqual({ notes: 2, diagrams: 0, folders: 0, pages: 0 })
  })

  it('takes its place in one request, and the same request takes it back there', () => {
    const [a, b, c] = [page({ title: 'А' }), page({ title: 'Б' }), page({ title: 'В' })]
    const folder_id = folder()
    const inside = [page({ title: '1' }), page({ title: '2' })].map(({ id }) =>
      app.invoke('items:move-to-folder', { item_id: id, folder_id }),
    )
    // The defaults only satisfy the type; both pages are there.
    const [one = a, two = a] = inside
    const before = tree()

    // The list names А between the pages of the folder though it lies outside. It must be ignored,
    // not pulled in: the folder ends up as 1, Б, 2 and А stays at the top.
    app.invoke('items:move-to-folder', {
      item_id: b.id,
      folder_id,
      // One of them was moved away since the page drew its list.
      item_ids: [one.id, a.id, b.id, two.id],
    })
    const titles = (id: string | null) => tree()?.flatMap(row => (row[1] === id ? [row[0]] : []))
    expect([titles(folder_id), titles(null)]).toEqual([
      ['1', 'Б', '2'],
      ['А', 'В'],
    ])

    // The undo is an ordinary move with the former list, so Б must land between А and В again and
    // the whole tree must equal the one before.
    const back = { item_id: b.id, folder_id: null, item_ids: [a.id, b.id, c.id] }
    app.invoke('items:move-to-folder', back)
    expect(tree()).toEqual(before)
  })

  it('happens whole or not at all', () => {
    const folder_id = folder()
    // Sorted by id because the ranks are about to be made equal, and then the id alone decides the
    // order. The list sent below has to agree with what is shown.
    const [first, second] = [page({ title: 'А' }), page({ title: 'Б' })]
      .map(item => app.invoke('items:move-to-folder', { item_id: item.id, folder_id }).id)
      .sort()
    // Two windows have put them into the same place: one makes room.
    app.store.run(`UPDATE items SET sidebar_rank = 'a0' WHERE sidebar_folder_id = ?`, folder_id)
    const { id } = page({ title: 'В' })
    const before = tree()
    // Lets the moved page В get its rank but breaks the write to any other page, so the move fails
    // at the neighbour that makes room.
    app.store.run(`CREATE TEMP TRIGGER broken BEFORE UPDATE OF sidebar_rank ON main.items
      WHEN NEW.title <> 'В' BEGIN SELECT RAISE(ABORT, 'broken'); END`)
    const item_ids = [first ?? '', id, second ?? '']
    const move = { item_id: id, folder_id, item_ids }
    // The caller sees the name of the channel, not the message of the database. The tree
    // afterwards shows that В has not kept its new folder either.
    expect(() => app.invoke('items:move-to-folder', move)).toThrow('items:move-to-folder failed')
    expect(tree()).toEqual(before)
  })
})

describe('the trash', () => {
  it('gives an item back with all that it had', () => {
    const target = page({ title: 'Цель' })
    const item = page({ body: `<p data-zelkora-item-id="${target.id}">Ссылка</p>` })
    const { undoId = '' } = app.invoke('items:delete', { id: item.id })
    // Deleting an item that is already in the trash hands out the same undo id, so a repeated
    // request does no harm to the first one's undo.
    expect(app.invoke('items:delete', { id: item.id })).toEqual({ undoId })
    expect(reread(item.id)).toBeNull()
    expect(app.invoke('items:backlinks', { id: target.id })).toEqual([])
    expect(app.invoke('items:trash-list').map(entry => entry.title)).toEqual(['Страница'])

    // The restored item equals the first answer in every field, its address and time included, and
    // its link to the other page counts again.
    expect(app.invoke('items:restore-deleted', { undoId })).toEqual(item)
    expect(app.invoke('items:backlinks', { id: target.id }).map(row => row.id)).toEqual([item.id])
  })

  it('purges nothing that is in use, and everything of what it purges', async () => {
    const [kept, gone] = [page(), page()]
    // This page is not in the trash. The request doesn't fail, but the page must survive it.
    await app.request('items:trash-purge', { id: kept.id })
    app.invoke('items:delete', { id: gone.id })
    await app.request('items:trash-empty')
    expect(reread(kept.id)).not.toBeNull()
    // These tables hold text, history and addresses of an item beside its row. Together with the
    // single row left in the search index, which is that of the kept page, they show that nothing
    // stays behind.
    for (const table of ['item_bodies', 'item_versions', 'item_slugs']) {
      expect(app.store.all(`SELECT 1 FROM ${table} WHERE item_id = ?`, gone.id)).toEqual([])
    }
    expect(app.store.all('SELECT rowid FROM search_index')).toHaveLength(1)
  })
})

describe('a draft', () => {
  // Each row gives a name, what is done to the draft, and whether it may then be discarded. The
  // last one leaves the draft itself alone: a mention of its id in another page's text is enough
  // to keep it.
  it.each<[string, (item: Item) => void, boolean]>([
    ['untouched is gone for good', () => {}, true],
    [
      'with a label stays',
      ({ id }) => app.invoke('items:update', { id, labels: [{ name: 'Важно', color: '#ff0000' }] }),
      false,
    ],
    ['with a kept version stays', ({ id }) => app.invoke('versions:create', { itemId: id }), false],
    ['that a page links to stays', ({ id }) => page({ body: `#${id}` }), false],
  ])('%s', (_name, touch, discarded) => {
    // Title and body are those of a page that nobody has written on, so the step of each row alone
    // decides.
    const draft = page({ title: 'Новая страница', body: '<p><br></p>' })
    touch(draft)
    expect(app.invoke('items:discard-draft', { id: draft.id }).discarded).toBe(discarded)
    expect(reread(draft.id) === null).toBe(discarded)
  })
})

it('puts a copy right behind its original', () => {
  const [a, b] = [page({ title: 'А' }), page({ title: 'Б' })]
  const copy = app.invoke('items:duplicate', { id: a.id })
  expect(copy).toMatchObject({ title: 'А (копия)', body: a.body })
  const ranks = [a, copy, b].map(item => reread(item.id)?.sidebar_rank ?? '')
  // A copy of the array is sorted, since sort works in place and would otherwise compare the array
  // with itself.
  expect([...ranks].sort()).toEqual(ranks)
})

it('tells the copies of a page apart by numbers', () => {
  const { id } = page({ title: 'А' })
  const copy = () => app.invoke('items:duplicate', { id })
  const [first, second] = [copy(), copy()]
  expect([first.title, second.title]).toEqual(['А (копия)', 'А (копия 2)'])
  const [version] = app.invoke('versions:list', { itemId: id })
  // A copy from a version counts in the same row of numbers, so it gets 3 after the copy and copy
  // 2.
  const restored = app.invoke('versions:restore-as-copy', { id: version?.id ?? '' })
  expect(restored.title).toBe('А (копия 3)')
  // Nobody sees that one any more.
  app.invoke('items:delete', { id: second.id })
  // Number 2 is free again once its page is in the trash, and the lowest free number is taken
  // although 3 is in use.
  expect(copy().title).toBe('А (копия 2)')
})

it('gives a copy its own of each drawing that its original alone shows', () => {
  const draw = (title: string) => page({ type: 'diagram', title, body: '' }).id
  const [sketch, plan] = [draw('Эскиз'), draw('План')]
  const shown = (...ids: string[]) =>
    ids.map(id => `<div class="note-diagram-embed" data-diagram-id="${id}"></div>`).join('')
  // This page shows the plan as well, which makes the plan shared. The sketch is shown by the
  // estimate alone.
  page({ title: 'Участок', body: shown(plan) })
  const offer = page({ title: 'Смета', body: shown(sketch, plan) })
  const [version] = app.invoke('versions:list', { itemId: offer.id })
  for (const copy of [
    app.invoke('items:duplicate', { id: offer.id }),
    app.invoke('versions:restore-as-copy', { id: version?.id ?? '' }),
  ]) {
    // Both ways of copying must keep the link to the shared plan and lead to a new sketch. The
    // pattern leaves the end of the title open because the second copy of the sketch carries a
    // number.
    const made = copy.links?.map(id => reread(id)?.title)
    expect(made?.sort()).toEqual(['План', expect.stringMatching(/^Эскиз \(копия/)])
  }
  expect(reread(offer.id)?.body).toBe(shown(sketch, plan))
})

it('knows which pages show a drawing, also in a store of before', () => {
  const [plan, sketch] = ['План', 'Эскиз'].map(
    title => page({ type: 'diagram', title, body: '' }).id,
  )
  // The quoted letter puts other quotation marks before each attribute, so the ids can't be found
  // by the first quote in the text.
  const body = [sketch, plan].map(id => `<p>"А"</p><div data-diagram-id="${id}"></div>`).join('')
  const { id } = page({ body })
  // Empties the table of links and runs the newest migration step that mentions the attribute, as
  // if an older store were opened. The links must come back from the texts alone.
  app.store.run('DELETE FROM item_links')
  app.store.run(migrations.findLast(step => step.includes('data-diagram-id')) ?? '')
  expect(reread(id)?.links).toEqual([plan, sketch])
})

it('leads from a copy to its own headings, and to others as before', () => {
  const { id, slug } = page({ title: 'Договор' })
  // A full address with a heading behind the hash sign. The tests use it once for a heading that
  // the page has and once for 'other1', which it hasn't.
  const linkTo = (name: string) =>
    `<a href="zelkora://${app.projectId}/note/${slug}#${name}" data-tip="Договор" data-zelkora-item-id="${id}" class="zelkora-item-link">см.</a>`
  const heading = '<h2 data-anchor-id="k3xw5">Сроки</h2>'
  const body = `<p>${linkTo('k3xw5')}${linkTo('other1')}<a href="#k3xw5">1</a></p>${heading}`
  app.invoke('items:update', { id, body })
  const wanted = { type: 'note', title: 'Заказ', project_id: app.projectId, body } as const
  for (const copy of [
    app.invoke('items:duplicate', { id }),
    app.invoke('items:create', { ...wanted, from_template: true }),
  ]) {
    // The heading of the copy must have a new name, which is read from the copy itself since it
    // can't be known beforehand.
    const [, name = ''] = /<h2 data-anchor-id="(\w+)">/.exec(copy.body ?? '') ?? []
    expect(name).not.toBe('k3xw5')
    // The full link to the page's own heading becomes a short one with the new name, and the short
    // one follows it. The link to 'other1' still leads to the original, as the copy has no such
    // heading.
    const links = `<a href="#${name}">см.</a>${linkTo('other1')}<a href="#${name}">1</a>`
    expect(copy.body).toContain(`<p>${links}</p>`)
  }
})

it('gives each page made from a template its own drawings, beside it', () => {
  const sketch = page({ type: 'diagram', title: 'Эскиз', body: '' }).id
  const body = `<div class="note-diagram-embed" data-diagram-id="${sketch}"></div>`
  // Two pages show the drawing, so a plain duplicate would share it. A page made from a template
  // must get its own all the same.
  for (const title of ['Образец', 'Старый заказ']) page({ title, body })
  const other = app.invoke('projects:create', { name: 'Заказы' }).id
  const wanted = { type: 'note', title: 'Заказ', project_id: other, body } as const
  const made = [1, 2].map(() => app.invoke('items:create', { ...wanted, from_template: true }))
  const shown = made.flatMap(({ links = [] }) => links)
  // The original and the two copies are three different ids; a shared drawing would make the set
  // smaller. Both copies lie in the project of the new pages, not in that of the template.
  expect(new Set([sketch, ...shown]).size).toBe(3)
  expect(shown.map(id => reread(id)?.project_id)).toEqual([other, other])
})

it('gives the copy of a series the day that its card shows, and those after it', () => {
  const { id } = page({ due_date: '2026-02-02', due_end_date: '2026-02-04' })
  app.invoke('items:update', { id, recurrence: 'weekly' })
  const copy = app.invoke('items:duplicate', { id })
  // From 2 February to 9 March are 35 days, five whole weeks of the series. The end moves by the
  // same 35 days, from the 4th to the 11th, so the span of two days stays, and the copy itself no
  // longer repeats.
  const days = { due_date: '2026-03-09', due_end_date: '2026-03-11' }
  expect(copy).toMatchObject({ ...days, recurrence: null })
})

it('draws the neighbourhood of an item two steps far', () => {
  const far = page({ title: 'Далёкая', body: '{"а": [1, 2]}', body_format: 'text' })
  const near = page({ title: 'Близкая', body: `<p>См. [[${far.id}]]</p>` })
  const focus = page({
    title: 'Середина',
    body: `<a href="zelkora://${app.projectId}/note/близкая">…</a>`,
  })
  const graph = app.invoke('items:link-graph', { id: focus.id, depth: 2 })
  // Each row is title, steps from the middle, links out and links in. The middle page links by
  // address and the near one by id in brackets, so both forms have to count.
  expect(graph?.nodes.map(node => [node.title, node.depth, node.out_count, node.in_count])).toEqual(
    [
      ['Середина', 0, 1, 0],
      ['Близкая', 1, 1, 1],
      ['Далёкая', 2, 0, 1],
    ],
  )
  // The far page is plain text whose content is JSON, and the graph names it so.
  expect(graph?.nodes.map(node => node.language)).toEqual(['plain', 'plain', 'json'])
  expect(graph?.edges).toEqual([
    { source: focus.id, target: near.id },
    { source: near.id, target: far.id },
  ])
})

it('lists every link of an item, also those that its drawing has no room for', () => {
  const focus = page({ title: 'Указатель' })
  const linksTo = (...ids: string[]) => ids.map(id => `[[${id}]]`).join(' ')
  const before = page({ title: 'Договор', body: linksTo(focus.id) })
  // Makes the first linking page older than the next, which is expected ahead of it below.
  app.clock.pass(1000)
  const letters = Array.from({ length: 45 }, () => page({ title: 'Письмо' }).id)
  const both = page({ title: 'Опись', body: linksTo(focus.id, ...letters.slice(0, 2)) })
  app.invoke('items:update', { id: focus.id, body: linksTo(...letters, both.id) })
  const graph = app.invoke('items:link-graph', { id: focus.id, depth: 2 })
  // The focus links to 45 letters and one list, 46 in all. The drawing stops at 40 neighbours, but
  // the outbound list must still hold all 46.
  expect(graph?.nodes.filter(node => node.depth === 1)).toHaveLength(40)
  expect(graph?.outbound).toHaveLength(46)
  // The second value counts the links of a page besides the one to the focus: two letters for the
  // first page, none for the other.
  expect(graph?.backlinks.map(row => [row.id, row.beyond])).toEqual([
    [both.id, 2],
    [before.id, 0],
  ])
})

it('lists items exactly as it answers each of them, without texts', () => {
  // The title and the checklist text hold quotes and braces that would spoil JSON put together
  // without escaping. The task alone gets an optional sort order, and the last page a lock, so the
  // three summaries differ in which fields they have.
  const items = [page({ title: '"}{' }), task('Дело'), page({ title: 'Закрытая' })]
  app.invoke('items:update', {
    id: items[1]?.id ?? '',
    sidebar_sort_order: 1.5,
    checklist: [{ id: 'a', text: 'Купить "хлеб"', done: true }],
  })
  app.store.run('UPDATE items SET locked = 1 WHERE id = ?', items[2]?.id)
  const listed = app.invoke('items:list', { projectId: app.projectId })
  expect(listed).toHaveLength(3)
  for (const summary of listed) {
    // Text and links are taken off the single answer; whatever remains must match the summary,
    // hidden fields included.
    const { body: _body, links: _links, ...item } = reread(summary.id) as Item
    expect(summary).toEqual(item)
  }
})

it('lists what is stored now, whatever has changed it', () => {
  const [first, second] = [page(), task('Дело')]
  const titles = () => app.invoke('items:list').map(item => item.title)
  // Asked once before any change, so that the later answers can't be right merely because they are
  // the first.
  titles()
  app.clock.pass(1000)
  app.invoke('items:update', { id: first.id, title: 'Другая' })
  expect(titles()).toEqual(['Другая', 'Дело'])

  const takenBack = () =>
    app.store.write(() => {
      app.store.run(`UPDATE items SET title = 'Ничья'`)
      // Inside the write the list already shows the new titles. The error then takes them back,
      // and a summary remembered from in between would still say 'Ничья' afterwards.
      expect(titles()).toEqual(['Ничья', 'Ничья'])
      throw new Error('taken back')
    })
  expect(takenBack).toThrow('taken back')
  expect(titles()).toEqual(['Другая', 'Дело'])

  app.invoke('items:delete', { id: second.id })
  expect(titles()).toEqual(['Другая'])
})

it('a list of an item keeps what another window has done to it', () => {
  const { id } = task('Собрать вещи')
  const entry = (name: string, done = false) => ({ id: name, text: name, done })
  // The list that both windows went on from. One of them ticks an entry; the other doesn't know of
  // that and sends the old list with a new entry. Comparing each with this beginning keeps the
  // tick and the addition.
  const began = { checklist: [entry('паспорт'), entry('зарядка')] }
  app.invoke('items:update', { id, ...began })
  app.invoke('items:update', { id, checklist: [entry('паспорт', true), entry('зарядка')], began })
  const checklist = [...began.checklist, entry('аптечка')]
  expect(app.invoke('items:update', { id, checklist, began }).checklist).toEqual([
    entry('паспорт', true),
    entry('зарядка'),
    entry('аптечка'),
  ])
})
