import { onComing, refreshSoon } from '../../shell'
import { on } from '../../ui'
import { emitItemFilesChanged } from '../files/item-files'
import { usePendingRevealStore } from '../pending-reveal-store'
import { cancelDeferredItemsRefresh, refreshItemsOrDefer } from './items-refresh'

// What the backend tells of items that were written, by whomever.
export function followStoredChanges(): () => void {
  // A text that was searched for before is not looked for in what stands there now.
  const dropReveal = () => usePendingRevealStore.getState().clearQueryTarget()
  const stops = [
    on('items:changed', () => {
      refreshItemsOrDefer(refreshSoon)
      dropReveal()
    }),
    onComing('files:changed', ({ itemId }) => emitItemFilesChanged(itemId)),
    on('storage:locked', dropReveal),
    onComing('data:cleared', dropReveal),
    onComing('data:restored', dropReveal),
    on('chat:masking-changed', dropReveal),
    cancelDeferredItemsRefresh,
  ]
  return () => {
    for (const stop of stops) stop()
  }
}
