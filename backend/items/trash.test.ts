/*
 * Checks what becomes of deleted items: that purging frees files and database space, that
 * restoring finds a place for what comes back, and that the thirty days in the trash hold when
 * clocks are wrong. Requests go through `app`, a new backend on disk for each test. The clock
 * tests start further backends, or call `purgeExpired` directly, on the same `app.store` with a
 * shifted `now`. What one start notes about time stays in that store for the next, so the order of
 * the days in those lists is part of the test.
 */
import { createHash } from 'node:crypto'
import { existsSync, statSync } from 'node:fs'
import { join } from 'node:path'
import { setImmediate as nextTurn } from 'node:timers/promises'
import { addDays, addHours } from 'date-fns'
import { afterEach, beforeEach, expect, it } from 'vitest'
import { copiesOfPage, startTestBackend, type TestBackend } from '../testing'
import { purgeExpired } from './trash'

let app: TestBackend

// On disk, because the first test measures the database file and looks for attachment files by
// path.
beforeEach(() => {
  app = startTestBackend({ onDisk: true })
})

afterEach(() => app.close())

const page = (title: string, body = '') =>
  app.invoke('items:create', {
    type: 'note',
    title,
    project_id: app.projectId,
    body,
    prepend_note_date: false,
  })

// The first picture is shown by the purged page alone, the second by both pages, so only the
// second may outlive the purge.
it('gives the disk back what only the purged pages needed', async () => {
  const gone = page('Лишняя')
  const kept = page('Нужная')
  const pictures = await Promise.all(
    ['своя', 'общая'].map(text =>
      app.invoke('attachments:save', {
        itemId: gone.id,
        mime: 'image/png',
        bytes: Buffer.from(text),
      }),
    ),
  )
  const shows = pictures.map(({ url, id }) => `<img src="${url}" data-attachment-id="${id}">`)
  // 300,000 different words of up to four characters, about 1.45 million characters with the
  // spaces. They fill both the stored body and the search index, so the purge has plenty to give
  // back.
  const long = Array.from({ length: 300_000 }, (_, place) => place.toString(36)).join(' ')
  app.invoke('items:update', { ...gone, body: `<p>${long}</p>${shows.join('')}` })
  app.invoke('items:update', { ...kept, body: shows[1] })
  const bytes = Buffer.from('счёт')
  await app.invoke('files:attach', {
    itemId: gone.id,
    name: 'счёт.pdf',
    mime: 'application/pdf',
    bytes,
  })
  // The attached file is looked for under the SHA-256 of its bytes, the pictures under their ids.
  const attached = createHash('sha256').update(bytes).digest('hex')
  // Moves what is still in the write-ahead log into the database file. Without this the size taken
  // next could miss the long text, and the comparison at the end would mean little.
  app.store.sql('PRAGMA wal_checkpoint(TRUNCATE)').all()
  const before = statSync(app.home.database).size

  // Deleting has to come first: a purge touches only rows whose `deleted_at` is set.
  app.invoke('items:delete', { id: gone.id })
  app.invoke('items:trash-purge', { id: gone.id })
  const names = [...pictures.map(({ id }) => id), attached]
  const isThere = () => names.map(name => existsSync(join(app.home.attachments, name)))
  // Polled, since files and space may be freed only after the purge request has answered. In
  // order: own picture gone, shared picture kept, attached file gone.
  await expect.poll(isThere).toEqual([false, true, false])
  await expect.poll(() => statSync(app.home.database).size).toBeLessThan(before / 2)
})

it('brings a page back as far as its place is still there', async () => {
  const folder = app.invoke('item-folders:create', { project_id: app.projectId, name: 'Папка' })
  const { id } = page('Отчёт')
  app.invoke('items:move-to-folder', { item_id: id, folder_id: folder.id })
  const file = { itemId: id, name: 'a.txt', mime: 'text/plain', bytes: Buffer.from('a') }
  const { id: fileId } = await app.invoke('files:attach', file)
  // The page goes first and its folder second, so at the restore the folder it lay in is no longer
  // there. The page then lands at the top of its project, with `sidebar_folder_id` null.
  app.invoke('items:delete', { id })
  app.invoke('item-folders:delete', { id: folder.id, project_id: app.projectId })
  const restored = app.invoke('items:trash-restore', { id })
  expect(restored).toMatchObject({ project_id: app.projectId, sidebar_folder_id: null })
  // Deleting only marks the row, so the file is still attached under the same id.
  expect(await app.invoke('files:list', { itemId: id })).toMatchObject([{ id: fileId }])
})

