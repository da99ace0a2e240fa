import type { SearchHit } from '../../shared/channels/search'
import { readBody } from '../items/rows'
import type { Store } from '../store/store'
import { bodyText } from './body-text'
import { IN_FILES, IN_TEXT, inTitle, type Order, type Source, selection } from './conditions'
import type { Criteria } from './criteria'
import { excerptOf } from './excerpt'
import { matchOf, startOf, tellingWords } from './words'

interface FoundItem {
  row: number
  id: string
  title: string
  type: string
  status: string
  project_id: string
  project_name: string | null
  body_format: string
  locked: number
}

export function findItems(store: Store, criteria: Criteria): SearchHit[] {
  const words = tellingWords(criteria.words)
  return chosenItems(store, criteria, words).map(({ row, body_format, locked, ...item }) => {
    const isRead = words.length > 0 && !locked
    const text = isRead ? bodyText(item.type, body_format, readBody(store, item.id)) : ''
    return { kind: 'item', ...item, excerpt: excerptOf(text, words) }
  })
}

function chosenItems(store: Store, criteria: Criteria, telling: readonly string[]): FoundItem[] {
  const { limit, sort } = criteria
  // Single letters are looked for in titles alone.
  const isInTitle = telling.length === 0
  const words = isInTitle ? criteria.words : telling
  if (sort === 'relevance' && words.length > 0) {
    const found: FoundItem[] = []
    for (const rank of [wholeTitle(criteria.words), ...ranksOf(words, isInTitle)]) {
      if (found.length < limit) found.push(...take(store, criteria, rank, 'recency', found))
    }
    return found
  }
  const source = words.length > 0 ? everywhere(matchOf(words), isInTitle) : null
  if (sort === 'title') return takeByTitle(store, criteria, source)
  return take(store, criteria, source, sort === 'relevance' ? 'recency' : sort)
}

function everywhere(match: string, isInTitle: boolean): Source {
  return isInTitle ? inTitle(match) : { rows: `${IN_TEXT} UNION ALL ${IN_FILES}`, match }
}

// The title is what was typed.
function wholeTitle(words: readonly string[]): Source {
  return {
    rows: IN_TEXT,
    match: `{title} : ${startOf(words)}`,
    condition: 'length(title) = length(:text)',
  }
}

// From the best on. What belongs to one rank belongs to the later ones too.
function ranksOf(words: readonly string[], isInTitle: boolean): Source[] {
  const begun = matchOf(words)
  const matches = [...new Set([matchOf(words, true), begun])]
  const inTitles = matches.map(inTitle)
  if (isInTitle) return inTitles
  const inTexts = matches.map(match => ({ rows: IN_TEXT, match }))
  return [...inTitles, ...inTexts, { rows: IN_FILES, match: begun }]
}

function take(
  store: Store,
  criteria: Criteria,
  source: Source | null,
  order: Order,
  taken: readonly FoundItem[] = [],
): FoundItem[] {
  const { sql, values } = selection(
    store,
    criteria,
    source,
    order,
    'row NOT IN (SELECT value FROM json_each(:taken))',
  )
  return store.all<FoundItem>(`SELECT ${COLUMNS} ${sql} LIMIT :limit`, {
    ...values,
    taken: JSON.stringify(taken.map(({ row }) => row)),
    limit: criteria.limit - taken.length,
  })
}

const COLUMNS = `row, id, title, type, status, project_id, body_format, locked,
  (SELECT name FROM projects WHERE projects.id = project_id) AS project_name`

const russian = new Intl.Collator('ru')

// SQLite doesn't know the alphabet.
function takeByTitle(store: Store, criteria: Criteria, source: Source | null): FoundItem[] {
  const { sql, values } = selection(store, criteria, source, 'recency')
  const first: { row: number; title: string }[] = []
  for (const item of store.all<{ row: number; title: string }>(
    `SELECT row, title ${sql}`,
    values,
  )) {
    const last = first.at(-1)
    if (first.length === criteria.limit && last && russian.compare(last.title, item.title) <= 0) {
      continue
    }
    const place = first.findIndex(other => russian.compare(other.title, item.title) > 0)
    first.splice(place < 0 ? first.length : place, 0, item)
    first.splice(criteria.limit)
  }
  return first.flatMap(({ row }) =>
    store.all<FoundItem>(`SELECT ${COLUMNS} FROM items WHERE row = ?`, row),
  )
}
