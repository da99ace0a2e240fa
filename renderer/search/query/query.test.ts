import { describe, expect, it } from 'vitest'
import type { SearchHit } from '../../../shared/channels/search'
import { navigateSearchHistory, pushQuickSearchHistory } from './history'
import { nextLimit, type SearchContext, searchTailState } from './paging'
import { activeTypeToken, setExclusiveTypeFacet, toggleQueryToken } from './query-text'

const context = (query: string, sort: SearchContext['sort'] = 'relevance'): SearchContext => ({
  query,
  sort,
  scope: 'space',
  scopeSpaceId: null,
  scopeProjectId: null,
  currentProjectId: null,
})

describe('how deep a search goes', () => {
  const hits = (count: number): SearchHit[] =>
    Array.from({ length: count }, (_, place) => ({
      kind: 'item',
      id: `n_${place}`,
      title: '',
      type: 'note',
    }))

  it.each([
    ['a full page of many', 'план', 'relevance', 30, 30, 'none'],
    ['all that relevance is good for', 'план', 'relevance', 90, 90, 'expandable'],
    ['fewer than that', 'план', 'relevance', 89, 90, 'none'],
    ['at the user’s wish', 't:план', 'relevance', 120, 180, 'all-shown'],
    ['at the user’s wish, and still more', 'план', 'relevance', 180, 180, 'limit-reached'],
    ['in another order', 'план', 'title', 90, 90, 'none'],
    ['by filters only', 'type:task', 'relevance', 180, 180, 'limit-reached'],
  ] as const)('%s', (_name, query, sort, count, limit, tail) => {
    const live = context(query, sort)
    const results = hits(count)
    expect(searchTailState({ live, shown: { ...live }, results, limit })).toBe(tail)
    const shown = context('другое', sort)
    expect(searchTailState({ live, shown, results, limit })).toBe('none')
  })

  it('pages by scrolling up to its end', () => {
    const pagesOf = (query: string, sort: SearchContext['sort']) => {
      const limits = [30]
      for (let next = nextLimit(query, sort, 30); next; next = nextLimit(query, sort, next)) {
        limits.push(next)
      }
      return limits
    }
    expect(pagesOf('план', 'relevance')).toEqual([30, 60, 90])
    expect(pagesOf('п', 'relevance')).toEqual([30, 60, 90, 120, 150, 180])
    expect(pagesOf('план', 'created')).toEqual([30, 60, 90, 120, 150, 180])
  })
})

it('puts the filters of the chips into the query', () => {
  expect(setExclusiveTypeFacet('план  TYPE:Note type:task', 'type:diagram')).toBe(
    'план type:diagram',
  )
  expect(setExclusiveTypeFacet('type:task', null)).toBe('')
  expect(activeTypeToken('type:page план Type:TASK')).toBe('type:task')
  expect(toggleQueryToken('план', 'is:locked')).toBe('план is:locked')
  expect(toggleQueryToken('is:locked план', 'is:locked')).toBe('план')
})

it('remembers queries, the newest first and each once', () => {
  const queries = ['план', ' смета ', 'план', '>новая', '  ', 'я'.repeat(1001)]
  const history = queries.reduce<readonly string[]>(pushQuickSearchHistory, [])
  expect(history).toEqual(['план', 'смета'])
  expect(navigateSearchHistory(history, null, 'newer')).toBeNull()
  expect(navigateSearchHistory(history, null, 'older')).toEqual({ index: 0, query: 'план' })
  expect(navigateSearchHistory(history, 1, 'older')).toEqual({ index: 1, query: 'смета' })
  expect(navigateSearchHistory(history, 0, 'newer')).toEqual({ index: null, query: '' })
})
