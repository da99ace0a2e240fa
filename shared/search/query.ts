// What the user types into the search: free words, and filters of the form key:value.

export const SEARCH_LIMIT_MAX = 180
// A shorter word is no use to the index.
export const MIN_FTS_TOKEN_LEN = 2

/**
 * A filter that wasn't typed leaves its field absent, whereas `text` is there even when empty. The
 * values of `before` and `after` are kept as typed; no date is parsed here.
 */
export interface SearchQueryFilters {
  // What is left without the filters.
  text: string
  title?: string
  project?: string
  status?: string
  type?: string
  labels?: string[]
  locked?: boolean
  before?: string
  after?: string
}

/**
 * A value runs to the next white space, so it can't contain any. The word boundary keeps the "t:"
 * in "start:" from being taken for a title.
 */
const FILTER_RE = /\b(t|title|project|p|status|type|label|is|before|after):(\S+)/gi

/**
 * Gathers the stretches between the matches as free text. "plan status:done week" leaves "plan"
 * and "week", with the spaces between them not collapsed.
 */
export function parseSearchQuery(raw: string): SearchQueryFilters {
  const filters: SearchQueryFilters = { text: '' }
  const pieces: string[] = []
  let end = 0
  for (const { 0: token, 1: key = '', 2: value = '', index } of raw.matchAll(FILTER_RE)) {
    if (index > end) pieces.push(raw.slice(end, index))
    end = index + token.length
    setFilter(filters, key.toLowerCase(), value)
  }
  if (end < raw.length) pieces.push(raw.slice(end))
  filters.text = pieces.join(' ').trim()
  return filters
}

/**
 * When a key is repeated the last value wins, except for labels, which add up. An `is:` with an
 * unknown word sets nothing, though it is already gone from the text.
 */
function setFilter(filters: SearchQueryFilters, key: string, value: string): void {
  if (key === 't' || key === 'title') filters.title = value
  else if (key === 'p' || key === 'project') filters.project = value
  else if (key === 'type') filters.type = value.toLowerCase()
  else if (key === 'label') filters.labels = [...(filters.labels ?? []), value]
  else if (key === 'is') {
    const flag = value.toLowerCase()
    if (flag === 'locked') filters.locked = true
    else if (flag === 'unlocked' || flag === 'open') filters.locked = false
  } else if (key === 'status' || key === 'before' || key === 'after') {
    filters[key] = value
  }
}

/**
 * Keeps letters and decimal digits of any script, the underscore and the hyphen: "C++ notes!"
 * becomes "C notes".
 */
function normalizeSearchText(raw: string): string {
  return raw
    .replace(/[^\p{L}\p{Nd}\s_-]/gu, ' ')
    .replace(/\s+/g, ' ')
    .trim()
}

function tokenizeSearchText(text: string): string[] {
  const normalized = normalizeSearchText(text)
  // Splitting an empty string would give one empty word instead of none.
  return normalized ? normalized.split(' ') : []
}

export function hasIndexableTokens(text: string | undefined): boolean {
  return !!text && tokenizeSearchText(text).some(word => word.length >= MIN_FTS_TOKEN_LEN)
}
