/*
 * Gives the shell its access to the editor store, to the navigation history and to opening items.
 */
import { connectWorkspace } from '../shell'
import { flushEditorHistories } from './editor-histories'
import { useEditorStore } from './editor-store'
import { captureLocation } from './nav-history'
import { openItemAnywhere } from './open-item-anywhere'

// What the stores below need of the workspace.
const editor = useEditorStore.getState
connectWorkspace({
  // The state is read at each call, so the answer isn't one from the time of connecting.
  openTabIds: () => editor().tabs.map(tab => tab.itemId),
  isExpanded: () => editor().workspaceOpen,
  endExpansion: () => editor().setWorkspaceOpen(false),
  park: () => editor().minimizeEditor(),
  captureLocation,
  openItem: openItemAnywhere,
  flushEditorHistories,
})
