import type { SearchHit } from '../../shared/channels/search'
import { readBody } from '../items/rows'
import type { Store } from '../store/store'
import { bodyText } from './body-text'
import {
  inRows,
  inText,
  inTextOrRows,
  inTitle,
  type Order,
  type Source,
  selection,
  wholeTitle,
} from './conditions'
import type { Criteria } from './criteria'
import { excerptOf, excerptOfHtml } from './excerpt'
import { itemsByFiles } from './items-by-files'
import { matchOf, tellingWords } from './words'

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
    const body = words.length > 0 && !locked ? readBody(store, item.id) : ''
    const isDocument = item.type !== 'diagram' && body_format === 'html'
    const excerpt = isDocument
      ? excerptOfHtml(body, words)
      : excerptOf(bodyText(item.type, body_format, body), words)
    return { kind: 'item', ...item, excerpt }
  })
}

function chosenItems(store: Store, criteria: Criteria, telling: readonly string[]): FoundItem[] {
  const { sort, words } = criteria
  if (sort === 'relevance' && words.length > 0) return takeByRank(store, criteria, telling)
  let source: Source | null = null
  if (telling.length > 0) {
    source = inTextOrRows(matchOf(telling), itemsByFiles(store, telling))
  } else if (words.length > 0) {
    source = inTitle(matchOf(words))
  }
  if (sort === 'title') return takeByTitle(store, criteria, source)
  return take(store, criteria, source, sort === 'relevance' ? 'recency' : sort)
}

// Title before text before attached files, and the newest first in each. What belongs to one rank
// belongs to the later ones too.
function takeByRank(store: Store, criteria: Criteria, telling: readonly string[]): FoundItem[] {
  const isTelling = telling.length > 0
  const words = isTelling ? telling : criteria.words
  const matches = [...new Set([matchOf(words, true), matchOf(words)])]
  const ranks = [
    () => wholeTitle(criteria.words),
    ...matches.map(match => () => inTitle(match)),
    // Single letters are looked for in titles alone.
    ...(isTelling ? matches.map(match => () => inText(match)) : []),
    ...(isTelling ? [() => inRows(itemsByFiles(store, words))] : []),
  ]
  const found: FoundItem[] = []
  for (const rank of ranks) {
    if (found.length >= criteria.limit) break
    found.push(...take(store, criteria, rank(), 'recency', found))
  }
  return found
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