it('brings a card whose column is gone back to the first one, and others to their own', () => {
  const setColumns = (...ids: string[]) => {
    const columns = ids.map(id => ({ id, label: id, color: '#64748b' }))
    app.invoke('settings:save', { kanbanBySpace: { __default__: { columns } } })
  }
  setColumns('todo', 'review', 'done')
  const cards = ['todo', 'review', 'done'].map(status =>
    app.invoke('items:create', { type: 'task', title: '', project_id: app.projectId, status }),
  )
  // A copy of the card in the middle column, with a version kept while it stands there. It is
  // archived rather than deleted, so it reaches the missing column by two other ways below.
  const { id } = app.invoke('items:duplicate', { id: cards[1]?.id ?? '' })
  app.invoke('versions:create', { itemId: id })
  app.invoke('items:update', { id, status: 'archived' })
  for (const card of cards) app.invoke('items:delete', { id: card.id })
  setColumns('todo', 'done')
  const restored = cards.map(card => app.invoke('items:trash-restore', { id: card.id }))
  expect(restored.map(card => card?.status)).toEqual(['todo', 'todo', 'done'])
  // Out of the archive, and out of an old version.
  const left = { status: 'archived' }
  // The status asked for is no column any more, so the answer has to be the first column and not
  // the status as sent.
  expect(app.invoke('items:update', { id, status: 'review', left }).status).toBe('todo')
  const versions = app.invoke('versions:list', { itemId: id })
  const version = versions.find(({ status }) => status === 'review')
  const copy = app.invoke('versions:restore-as-copy', { id: version?.id ?? '' })
  expect(copy.status).toBe('todo')
})

it('brings the project of a page back with it, as it was', () => {
  const { id: projectId } = app.invoke('projects:create', { name: 'Сад' })
  const label_palette = [{ name: 'Грядки', color: '#22c55e' }]
  app.invoke('projects:update', { id: projectId, color: '#a855f7', goal: 'Урожай', label_palette })
  app.invoke('settings:save', { kanbanColumnsByProject: { [projectId]: ['done', 'todo'] } })
  const [first, second] = ['Морковь', 'Лук'].map(title =>
    app.invoke('items:create', { type: 'note', title, project_id: projectId }),
  )
  const inProject = { project_id: projectId }
  const outer = app.invoke('item-folders:create', { ...inProject, name: 'Овощи' })
  const inner = app.invoke('item-folders:create', {
    ...{ ...inProject, name: 'Корнеплоды', parent_id: outer.id },
  })
  app.invoke('items:move-to-folder', { item_id: first!.id, folder_id: inner.id })
  // Folders, project and column choice are read before the deletion, to be compared whole with
  // what comes back.
  const folders = app.invoke('item-folders:list', inProject)
  const project = app.invoke('projects:list').find(each => each.id === projectId)
  const columns = () => app.invoke('settings:get').kanbanColumnsByProject?.[projectId]
  const chosen = columns()

  app.invoke('projects:delete', { id: projectId })
  // Both pages are in the trash, and the name is null because the join finds no project row any
  // more.
  expect(app.invoke('items:trash-list')).toMatchObject([{ project_name: null }, {}])
  expect(columns()).toBeUndefined()
  // The first restore brings the project back, the second finds it there already and must not
  // disturb it.
  for (const item of [first, second]) {
    expect(app.invoke('items:trash-restore', { id: item!.id })?.project_id).toBe(projectId)
  }
  expect(app.invoke('projects:list')).toContainEqual(project)
  expect(app.invoke('item-folders:list', inProject)).toEqual(folders)
  // Holds only if the project's folders return before the page's folder is looked up; otherwise
  // the page would lose its folder.
  expect(app.invoke('items:get', { id: first!.id })?.sidebar_folder_id).toBe(inner.id)
  expect(columns()).toEqual(chosen)
})

