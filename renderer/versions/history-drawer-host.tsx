import { lazy, Suspense, useEffect, useState } from 'react'
import { itemById, useItemsStore, usePageActionsStore } from '../items'
import { useAppStore } from '../shell'
import { useFocusTrap } from '../ui'
import { useEditorStore, useItemLockStore } from '../workspace'
import type { DiffLayout } from './diff-text'

export const loadDrawer = () => import('./history-drawer')
const HistoryDrawer = lazy(loadDrawer)

// Shows the versions of a page that is on the screen, for as long as they are asked for.
export function HistoryDrawerHost() {
  const itemId = usePageActionsStore(state => state.historyItemId)
  const compareVersionId = usePageActionsStore(state => state.historyCompareVersionId)
  const item = useItemsStore(state => itemById(state.items, itemId))
  const isAtSide = useAppStore(state => state.selectedItemId === itemId)
  const isInPane = useEditorStore(
    state => state.activeTabId === itemId || state.otherPaneActiveTabId === itemId,
  )
  const isHidden = useItemLockStore(state => item?.locked && !state.unlockedIds.has(item.id))
  // Stays as chosen over all openings.
  const [layout, setLayout] = useState<DiffLayout>('inline')
  const { closeHistory } = usePageActionsStore.getState()

  const canShow = item && (isInPane || isAtSide) && !isHidden
  useEffect(() => {
    if (itemId && !canShow) usePageActionsStore.getState().closeHistory()
  }, [itemId, canShow])
  return (
    canShow && (
      <Suspense fallback={<KeyboardRest />}>
        <HistoryDrawer
          key={item.id}
          item={item}
          compareVersionId={compareVersionId}
          layout={layout}
          onLayoutChange={setLayout}
          onClose={closeHistory}
        />
      </Suspense>
    )
  )
}

// The keys are for the drawer, also while it loads: in the text behind it they would write.
function KeyboardRest() {
  const place = useFocusTrap<HTMLDivElement>(true)
  return <div ref={place} tabIndex={-1} className="sr-only" />
}
