/*
 * Checks that a copy of the store, brought up to date from noted rows, ends up equal to a store
 * that is written to all along. Writes fall before the copy follows, while it does and just before
 * it finishes; then both are dumped table by table and compared.
 */
import { join } from 'node:path'
import { setImmediate as nextTurn } from 'node:timers/promises'
import { afterEach, expect, it, vi } from 'vitest'
import { bringWords, enterFileWords } from '../search/bring-words'
import { startTestBackend } from '../testing'
import { FollowingCopy } from './following-copy'
import { openStore } from './open'
import type { Store } from './store'

const app = startTestBackend({ onDisk: true })
afterEach(() => app.close())

// All that can be read in it, and where the search finds which word.
function contentOf(store: Store): Record<string, string[]> {
  for (const index of ['search_index', 'file_index']) {
    store.run(
      `CREATE VIRTUAL TABLE temp.all_of_${index} USING fts5vocab (main, ${index}, instance)`,
    )
  }
  // Type 'table' leaves out the search indexes and their shadow tables, whose inner layout may
  // differ for the same words; the `all_of_` tables stand in for them.
  const tables = store.all<{ name: string }>(
    `SELECT name FROM pragma_table_list
     WHERE (schema = 'main' AND type = 'table' AND name <> 'sqlite_schema') OR name GLOB 'all_of_*'`,
  )
  const queries = tables.map(({ name }) => `SELECT * FROM "${name}"`)
  return Object.fromEntries(
    [...queries, 'SELECT name, sql FROM sqlite_schema'].map(query => {
      const rows = store.all(query).map(row => JSON.stringify(row))
      return [query, rows.sort()]
    }),
  )
}

it('holds what the store holds, whatever was written since it was begun', async () => {
  const { invoke, projectId: project_id, store } = app
  const write = (title: string) => {
    const body = `<p>${`${title} слово `.repeat(300)}</p>`
    return invoke('items:create', { type: 'note', title, project_id, body }).id
  }
  const pages = Array.from({ length: 60 }, (_, number) => write(`Страница ${number}`))
  const attach = (row: number, itemId: string) => {
    const text = `${row} `.repeat(9)
    store.run(
      `INSERT INTO files (id, item_id, kind, name, mime, size) VALUES (?, ?, 'copy', 'смета', '', 1)`,
      ...[`file ${row}`, itemId],
    )
    store.run(
      'INSERT INTO file_texts (row, file_id, part, text) VALUES (?, ?, 0, ?)',
      ...[row, `file ${row}`, text],
    )
    enterFileWords(store, row, 'смета', text)
  }
  const work = (round: number) => {
    // Three pages leave the list and one joins it, so 60 are 58 after the first round, and no
    // round takes a page of an earlier one.
    const [gone = '', first = '', second = ''] = pages.splice(0, 3)
    pages.push(write(`Новая ${round}`))
    invoke('items:delete', { id: gone })
    invoke('items:trash-purge', { id: gone })
    invoke('items:update', { id: first, title: `Весна ${round}`, body: `<p>снег ${round}</p>` })
    // Each takes the row of the other.
    const move = store.sql('UPDATE templates SET id = ? WHERE id = ?')
    store.run("INSERT INTO templates VALUES (?, 'a', '', ''), (?, 'b', '', '')", first, second)
    // Without the detour by `nobody` both rows would share one id, and the next update would hit
    // both.
    move.run('nobody', first)
    move.run(first, second)
    move.run(second, 'nobody')
    attach(round, first)
    store.run('DELETE FROM file_texts WHERE row = ?', round - 3)
    // Of equal rows without a key one goes.
    const refer = store.sql("INSERT INTO blob_refs (hash, item_id) VALUES ('same', ?)")
    refer.run(second)
    refer.run(second)
    refer.run(second)
    // Two of the three stay; a copy that deleted by value would lose them all.
    store.run('DELETE FROM blob_refs WHERE rowid = (SELECT max(rowid) FROM blob_refs)')
  }

  // Noting starts before the copy is made, or a write in between would reach neither.
  const notes = store.noteRows()
  const path = join(app.home.root, 'copy.db')
  store.copyTo(path)
  for (let round = 1; round <= 5; round++) work(round)
  const copy = new FollowingCopy({ path, key: null }, notes, bringWords)
  // With every step others have their turn.
  let time = 0
  const clock = vi.spyOn(performance, 'now').mockImplementation(() => (time += 1000))
  let isFollowing = true
  const following = copy.follow().finally(() => {
    isFollowing = false
  })
  work(6)
  // Rows from 1000 on can't clash with those of the rounds. Without giving up the turn in each
  // pass, `follow` could not go on and the loop would never end. A failure ends it too, and the
  // `await` below raises it.
  for (let row = 1000; isFollowing; row++) {
    attach(row, pages[0] ?? '')
    await nextTurn()
  }
  await following
  clock.mockRestore()
  work(7)
  copy.finish()
  notes.end()

  const followed = openStore(path)
  expect(contentOf(followed)).toEqual(contentOf(store))
  followed.close()
  // Nobody notes anything any more.
  work(8)
})
