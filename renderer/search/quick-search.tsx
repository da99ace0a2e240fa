import { matchesSearchPaletteHotkey, useAppStore } from '../shell'
import { cn, ModalShell, useT } from '../ui'
import { extractCommandQuery } from './query/query-text'
import { SearchPanel } from './search-panel'
import { useSearchStore } from './search-store'
import './search.css'

// Finds and opens whatever is in the store. Behind a leading ">" it runs commands.
export function QuickSearch() {
  const t = useT()
  const isOpen = useAppStore(state => state.searchOpen)
  const hasPreview = useSearchStore(
    // The preview has its place also while there are no results: the panel keeps its size under
    // whoever types.
    ({ hasPreview, query }) =>
      hasPreview && query.trim() !== '' && extractCommandQuery(query) === null,
  )
  return (
    <ModalShell
      open={isOpen}
      onClose={closeSearch}
      closeOnKey={matchesSearchPaletteHotkey}
      label={t('search.dialogAria')}
      testId="quick-search"
      backdropClassName="items-start justify-start p-0 pt-[12vh]"
      className={cn(
        'quick-search flex max-h-[85vh] max-w-(--width) flex-col overflow-hidden p-0',
        hasPreview && 'has-preview',
      )}
    >
      <SearchPanel hasPreview={hasPreview} close={closeSearch} />
    </ModalShell>
  )
}

function closeSearch(): void {
  useAppStore.getState().setSearchOpen(false)
}
