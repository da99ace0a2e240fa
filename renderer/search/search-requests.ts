import { SEARCH_LIMIT_MAX } from '../../shared/search/query'
import { flushPendingEditorSaves } from '../shell'
import { invoke, translateCached as t, useToastStore } from '../ui'
import { pushQuickSearchHistory } from './query/history'
import { nextLimit, SEARCH_PAGE_SIZE, type SearchContext, sameSearchContext } from './query/paging'
import { liveSearchContext, useSearchStore } from './search-store'

// Requests are numbered, and only the newest one's answer is shown: a late one changes nothing.
let newest = 0

const NOTHING = { results: [], limit: SEARCH_PAGE_SIZE, shownContext: null, loading: false }

export async function search(): Promise<void> {
  const own = ++newest
  useSearchStore.setState({ loading: true, failed: false })
  try {
    await saveWhatIsOpen()
    if (own === newest) await show(SEARCH_PAGE_SIZE, own)
  } catch {
    if (own === newest) useSearchStore.setState({ ...NOTHING, failed: true })
  }
}

let saving: Promise<unknown> | null = null

// What was typed just now is found as well. Once is enough: while the search is open, nobody
// writes. And not before the query rests, for a long page takes a moment. The editor tells of a
// failure.
function saveWhatIsOpen(): Promise<unknown> {
  saving ??= flushPendingEditorSaves().catch(() => {})
  return saving
}

export function clearResults(): void {
  newest += 1
  useSearchStore.setState({ ...NOTHING, failed: false })
}

// The list stays on the screen meanwhile, and also when it fails.
export async function loadMore(): Promise<void> {
  const { query, sort, limit } = useSearchStore.getState()
  const longer = nextLimit(query, sort, limit)
  if (longer === null || !isListCurrent()) return
  await show(longer, ++newest).catch(() => {})
}

// Past where a search by relevance ends by itself.
export async function expandDepth(): Promise<void> {
  if (!isListCurrent()) return
  const own = ++newest
  try {
    await show(SEARCH_LIMIT_MAX, own)
  } catch {
    if (own === newest) useToastStore.getState().push(t('search.expandFailed'))
  }
}

// However the search was closed, its query is remembered, and the next one begins anew.
export function endSearch(): void {
  clearResults()
  saving = null
  useSearchStore.setState(({ history, query }) => ({
    history: pushQuickSearchHistory(history, query),
    query: '',
    scopeSpaceId: null,
    scopeProjectId: null,
  }))
}

function isListCurrent(): boolean {
  const { loading, shownContext } = useSearchStore.getState()
  return !loading && sameSearchContext(liveSearchContext(), shownContext)
}

async function show(limit: number, own: number): Promise<void> {
  const context = liveSearchContext()
  const { query, sort } = context
  const results = await invoke('search:query', { ...rangeOf(context), query, sort, limit })
  if (own === newest) {
    useSearchStore.setState({ results, limit, shownContext: context, loading: false })
  }
}

type Place = Omit<SearchContext, 'query' | 'sort'>

function rangeOf({ scope, scopeSpaceId, scopeProjectId, currentProjectId }: Place) {
  const projectId = (scope === 'project' && scopeProjectId) || currentProjectId
  return {
    scope,
    ...(projectId && { projectId }),
    ...(scope === 'space' && scopeSpaceId && { spaceId: scopeSpaceId }),
  }
}

// Among those that a search looks through, and whose texts it leaves out.
export async function hasLockedPages(place: Place): Promise<boolean> {
  const wanted = { query: 'is:locked', sort: 'recency', limit: 1 } as const
  return (await invoke('search:query', { ...rangeOf(place), ...wanted })).length > 0
}
