import type { Store } from '../store/store'
import { formsOf } from './word-forms'
import { searchedWords } from './words'

// Items that may know something about a question: more of its words, and rarer ones, count more.

export interface RelatedRequest {
  kind: 'related'
  question: string
  projectIds: string[]
  limit: number
}

// Of the longest ones. Short words stand in every text.
const MAX_WORDS = 8
const MIN_CHARS = 4
// Of a long message only the beginning is taken for the question.
const QUESTION_CHARS = 2000

export function relatedItems(store: Store, request: RelatedRequest): string[] {
  const { limit, projectIds, question } = request
  const words = searchedWords(question.slice(0, QUESTION_CHARS)).flatMap(word => word.split(' '))
  const byStem = new Map(
    words.filter(word => word.length >= MIN_CHARS).map(word => [stemOf(word), word]),
  )
  const telling = [...byStem].sort(([a], [b]) => b.length - a.length).slice(0, MAX_WORDS)
  if (telling.length === 0) return []
  const forms = formsOf(
    store,
    telling.map(([, word]) => word),
  )
  const sought = telling.flatMap(([stem, word]) => [
    `"${stem}" *`,
    ...(forms.get(word) ?? []).filter(form => !form.startsWith(stem)).map(form => `"${form}"`),
  ])
  return store
    .all<{ id: string }>(
      `SELECT id FROM search_index JOIN items ON items.row = search_index.rowid
       WHERE search_index MATCH :match AND deleted_at IS NULL AND locked = 0
         AND project_id IN (SELECT value FROM json_each(:projectIds))
       ORDER BY bm25(search_index, 5, 1) LIMIT :limit`,
      {
        // Nothing but letters and digits stands in the quotes.
        match: sought.join(' OR '),
        projectIds: JSON.stringify(projectIds),
        limit,
      },
    )
    .map(({ id }) => id)
}

// Words change their endings, and what is made of them counts, too.
function stemOf(word: string): string {
  if (word.length < 5) return word
  return word.slice(0, word.length < 7 ? -1 : -2)
}