it('forgets a deleted project with the last of its pages', () => {
  const { id } = page('Отчёт')
  app.invoke('projects:delete', { id: app.projectId })
  // This was the project's only page, so the purge leaves nothing that could still bring the
  // project back, and its record goes too.
  app.invoke('items:trash-purge', { id })
  expect(app.store.get('SELECT 1 FROM deleted_projects')).toBeUndefined()
})

// A pause is believed only later.
const eachDay = (from: number, to: number) =>
  Array.from({ length: to - from + 1 }, (_, day) => from + day)

it('keeps what was deleted through a start with a wrong clock, and no longer than it should', () => {
  app.invoke('items:delete', { id: page('Лишняя').id })
  const startAfter = (days: number) => {
    // Hours instead of `addDays`, which counts whole days: 29.9 and 30.1 must stay apart.
    const next = startTestBackend({ store: app.store, now: addHours(app.clock.now, days * 24) })
    const count = next.invoke('items:trash-list').length
    next.close()
    return count
  }
  // Also after a pause, by a clock that says something else each time.
  for (const days of [3650, 1, 3650, 3651, 2, 5, 3660, 5000, 14, 3650, ...eachDay(20, 29)]) {
    expect(startAfter(days), `after ${days} days`).toBe(1)
  }
  // The limit lies between these two starts: at 29.9 days there is still a little time left, at
  // 30.1 there is none.
  expect([29.9, 30.1].map(startAfter)).toEqual([1, 0])

  // After a long absence it has to be sure of the time.
  app.clock.now = addDays(app.clock.now, 31)
  // Days now count from the moved clock. By its own date this page would be due after 30 days, yet
  // at 40, 41 and 47.1 it is still kept, and it goes only by 49.
  app.invoke('items:delete', { id: page('Ещё одна').id })
  expect([40, 41, 47.1, 49].map(startAfter)).toEqual([1, 1, 1, 0])
})

it('keeps what was deleted while the clock was years behind for as long as anything else', () => {
  const startAt = (days: number) =>
    startTestBackend({ store: app.store, now: addDays(app.clock.now, days) })
  // Ten years behind, so the page gets dates that look long expired to a right clock: on day 1 it
  // would seem 3651 days old. What keeps it is `since`, which `noteTrashed` never sets earlier
  // than the lasting time.
  const behind = startAt(-3650)
  const { id } = behind.invoke('items:create', {
    type: 'note',
    title: 'Нужная',
    project_id: app.projectId,
  })
  behind.invoke('items:delete', { id })
  behind.close()
  const counts = [-3649, 1, 5, 9, 20, 29, 40, 50, 60].map(days => {
    const next = startAt(days)
    const count = next.invoke('items:trash-list').length
    next.close()
    return count
  })
  expect(counts).toEqual([1, 1, 1, 1, 1, 1, 1, 1, 0])
})

it('keeps what was deleted while the clock was years ahead as long as anything else, and says so', () => {
  const { id } = page('Лишняя')
  page('Нужная')
  const ahead = startTestBackend({ store: app.store, now: addDays(app.clock.now, 3650) })
  // The update puts `updated_at` ahead as well, because `timeLeft` looks at both dates. Dates
  // further ahead than the time left are passed over there, so the page doesn't stay for ten
  // years.
  ahead.invoke('items:update', { id, body: '<p>Ещё слово</p>' })
  ahead.invoke('items:delete', { id })
  ahead.close()
  const left = [0, 1, ...eachDay(2, 29), 29.5, 30.5].map(days => {
    const next = startTestBackend({ store: app.store, now: addHours(app.clock.now, days * 24) })
    const entries = next.invoke('items:trash-list')
    next.close()
    return entries.map(entry => entry.days_left)
  })
  // Days left are rounded up: day 0 gives 30, day 2 gives 28, day 29 gives 1, and day 29.5 with
  // half a day left gives 1 again. At 30.5 the list is empty.
  const expected = [30, 29, ...eachDay(1, 28).toReversed(), 1].map(days => [days])
  expect(left).toEqual([...expected, []])
})

