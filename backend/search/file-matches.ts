/*
 * Tells which attached files of one item answer a search, and gives an excerpt for each. The
 * item's files are read first, then matched in the full-text index, and the stored text of the
 * matching parts is read last, for the excerpts. One set of word forms serves both the index and
 * the excerpts, so the two agree on what counts as a match. A second, wider match runs only when
 * the first finds no file.
 */
import type { SearchFileMatch } from '../../shared/channels/search'
import { isSpreadsheetFile } from '../../shared/code/languages'
import { filesOfItem } from '../items/files-of-item'
import type { Store } from '../store/store'
import { excerptOf } from './excerpt'
import { itemsWithText } from './items-by-files'
import { formsOf, type WordForms } from './word-forms'
import { matchOf } from './words'

interface ItemFile {
  fileId: string
  name: string
  mime: string | null
  kind: 'copy' | 'link'
  hasText: number
}

// Of the files that an item shows, those with all the words in their name or text; when there is
// none, those with a word that the item itself lacks, for they have made it a hit.
export function findFiles(
  store: Store,
  itemId: string,
  words: readonly string[],
): SearchFileMatch[] {
  const item = store.get<{ row: number }>(
    'SELECT row FROM items WHERE id = ? AND locked = 0',
    itemId,
  )
  // A missing or locked item ends here, before any of its file names are read.
  if (!item || words.length === 0) return []
  const files = store.all<ItemFile>(
    `SELECT id AS fileId, name, mime, kind,
       EXISTS (SELECT 1 FROM file_texts WHERE file_id = files.id AND text <> '') AS hasText
     FROM files WHERE id IN (${filesOfItem(':itemId')}) ORDER BY row`,
    { itemId },
  )
  if (files.length === 0) return []
  const forms = formsOf(store, words)
  const whole = withMatch(store, files, matchOf(words, { forms }), words, forms)
  // With a single word the second match would be the same as the first, so it is not run.
  if (whole.length > 0 || words.length === 1) return whole
  // For "budget march" in an item that itself has only "budget", this leaves "march", and files
  // with "march" are shown. If the item has both words itself, nothing is left and no file is
  // shown.
  const lacking = words.filter(
    word => itemsWithText(store, [item.row], matchOf([word], { forms })).length === 0,
  )
  const match = lacking.map(word => matchOf([word], { forms })).join(' OR ')
  return lacking.length > 0 ? withMatch(store, files, match, words, forms) : []
}

function withMatch(
  store: Store,
  files: readonly ItemFile[],
  match: string,
  words: readonly string[],
  forms: WordForms,
): SearchFileMatch[] {
  // The order by part makes the excerpt come from the earliest place in a file. The ids go in as
  // one JSON value, so the statement is the same for any number of files.
  const parts = store.all<{ row: number; file_id: string }>(
    `SELECT row, file_id FROM file_texts WHERE file_id IN (SELECT value FROM json_each(:ids))
       AND row IN (SELECT rowid FROM file_index WHERE file_index MATCH :match) ORDER BY part`,
    { ids: JSON.stringify(files.map(({ fileId }) => fileId)), match },
  )
  return files.flatMap(({ hasText, ...file }) => {
    const rows = parts.filter(part => part.file_id === file.fileId).map(({ row }) => row)
    if (rows.length === 0) return []
    const snippet = firstExcerpt(store, rows, words, forms)
    const isSpreadsheet = isSpreadsheetFile(file.name)
    return { ...file, snippet, isSpreadsheet, hasText: hasText === 1 }
  })
}

// Empty when only the name matches.
function firstExcerpt(
  store: Store,
  rows: readonly number[],
  words: readonly string[],
  forms: WordForms,
): string {
  // The index knows the file name too, so a matching part can lack the words in its text. Then
  // excerptOf gives null and the next part is tried. Texts are read one at a time, as a part can
  // be long.
  for (const row of rows) {
    const part = store.get<{ text: string }>('SELECT text FROM file_texts WHERE row = ?', row)
    const excerpt = excerptOf(part?.text ?? '', words, forms)
    if (excerpt) return excerpt
  }
  return ''
}
