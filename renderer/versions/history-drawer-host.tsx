import { useEffect, useState } from 'react'
import { itemById, useItemsStore, usePageActionsStore } from '../items'
import { useAppStore } from '../shell'
import { useEditorStore, useItemLockStore } from '../workspace'
import type { DiffLayout } from './diff-text'
import HistoryDrawer from './history-drawer'

// Shows the versions of a page that is on the screen, for as long as they are asked for. The drawer is
// there at once: keys that were typed for one on its way would write into the text behind it.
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
      <HistoryDrawer
        key={item.id}
        item={item}
        compareVersionId={compareVersionId}
        layout={layout}
        onLayoutChange={setLayout}
        onClose={closeHistory}
      />
    )
  )
}
