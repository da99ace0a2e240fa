import { useState } from 'react'
import { Button, useT } from '../../ui'
import { countItemHits, searchTailState } from '../query/paging'
import { expandDepth } from '../search-requests'
import { useLiveSearchContext, useSearchStore } from '../search-store'

export interface DepthTailProps {
  focusInput(): void
}

// Under the last result: whether there are more.
export function SearchDepthTail({ focusInput }: DepthTailProps) {
  const t = useT()
  const live = useLiveSearchContext()
  const { shownContext: shown, results, limit } = useSearchStore()
  const tail = searchTailState({ live, shown, results, limit })
  if (tail === 'none') return <div className="h-1.5" />
  return (
    <div className="px-[18px] pt-1.5 pb-3 text-chrome-xs text-subtle">
      {tail === 'expandable' && <ExpandButton focusInput={focusInput} />}
      {tail === 'all-shown' && t('search.allShown')}
      {tail === 'limit-reached' && t('search.depthLimitReached', { n: countItemHits(results) })}
    </div>
  )
}

function ExpandButton({ focusInput }: DepthTailProps) {
  const t = useT()
  const [isBusy, setIsBusy] = useState(false)
  async function expand() {
    if (isBusy) return
    setIsBusy(true)
    await expandDepth()
    setIsBusy(false)
    focusInput()
  }
  return (
    <Button
      variant="text"
      size="xs"
      aria-busy={isBusy}
      aria-disabled={isBusy}
      className="-ml-1 px-1"
      onClick={() => void expand()}
    >
      {t(isBusy ? 'search.expanding' : 'search.showMore')}
    </Button>
  )
}
