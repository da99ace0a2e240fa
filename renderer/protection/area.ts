import { registerArea } from '../shell'
import { useItemLockStore } from '../workspace'
import { lockStorageAfterFlush } from './lock-storage'
import { UnlockScreen } from './unlock/unlock-screen'
import { UnlockItemModal } from './unlock-item-modal'

registerArea({
  id: 'protection',
  overlays: [UnlockItemModal, UnlockScreen],
  closeOverlays: () => useItemLockStore.getState().closePrompt(),
  palette: [
    {
      id: 'lock-storage',
      group: 'settings',
      title: 'palette.lockStorage',
      run: lockStorageAfterFlush,
    },
  ],
})
