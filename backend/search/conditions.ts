import { markedForms } from '../../shared/text/fold-letters'
import type { Store } from '../store/store'
import type { Criteria } from './criteria'
import { formsOf } from './word-forms'
import { matchOf, startOf } from './words'

// Which items are looked at, and in which order, as SQL. All that was typed comes in as values.

// Gives the rows of items that match.
export interface Source {
  rows: string
  match?: string
  condition?: string
  // Rows that are known already.
  known?: readonly number[]
}

const IN_TEXT = 'SELECT rowid FROM search_index WHERE search_index MATCH :match'
const KNOWN = 'SELECT value FROM json_each(:known)'

export function inText(match: string): Source {
  return { rows: IN_TEXT, match }
}

export function inTitle(match: string): Source {
  return inText(`{title} : (${match})`)
}

// The title is what was typed.
export function wholeTitle(words: readonly string[]): Source {
  return {
    ...inText(`{title} : ${startOf(words)}`),
    condition: 'length(title) = length(:text)',
  }
}

export function inRows(known: readonly number[]): Source {
  return { rows: KNOWN, known }
}

export function inTextOrRows(match: string, known: readonly number[]): Source {
  return { rows: `${IN_TEXT} UNION ALL ${KNOWN}`, match, known }
}

export type Order = keyof typeof ORDERS

const ORDERS = {
  recency: { index: 'items_by_change', by: 'updated_at DESC, id' },
  oldest: { index: 'items_by_change', by: 'updated_at, id DESC' },
  created: { index: 'items_by_creation', by: 'created_at DESC, updated_at DESC, id' },
}

// Items are read in the order of an index, so that of a word that stands in every page only the
// first matches are looked at. Up to this many are quicker looked up one by one.
const FEW_MATCHES = 1000

export function selection(
  store: Store,
  criteria: Criteria,
  source: Source | null,
  order: Order,
  ...more: string[]
): { sql: string; values: Record<string, unknown> } {
  const values = {
    ...valuesOf(store, criteria),
    match: source?.match,
    known: JSON.stringify(source?.known ?? []),
  }
  const { index, by } = ORDERS[order]
  const isFew = source !== null && hasFewMatches(store, source, values)
  const conditions = ['deleted_at IS NULL', ...more, ...filtersOf(criteria)]
  // With the plus SQLite keeps to the order of the index.
  if (source) conditions.push(`${isFew ? 'row' : '+row'} IN (${source.rows})`)
  if (source?.condition) conditions.push(source.condition)
  return {
    sql: `FROM items ${isFew ? 'NOT INDEXED' : `INDEXED BY ${index}`}
      WHERE ${conditions.join(' AND ')} ORDER BY ${by}`,
    values,
  }
}

function hasFewMatches(store: Store, { rows }: Source, values: object): boolean {
  const counted = `SELECT COUNT(*) AS count FROM (${rows} LIMIT ${FEW_MATCHES + 1})`
  return (store.get<{ count: number }>(counted, values)?.count ?? 0) <= FEW_MATCHES
}

function filtersOf(criteria: Criteria): string[] {
  const { titleWords, projectIds, statuses, type, labels, locked, since, until } = criteria
  const filters: [isGiven: boolean, condition: string][] = [
    [
      titleWords.length > 0,
      '+row IN (SELECT rowid FROM search_index WHERE search_index MATCH :titleMatch)',
    ],
    [projectIds !== null, '+project_id IN (SELECT value FROM json_each(:projectIds))'],
    [
      statuses !== null,
      '(+project_id, status) IN (SELECT value ->> 0, value ->> 1 FROM json_each(:statuses))',
    ],
    [type !== null, TYPES.get(type ?? '') ?? 'FALSE'],
    [
      labels.length > 0,
      `labels <> '[]' AND NOT EXISTS (
        SELECT 1 FROM json_each(:labels) AS wanted WHERE NOT EXISTS (
          SELECT 1 FROM json_each(labels) WHERE value ->> 'name' GLOB wanted.value))`,
    ],
    [locked !== null, 'locked = :locked'],
    [since !== null, 'updated_at >= :since'],
    [until !== null, 'updated_at < :until'],
  ]
  return filters.flatMap(([isGiven, condition]) => (isGiven ? condition : []))
}

const PAGE = "type = 'note' AND body_format = 'html'"
const TYPES: ReadonlyMap<string, string> = new Map([
  ['page', PAGE],
  ['note', PAGE],
  ['code', "type = 'note' AND body_format = 'text'"],
  ['task', "type = 'task'"],
  ['diagram', "type = 'diagram'"],
])

function valuesOf(store: Store, criteria: Criteria): Record<string, unknown> {
  const { text, titleWords, projectIds, statuses, labels, locked, since, until } = criteria
  return {
    text,
    titleMatch: inTitle(matchOf(titleWords, { forms: formsOf(store, titleWords) })).match,
    projectIds: JSON.stringify(projectIds),
    statuses: JSON.stringify(statuses),
    labels: JSON.stringify(labels.map(partPattern)),
    locked: locked ? 1 : 0,
    since,
    until,
  }
}

// SQLite knows the capitals of Latin letters only, and no letters with marks.
function partPattern(part: string): string {
  const letters = Array.from(part, letter => {
    const forms = [...new Set([letter, letter.toUpperCase()])]
    const isPlain = forms.length === 1 && !'*?['.includes(letter)
    return isPlain ? letter : `[${forms.join('')}${markedForms(letter)}]`
  })
  return `*${letters.join('')}*`
}
