import { useEffect, useRef } from 'react'
import { extractCommandQuery } from './query/query-text'
import { clearResults, search } from './search-requests'
import { useLiveSearchContext } from './search-store'

const SEARCH_PAUSE_MS = 200

// Searches as soon as the query and its filters rest. What it answers ends that rest, and
// resolves when the results are there.
export function useSearching(): () => Promise<void> {
  const context = useLiveSearchContext()
  const pause = useRef<ReturnType<typeof setTimeout>>(undefined)
  const running = useRef(Promise.resolve())

  function start() {
    clearTimeout(pause.current)
    pause.current = undefined
    running.current = search()
  }
  // biome-ignore lint/correctness/useExhaustiveDependencies: only what is asked for counts
  useEffect(() => {
    if (extractCommandQuery(context.query) !== null) return
    if (context.query.trim() === '') {
      clearResults()
      return
    }
    pause.current = setTimeout(start, SEARCH_PAUSE_MS)
    return () => {
      clearTimeout(pause.current)
      pause.current = undefined
    }
  }, [context])

  return () => {
    if (pause.current !== undefined) start()
    return running.current
  }
}
