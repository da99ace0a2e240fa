/*
 * Registers the protection dialogs, the unlock screen and the palette's lock command with the
 * shell, as a side effect of being imported.
 */
import { registerArea, useOwnerStore } from '../shell'
import { useItemLockStore } from '../workspace'
import { lockStorageAfterFlush } from './lock-storage'
import { OwnerModal } from './owner-modal'
import { UnlockScreen } from './unlock/unlock-screen'
import { UnlockItemModal } from './unlock-item-modal'

registerArea({
  id: 'protection',
  overlays: [UnlockItemModal, OwnerModal, UnlockScreen],
  // Settling with false is the same answer as a cancelled owner dialog.
  closeOverlays() {
    useItemLockStore.getState().closePrompt()
    useOwnerStore.getState().settle(false)
  },
  palette: [
    {
      id: 'lock-storage',
      group: 'settings',
      title: 'palette.lockStorage',
      run: lockStorageAfterFlush,
    },
  ],
})
