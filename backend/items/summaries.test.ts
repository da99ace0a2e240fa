/*
 * Compares the lists kept in memory with fresh reads from the database, over 200 rounds of random
 * changes to the rows and to the set of unlocked items. Each round reads the same lists twice,
 * first outside a write and then inside one.
 */
import { afterEach, beforeEach, expect, it } from 'vitest'
import { copiesOfPage, startTestBackend, type TestBackend } from '../testing'
import { Summaries } from './summaries'

let app: TestBackend
beforeEach(() => {
  app = startTestBackend()
})
afterEach(() => app.close())

it('keeps the lists as the store itself would read them, whatever changes', () => {
  const { invoke, projectId, store } = app
  const { id: other } = invoke('projects:create', { name: 'Другой' })
  const third = invoke('projects:create', { name: 'Третий' })
  const { id } = invoke('items:create', { type: 'note', title: '', project_id: projectId })
  const pages = copiesOfPage(store)
  store.write(() => {
    for (let page = 0; page < 700; page++) pages.make()
  })

  let seed = 1
  // The fixed seed gives the same run each time: it first becomes 48271, and `random(4)` answers
  // 3.
  const random = (below: number) => {
    seed = (seed * 48_271) % 0x7fffffff
    return seed % below
  }
  const some = () => `n_${1 + random(pages.made())}`
  // Only nine different times, so many items share one and their ids decide the order.
  const time = () => `2026-03-0${1 + random(9)}`
  // `Summaries` gets this very set, so a page can open or close without any change to its row.
  const unlockedItems = new Set([id])
  const changes = [
    pages.make,
    () => store.run('DELETE FROM items WHERE id = ?', some()),
    () => store.run('UPDATE items SET deleted_at = ? WHERE id = ?', time(), some()),
    () => store.run('UPDATE items SET updated_at = ? WHERE id = ?', time(), some()),
    () => store.run('UPDATE items SET project_id = ? WHERE id = ?', other, some()),
    () => store.run('UPDATE items SET project_id = ? WHERE id = ?', third.id, some()),
    () => store.run('UPDATE items SET locked = 1 - locked WHERE id = ?', some()),
    () => unlockedItems.add(some()),
    () => unlockedItems.clear(),
  ]
  const summaries = new Summaries({ store, unlockedItems })
  const lists = () => [
    ...[null, projectId, other].map(project => summaries.list(project).rows),
    summaries.list(third.id, 1 + random(60)).rows,
  ]
  for (let round = 0; round < 200; round++) {
    for (let change = random(4); change > 0; change--) changes[random(changes.length)]!()
    // So many that the lists are put in order anew.
    if (round % 50 === 0) store.run('UPDATE items SET updated_at = ? WHERE id > ?', time(), some())
    // Inside a write nothing that was kept is used.
    const begin = seed
    const kept = lists()
    // `lists` draws a random length for the third project; the second read has to draw the same.
    seed = begin
    expect(kept).toEqual(store.write(lists))
  }
})
