/*
 * Finds items whose words may be spread over their own text and their attached files. Each word is
 * matched by itself, against the files first and then against the text of the items still lacking
 * it.
 */
import type { Store } from '../store/store'
import type { WordForms } from './word-forms'
import { matchOf } from './words'

const FILES = `SELECT file_id FROM file_texts
  WHERE row IN (SELECT rowid FROM file_index WHERE file_index MATCH :match)`

// The rows of items that have all the words, some of them in their attached files only.
export function itemsByFiles(store: Store, words: readonly string[], forms: WordForms): number[] {
  const matches = words.map(word => matchOf([word], { forms }))
  const byFile = matches.map(match => new Set(itemsWithFile(store, match)))
  // Candidates have at least one word in a file. Say "a" is in files of items 1 and 2, and "b" in
  // a file of 2 only: both start, 2 stays, and 1 stays only if its own text has "b".
  let items = [...new Set(byFile.flatMap(rows => [...rows]))]
  matches.forEach((match, place) => {
    const rows = byFile[place]
    // Only these need the text index, and the list can only shrink from word to word.
    const others = items.filter(row => !rows?.has(row))
    const inText = new Set(others.length > 0 ? itemsWithText(store, others, match) : [])
    items = items.filter(row => rows?.has(row) || inText.has(row))
  })
  return items
}

// An open page can show a file of one with a lock.
function itemsWithFile(store: Store, match: string): number[] {
  const items = store.all<{ row: number }>(
    `SELECT row FROM items WHERE locked = 0 AND id IN (
       SELECT item_id FROM files WHERE id IN (${FILES})
       UNION ALL SELECT item_id FROM file_refs WHERE version_id IS NULL AND file_id IN (${FILES}))`,
    { match },
  )
  return items.map(({ row }) => row)
}

export function itemsWithText(store: Store, rows: readonly number[], match: string): number[] {
  const items = store.all<{ row: number }>(
    `SELECT value AS row FROM json_each(:rows)
     WHERE value IN (SELECT rowid FROM search_index WHERE search_index MATCH :match)`,
    { rows: JSON.stringify(rows), match },
  )
  return items.map(({ row }) => row)
}
