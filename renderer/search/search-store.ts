import { create } from 'zustand'
import { useShallow } from 'zustand/react/shallow'
import type { SearchHit, SearchScope, SearchSort } from '../../shared/channels/search'
import { useAppStore } from '../shell'
import { SEARCH_PAGE_SIZE, type SearchContext } from './query/paging'

interface SearchStore {
  // As typed.
  query: string
  results: readonly SearchHit[]
  // The first results of a new query are awaited.
  loading: boolean
  // The last search had no answer.
  failed: boolean
  // How many results are asked for.
  limit: number
  scope: SearchScope
  // Null: the active space, the current project.
  scopeSpaceId: string | null
  scopeProjectId: string | null
  sort: SearchSort
  // What the results answer. Null: there are none.
  shownContext: SearchContext | null
  history: readonly string[]
  // Wanted beside the results.
  hasPreview: boolean

  setQuery(query: string): void
  setScope(scope: SearchScope): void
  setScopeSpaceId(id: string | null): void
  setScopeProjectId(id: string | null): void
  setSort(sort: SearchSort): void
  clearHistory(): void
  togglePreview(): void
}

export const useSearchStore = create<SearchStore>(set => ({
  query: '',
  results: [],
  loading: false,
  failed: false,
  limit: SEARCH_PAGE_SIZE,
  scope: 'space',
  scopeSpaceId: null,
  scopeProjectId: null,
  sort: 'relevance',
  shownContext: null,
  history: [],
  hasPreview: true,

  setQuery: query => set({ query }),
  setScope: scope => set({ scope }),
  setScopeSpaceId: scopeSpaceId => set({ scopeSpaceId }),
  setScopeProjectId: scopeProjectId => set({ scopeProjectId }),
  setSort: sort => set({ sort }),
  clearHistory: () => set({ history: [] }),
  togglePreview: () => set(state => ({ hasPreview: !state.hasPreview })),
}))

// What the input and its filters ask for now.
export function liveSearchContext(): SearchContext {
  return contextOf(useSearchStore.getState(), useAppStore.getState().currentProjectId)
}

export function useLiveSearchContext(): SearchContext {
  const currentProjectId = useAppStore(state => state.currentProjectId)
  return useSearchStore(useShallow(state => contextOf(state, currentProjectId)))
}

function contextOf(state: SearchStore, currentProjectId: string | null): SearchContext {
  const { query, sort, scope, scopeSpaceId, scopeProjectId } = state
  return { query, sort, scope, scopeSpaceId, scopeProjectId, currentProjectId }
}
