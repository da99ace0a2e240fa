/*
 * Compares lists kept up by noted changes with lists read whole from the same store, after each of
 * many rounds of random edits.
 */
import { expect, it } from 'vitest'
import { copiesOfPage, startTestBackend } from '../testing'
import { TreeLists } from './tree-lists'

it('keeps the lists as the store itself would read them, whatever changes', () => {
  const { close, invoke, projectId, store } = startTestBackend()
  const { id: other } = invoke('projects:create', { name: 'Другой' })
  invoke('items:create', { type: 'note', title: '', project_id: projectId })
  const pages = copiesOfPage(store)
  for (let page = 0; page < 20; page++) pages.make()

  // A fixed seed gives the same edits in each run, so a failure can be repeated.
  let seed = 1
  const random = (below: number) => {
    seed = (seed * 48_271) % 0x7fffffff
    return seed % below
  }
  // Ids run from n_1 up to the number made. One already deleted matches no row, and nothing
  // changes.
  const change = (what: string) => () =>
    store.run(`UPDATE items SET ${what} WHERE id = ?`, `n_${1 + random(pages.made())}`)
  const changes = [
    pages.make,
    () => store.run('DELETE FROM items WHERE id = ?', `n_${1 + random(pages.made())}`),
    change("deleted_at = IIF(deleted_at IS NULL, '2026', NULL)"),
    change(`project_id = IIF(project_id = '${other}', '${projectId}', '${other}')`),
    change("type = IIF(type = 'note', 'diagram', 'note')"),
    change('on_board = 1 - on_board'),
    change(`title = title || 'x, "'`),
    change("sidebar_rank = 'a' || abs(random() % 9)"),
    // A whole project empties.
    () => random(10) === 0 && store.run('UPDATE items SET project_id = ?', projectId),
  ]
  const contentOf = (lists: TreeLists) =>
    [...lists.read()].map(([id, { cards, diagrams, pages }]) => {
      // Each text begins with a comma, so the 0 makes it valid JSON: no rows give [0]. Joining
      // hides whether rows came in one text or several.
      const rows = [pages, diagrams].map(rows => JSON.parse(`[0${rows.join('')}]`))
      return [id, ...rows, cards.map(card => JSON.stringify(card)).sort()]
    })
  const kept = new TreeLists(store)
  for (let round = 0; round < 300; round++) {
    for (let count = random(4); count > 0; count--) changes[random(changes.length)]!()
    // The kept lists must read first: a new TreeLists empties changed_tree_items at its first
    // read, and these notes would be lost to the kept one.
    const content = contentOf(kept).sort()
    expect(content).toEqual(contentOf(new TreeLists(store)).sort())
  }
  close()
})
