import { registerArea, useAppStore } from '../shell'
import { ConnectionsButton } from './connections-button'
import { ConnectionsOverlay } from './connections-overlay'

registerArea({
  id: 'connections',
  pageButton: ConnectionsButton,
  overlays: [ConnectionsOverlay],
  closeOverlays: () => useAppStore.getState().closeConnections(),
})
