import type { SearchHit, SearchScope, SearchSort } from '../../../shared/channels/search'
import {
  hasIndexableTokens,
  parseSearchQuery,
  SEARCH_LIMIT_MAX,
} from '../../../shared/search/query'

// How much of the answer is asked for. Each page asks for the whole list again, longer. What is
// ranked by relevance ends early, where hits hardly matter any more, until the user asks on.

export const SEARCH_PAGE_SIZE = 30
const SEARCH_RELEVANCE_MAX = 90

// What a list of results answers.
export interface SearchContext {
  query: string
  sort: SearchSort
  scope: SearchScope
  scopeSpaceId: string | null
  scopeProjectId: string | null
  currentProjectId: string | null
}

export function sameSearchContext(a: SearchContext | null, b: SearchContext | null): boolean {
  if (!a || !b) return false
  return (Object.keys(a) as (keyof SearchContext)[]).every(field => a[field] === b[field])
}

export function countItemHits(results: readonly SearchHit[]): number {
  return results.filter(hit => hit.kind === 'item').length
}

// Null: there is no further page, or only at the user's wish.
export function nextLimit(query: string, sort: SearchSort, limit: number): number | null {
  const end = isCappedRelevanceQuery(query, sort) ? SEARCH_RELEVANCE_MAX : SEARCH_LIMIT_MAX
  return limit >= end ? null : Math.min(limit + SEARCH_PAGE_SIZE, SEARCH_LIMIT_MAX)
}

// What stands under the last result.
export type SearchTailState = 'none' | 'limit-reached' | 'all-shown' | 'expandable'

export function searchTailState({
  live,
  shown,
  results,
  limit,
}: {
  live: SearchContext
  shown: SearchContext | null
  results: readonly SearchHit[]
  limit: number
}): SearchTailState {
  if (!sameSearchContext(live, shown)) return 'none'
  const isFull = countItemHits(results) >= limit
  if (!isCappedRelevanceQuery(live.query, live.sort)) {
    return results.length >= SEARCH_LIMIT_MAX ? 'limit-reached' : 'none'
  }
  if (limit > SEARCH_RELEVANCE_MAX) return isFull ? 'limit-reached' : 'all-shown'
  return limit === SEARCH_RELEVANCE_MAX && isFull ? 'expandable' : 'none'
}

function isCappedRelevanceQuery(query: string, sort: SearchSort): boolean {
  if (sort !== 'relevance') return false
  const { text, title } = parseSearchQuery(query)
  return hasIndexableTokens(text) || hasIndexableTokens(title)
}
