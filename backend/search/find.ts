/*
 * Carries out an item search: it chooses the items that fit the criteria, up to their limit, and
 * then adds an excerpt to each and whether its title has the words. The typed words become a
 * source of rows, which selection joins with the filters and the order into SQL. By relevance
 * several queries run one after another, each filling what the earlier ones left free. By title
 * the alphabet is applied in memory, and other orders take a single query. Bodies are read only
 * for the items that were chosen.
 */
import type { SearchHit } from '../../shared/channels/search'
import { collator } from '../../shared/text/collator'
import { readBody } from '../items/rows'
import type { Store } from '../store/store'
import { bodyText, checklistText } from '../texts/body-text'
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
import { excerptOf, excerptOfHtml, hasWords } from './excerpt'
import { itemsByFiles } from './items-by-files'
import { formsOf, type WordForms } from './word-forms'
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
  checklist: string
  locked: number
}

export function findItems(store: Store, criteria: Criteria): SearchHit[] {
  const words = tellingWords(criteria.words)
  const forms = formsOf(store, words)
  return chosenItems(store, criteria, words, forms).map(
    ({ row, body_format, checklist, locked, ...item }) => {
      // Nothing of a locked item's body gets into an excerpt; its checklist is replaced by an
      // empty one below for the same reason.
      const body = words.length > 0 && !locked ? readBody(store, item.id) : ''
      const isDocument = item.type !== 'diagram' && body_format === 'html'
      // Made of all typed words, also those that tellingWords leaves out, so that the excerpt can
      // open where the whole phrase stands.
      const phrase = criteria.words.join(' ')
      const inBody = isDocument
        ? excerptOfHtml(body, words, forms, phrase)
        : excerptOf(bodyText(item.type, body_format, body), words, forms, phrase)
      // A function, so that the checklist is taken apart only when the body gives no excerpt.
      const inChecklist = () =>
        excerptOf(checklistText(locked ? '[]' : checklist), words, forms, phrase)
      const excerpt = inBody ?? inChecklist()
      const isInTitle = words.length > 0 && hasWords(item.title, words, forms)
      return { kind: 'item', ...item, excerpt, isInTitle }
    },
  )
}

function chosenItems(
  store: Store,
  criteria: Criteria,
  telling: readonly string[],
  forms: WordForms,
): FoundItem[] {
  const { sort, words } = criteria
  if (sort === 'relevance' && words.length > 0) return takeByRank(store, criteria, telling, forms)
  // Null means that the filters alone choose. Words of which none is telling are looked for in
  // titles only.
  let source: Source | null = null
  if (telling.length > 0) {
    source = inTextOrRows(matchOf(telling, { forms }), itemsByFiles(store, telling, forms))
  } else if (words.length > 0) {
    source = inTitle(matchOf(words))
  }
  if (sort === 'title') return takeByTitle(store, criteria, source)
  return take(store, criteria, source, sort === 'relevance' ? 'recency' : sort)
}

// Title before text before attached files, and the newest first in each. What belongs to one rank
// belongs to the later ones too: the words as they were typed come before their other forms.
function takeByRank(
  store: Store,
  criteria: Criteria,
  telling: readonly string[],
  forms: WordForms,
): FoundItem[] {
  const isTelling = telling.length > 0
  const words = isTelling ? telling : criteria.words
  // From the narrowest match to the widest. For many searches some of these come out as the same
  // string, and the set keeps such a query from running twice.
  const matches = [
    ...new Set([
      matchOf(words, { shortOnes: 'whole' }),
      matchOf(words, { shortOnes: 'ended' }),
      matchOf(words),
      matchOf(words, { forms }),
    ]),
  ]
  // Of "встреча 7" the number tells which one.
  const inTitles = new Set([matchOf(criteria.words, { shortOnes: 'whole' }), ...matches])
  // Functions, so that a later rank costs nothing when the earlier ones have filled the limit.
  // That matters most for itemsByFiles, which runs queries for each word.
  const ranks = [
    () => wholeTitle(criteria.words),
    ...[...inTitles].map(match => () => inTitle(match)),
    // Single letters are looked for in titles alone.
    ...(isTelling ? matches.map(match => () => inText(match)) : []),
    ...(isTelling ? [() => inRows(itemsByFiles(store, words, forms))] : []),
  ]
  const found: FoundItem[] = []
  for (const rank of ranks) {
    // With a limit of 50 and 2 items found by whole title, the next rank asks for at most 48 and
    // leaves out those 2 rows. As an item is kept at the first rank that finds it, the order of
    // the ranks is the order of the hits.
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

const COLUMNS = `row, id, title, type, status, project_id, body_format, checklist, locked,
  (SELECT name FROM projects WHERE projects.id = project_id) AS project_name`

/**
 * The first puts whole titles in order. The second takes "а" and "А" as equal, which firstStarts
 * needs to keep them together.
 */
const russian = collator('ru')
const russianLetters = collator('ru', { sensitivity: 'base' })

// SQLite doesn't know the alphabet, and taking every title out of it would cost more than all the
// rest. So it first counts what they begin with.
function takeByTitle(store: Store, criteria: Criteria, source: Source | null): FoundItem[] {
  const { sql, values } = selection(store, criteria, source, 'recency')
  const starts = store.all<{ start: string; count: number }>(
    `SELECT start, COUNT(*) AS count FROM (SELECT ${START} AS start ${sql}) GROUP BY start`,
    values,
  )
  // The same selection again, now only for titles with the chosen first characters. START has to
  // be the same expression in both queries, or the counts would not fit the rows.
  const some = selection(
    store,
    criteria,
    source,
    'recency',
    `${START} IN (SELECT value FROM json_each(:starts))`,
  )
  const items = store.all<{ row: number; title: string }>(`SELECT row, title ${some.sql}`, {
    ...some.values,
    starts: JSON.stringify(firstStarts(starts, criteria.limit)),
  })
  // Full rows are read after the cut, one by one, which keeps the sorted order. A single query for
  // all of them would not promise it.
  return items
    .sort((a, b) => russian.compare(a.title, b.title))
    .slice(0, criteria.limit)
    .flatMap(({ row }) => store.all<FoundItem>(`SELECT ${COLUMNS} FROM items WHERE row = ?`, row))
}

const START = 'substr(title, 1, 1)'

// In the order of the alphabet, until there are enough titles.
function firstStarts(starts: { start: string; count: number }[], wanted: number): string[] {
  // With 50 wanted and counts of 50 for "а", 5 for "А" and 40 for "б", it takes "а" and "А" and
  // stops at "б". Without "А" a title that belongs among the first 50 could be missed, since the
  // two mix when sorted.
  const taken: string[] = []
  let count = 0
  for (const next of starts.sort((a, b) => russianLetters.compare(a.start, b.start))) {
    // Capitals and small letters stand together.
    const isSame = taken.length > 0 && russianLetters.compare(taken.at(-1) ?? '', next.start) === 0
    if (count >= wanted && !isSame) break
    taken.push(next.start)
    count += next.count
  }
  return taken
}
