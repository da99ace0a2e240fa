import { extractCommandQuery } from './query-text'

// The queries of this window, the newest first.

const SEARCH_HISTORY_CAP = 10
const SEARCH_QUERY_MAX_LEN = 1000

export function pushQuickSearchHistory(history: readonly string[], raw: string): readonly string[] {
  const query = raw.trim()
  const isKept =
    raw.length <= SEARCH_QUERY_MAX_LEN && query !== '' && extractCommandQuery(query) === null
  if (!isKept) return history
  return [query, ...history.filter(each => each !== query)].slice(0, SEARCH_HISTORY_CAP)
}

// A place in the history with its query. Without a place, browsing has ended.
export interface HistoryStep {
  index: number | null
  query: string
}

// Null: there is no such step.
export function navigateSearchHistory(
  history: readonly string[],
  index: number | null,
  direction: 'older' | 'newer',
): HistoryStep | null {
  const last = history.length - 1
  if (last < 0) return null
  if (index === null) return direction === 'older' ? stepTo(history, 0) : null
  const place = Math.min(index, last)
  if (direction === 'older') return stepTo(history, Math.min(place + 1, last))
  return place === 0 ? { index: null, query: '' } : stepTo(history, place - 1)
}

function stepTo(history: readonly string[], index: number): HistoryStep {
  return { index, query: history[index] ?? '' }
}
