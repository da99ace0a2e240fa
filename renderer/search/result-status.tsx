import { useT } from '../ui'
import type { PaletteRow } from './palette/palette-filter'
import { sameSearchContext } from './query/paging'
import { extractCommandQuery } from './query/query-text'
import { useLiveSearchContext, useSearchStore } from './search-store'

interface ResultStatusProps {
  activeIndex: number
  commands: readonly PaletteRow[]
}

// What the list shows, for those who hear it.
export function ResultStatus({ activeIndex, commands }: ResultStatusProps) {
  const t = useT()
  const { query, results, failed, loading, shownContext } = useSearchStore()
  const isAnswered = sameSearchContext(useLiveSearchContext(), shownContext)
  const activeOf = (rows: readonly { title: string }[]) => {
    const { title } = rows[activeIndex] ?? {}
    if (title === undefined) return null
    return t('search.resultStatus', { n: activeIndex + 1, total: rows.length, title })
  }
  let text = ''
  if (extractCommandQuery(query) !== null) {
    text = activeOf(commands.map(({ command }) => command)) ?? t('search.noCommands')
  } else if (query.trim() !== '') {
    if (loading) text = t('search.searching')
    else if (failed) text = t('search.loadFailed')
    else text = activeOf(results) ?? (isAnswered ? t('search.nothingFound') : '')
  }
  return (
    <p role="status" className="sr-only">
      {text}
    </p>
  )
}
