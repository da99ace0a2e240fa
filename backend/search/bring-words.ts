import type { ItemRow } from '../items/rows'
import { enterWords } from '../items/write'
import type { ChangedRow } from '../store/row-notes'
import type { Store } from '../store/store'
import { indexedText } from '../texts/body-text'

// The indexes of words are no tables of their own. In a copy whose tables follow the store they are
// made of what these say. Pauses after each text.
export function* bringWords(copy: Store, changed: readonly ChangedRow[]): Generator<void> {
  const keysOf = (name: string) => changed.flatMap(({ key, table }) => (table === name ? key : []))
  // Words come from two tables each, and one of them may come into the copy before the other.
  const rowsOf = (table: string, sql: string, other: string) => {
    const rows = copy.all<{ row: number }>(sql, JSON.stringify(keysOf(other)))
    return new Set([...keysOf(table), ...rows.map(({ row }) => row)])
  }
  const ofBodies = 'SELECT row FROM items WHERE id IN (SELECT value FROM json_each(?))'
  for (const row of rowsOf('items', ofBodies, 'item_bodies')) {
    const item = copy.get<ItemRow>('SELECT * FROM items WHERE row = ?', row)
    if (item) enterWords(copy, item)
    else copy.run('DELETE FROM search_index WHERE rowid = ?', row)
    yield
  }
  const ofFiles = `SELECT row FROM file_texts WHERE file_id IN (
    SELECT id FROM files WHERE row IN (SELECT value FROM json_each(?)))`
  for (const row of rowsOf('file_texts', ofFiles, 'files')) {
    copy.run('DELETE FROM file_index WHERE rowid = ?', row)
    const part = copy.get<{ row: number; name: string; text: string }>(
      `SELECT file_texts.row, name, text FROM file_texts JOIN files ON files.id = file_id
       WHERE file_texts.row = ?`,
      row,
    )
    if (part) enterFileWords(copy, part.row, part.name, part.text)
    yield
  }
}

export function enterFileWords(store: Store, row: number, name: string, text: string): void {
  store.run(
    'INSERT INTO file_index (rowid, name, text) VALUES (?, ?, ?)',
    ...[row, indexedText(name), indexedText(text + partsOf(text))],
  )
}

// Whether "north-west" was parted at its own hyphen, nobody knows: it is found either way.
function partsOf(text: string): string {
  const words = text.matchAll(/\u00ad(?<=(\p{L}+)\u00ad)(?=(\p{L}+))/gu)
  return [...words].map(([, start, end]) => `\n${start} ${end}`).join('')
}
