import { type ComponentProps, useRef } from 'react'
import { Virtuoso } from 'react-virtuoso'
import type { SearchHit } from '../../../shared/channels/search'
import { cn, useT } from '../../ui'
import { type ActiveRow, hasMoved } from '../active-row'
import { SearchPreviewPane } from '../preview/search-preview-pane'
import { countItemHits } from '../query/paging'
import { loadMore } from '../search-requests'
import { useSearchStore } from '../search-store'
import { type DepthTailProps, SearchDepthTail } from './depth-tail'
import { ResultRow } from './result-row'
import { useDebouncedValue } from './use-debounced-value'
import { useVisibleRow } from './use-visible-row'

const PREVIEW_HOVER_DELAY_MS = 150

interface SearchResultsProps extends DepthTailProps {
  active: ActiveRow
  hasPreview: boolean
  onActivate(index: number): void
  onChoose(hit: SearchHit, beside: boolean): void
}

// The list of what was found, and what the active row shows in full.
export default function SearchResults(props: SearchResultsProps) {
  const { active, hasPreview, onActivate, onChoose, focusInput } = props
  const results = useSearchStore(state => state.results)
  const list = useVisibleRow(active)
  const loadNextPage = useNextPage()
  const restedIndex = useDebouncedValue(active.index, PREVIEW_HOVER_DELAY_MS)
  // A new list begins at its top: no row was rested on there.
  const previewed = results[active.index === 0 ? 0 : restedIndex]
  return (
    <div className="search-body flex border-surface-border border-t">
      <div
        className={cn(
          'min-w-0 flex-1 bg-chrome',
          hasPreview && 'border-surface-border md:max-w-[360px] md:border-r',
        )}
      >
        <Virtuoso
          ref={list}
          // The keys of the field move along the results.
          tabIndex={-1}
          className="size-full [scrollbar-gutter:stable]"
          data={results}
          // In sight at once, before anything was measured.
          initialItemCount={Math.min(results.length, FIRST_ROWS)}
          computeItemKey={(_index, hit) => `${hit.kind}-${hit.id}`}
          itemContent={(index, hit) => (
            <ResultRow
              hit={hit}
              isActive={index === active.index}
              onPointerMove={event => hasMoved(event) && onActivate(index)}
              onChoose={beside => onChoose(hit, beside)}
            />
          )}
          endReached={loadNextPage}
          context={{ focusInput }}
          components={LIST_PARTS}
        />
      </div>
      {hasPreview && (
        <SearchPreviewPane
          hit={previewed}
          onOpen={id => onChoose({ kind: 'item', id, title: '', type: '' }, false)}
        />
      )}
    </div>
  )
}

const FIRST_ROWS = 16

function HitList(props: ComponentProps<'div'>) {
  const t = useT()
  return <div role="listbox" aria-label={t('search.resultsAria')} {...props} />
}

const LIST_PARTS = {
  List: HitList,
  Header: () => <div className="h-2" />,
  Footer: ({ context }: { context: DepthTailProps }) => <SearchDepthTail {...context} />,
}

// One page at a time, as long as the last one was full.
function useNextPage(): () => void {
  const isLoading = useRef(false)
  return () => {
    const { results, limit } = useSearchStore.getState()
    if (isLoading.current || countItemHits(results) < limit) return
    isLoading.current = true
    void loadMore().finally(() => {
      isLoading.current = false
    })
  }
}
