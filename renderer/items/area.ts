/*
 * Makes the items area known to the shell: what it reads, its dialogs, its commands and what it
 * listens to. The registration runs when the module is imported, and nothing is exported.
 */
import { registerArea, useAppStore } from '../shell'
import { useItemFolderToDelete } from './actions/item-folder-actions'
import { createCommands } from './create/create-commands'
import { takeMirrorRemovalNotice } from './files/mirror-removal-notice'
import { ItemFolderQuestion } from './item-folder-question'
import { useMoveDialogStore } from './move/move-dialog-store'
import { MoveToTreeDialogHost } from './move/move-to-tree-host'
import { followRecentSettings, readRecent } from './store/recent-store'
import { followStoredChanges } from './store/stored-changes'
import { itemOperations } from './use-items'

registerArea({
  id: 'items',
  readings: [{ read: readRecent }, { read: itemOperations.fetchItems, isLong: true }],
  overlays: [ItemFolderQuestion, MoveToTreeDialogHost],
  closeOverlays() {
    useItemFolderToDelete.setState({ folder: null })
    useMoveDialogStore.getState().close()
  },
  palette: createCommands,
  whenOpen: () => void takeMirrorRemovalNotice(),
  listen() {
    const stops = [
      followStoredChanges(),
      followRecentSettings(),
      // The answer replaces the list of the project that was current before.
      useAppStore.subscribe(({ currentProjectId }, before) => {
        // The store reports every change of its state, so without this check any of them would
        // fetch the list again.
        if (currentProjectId === before.currentProjectId) return
        // Nobody waits for this call, so a failure is logged here and not left as an unhandled
        // rejection.
        itemOperations.fetchItems().catch(error => console.error('items:list failed:', error))
      }),
    ]
    // Ends all the subscriptions together.
    return () => {
      for (const stop of stops) stop()
    }
  },
})
