/*
 * Importing this module registers the connections area: its page button, menu row and overlay,
 * with opening and closing done through the app store.
 */
import { registerArea, useAppStore } from '../shell'
import { ConnectionsButton } from './connections-button'
import { ConnectionsOverlay } from './connections-overlay'

registerArea({
  id: 'connections',
  pageButton: ConnectionsButton,
  pageMenuRow: {
    title: 'connections.tooltip',
    run: itemId => useAppStore.getState().openConnections(itemId),
  },
  overlays: [ConnectionsOverlay],
  closeOverlays: () => useAppStore.getState().closeConnections(),
})