it.each<[string, { deletedBy?: number; wrong: Record<number, number> }]>([
  ['by a clock that is ahead', { deletedBy: 365, wrong: {} }],
  ['by a clock that is behind', { deletedBy: -3650, wrong: {} }],
  ['and two clocks are wrong in a row', { wrong: { 5: 100, 6: 200 } }],
])('keeps what is deleted after a long pause for its thirty days: %s', async (_name, clocks) => {
  const { store } = app
  const { id } = page('Нужная')
  const startAt = async (days: number) => {
    await purgeExpired({ store, now: () => addDays(app.clock.now, days) })
    return store.get('SELECT 1 FROM items WHERE id = ?', id) !== undefined
  }
  await startAt(0)
  // Day 60 after a pause, shifted by the wrong clock: 425 for the one a year ahead, -3590 for the
  // one behind. The third case deletes by a right clock and errs later, where days 5 and 6 read
  // 165 and 266 instead of 65 and 66.
  const deletedAt = addDays(app.clock.now, 60 + (clocks.deletedBy ?? 0))
  store.run('UPDATE items SET deleted_at = ? WHERE id = ?', deletedAt.toISOString(), id)
  await startAt(60 + (clocks.deletedBy ?? 0))
  let days = 1
  // Counts daily looks until the row is gone. The cap at 100 ends the loop for an item that never
  // goes, and the upper bound below then fails.
  while (days < 100 && (await startAt(60 + days + (clocks.wrong[days] ?? 0)))) days++
  expect(days).toBeGreaterThanOrEqual(30)
  expect(days).toBeLessThan(45)
})

it.each(['items:trash-empty', 'projects:remove-label'] as const)(
  'lets others write while thousands are changed: %s',
  async channel => {
    const { projectId, store } = app
    const labels = [{ name: 'Срочно', color: '#000000' }]
    app.invoke('items:update', { id: page('Лишняя').id, labels })
    const copies = copiesOfPage(store)
    // The copies are made in one write. For the trash case everything is then marked as deleted,
    // the labelled page included; any date that isn't null will do.
    store.write(() => {
      while (copies.made() < 2000) copies.make()
      if (channel === 'items:trash-empty') store.run("UPDATE items SET deleted_at = '2026'")
    })
    let isDone = false
    const payload = channel === 'items:trash-empty' ? undefined : { projectId, labelName: 'Срочно' }
    const work = Promise.resolve(app.request(channel, payload)).then(() => {
      isDone = true
    })
    let written = 0
    for (; !isDone; written++) {
      const { id } = page('Новая')
      // Gives the work its turn. The requests around it are answered without waiting, so without
      // this the loop would never let `isDone` become true.
      await nextTurn()
      if (written > 0) app.invoke('items:delete', { id })
    }
    await work
    expect(written).toBeGreaterThan(5)
    // What came to the trash meanwhile stays there.
    const left = app.invoke('items:trash-list').length
    // The page of the first round is never deleted, so 6 rounds leave 5 in the trash. More would
    // mean old copies remained, fewer that new deletions were swept away too.
    expect(left).toBe(written - 1)
    expect(store.get("SELECT 1 FROM items WHERE labels <> '[]'")).toBeUndefined()
  },
)

it('opens with what it can not remove yet', async () => {
  app.invoke('items:delete', { id: page('Лишняя').id })
  // The other programs close this store.
  await new Promise<unknown>(resolve => app.backend.onEvent(resolve))
  // As a full disk does.
  app.store.run(`CREATE TRIGGER full BEFORE DELETE ON items BEGIN SELECT RAISE(ABORT, 'full'); END`)
  const after = (days: number) => addDays(app.clock.now, days)
  // Two looks after the long pause, ten days apart, so that the start on day 120 takes the time as
  // real and tries to purge, which the trigger refuses.
  for (const days of [100, 110]) await purgeExpired({ store: app.store, now: () => after(days) })
  const failed: string[] = []
  const log = { error: (area: string) => failed.push(area) }
  const next = startTestBackend({ store: app.store, now: after(120), log })
  expect(next.invoke('items:trash-list')).toHaveLength(1)
  // Lets the purge begun at the start fail and be logged before the backend closes.
  await nextTurn()
  next.close()
  // Failures of other areas don't count here; the one from the trash has to be logged exactly
  // once.
  expect(failed.filter(area => area === 'trash')).toHaveLength(1)
})
