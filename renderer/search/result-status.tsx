import { useT } from '../ui'
import { sameSearchContext } from './query/paging'
import { extractCommandQuery } from './query/query-text'
import { useLiveSearchContext, useSearchStore } from './search-store'

// What the list shows, for those who hear it.
export function ResultStatus({ activeIndex }: { activeIndex: number }) {
  const t = useT()
  const { query, results, failed, loading, shownContext } = useSearchStore()
  const isAnswered = sameSearchContext(useLiveSearchContext(), shownContext)
  const active = results[activeIndex]
  let text = ''
  if (extractCommandQuery(query) === null && query.trim() !== '') {
    if (loading) text = t('search.searching')
    else if (failed) text = t('search.loadFailed')
    else if (active) {
      const { title } = active
      text = t('search.resultStatus', { n: activeIndex + 1, total: results.length, title })
    } else if (isAnswered) text = t('search.nothingFound')
  }
  return (
    <p role="status" className="sr-only">
      {text}
    </p>
  )
}
