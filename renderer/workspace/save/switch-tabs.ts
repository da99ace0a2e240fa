/*
 * Changes the active tab or the space first, then starts saving the previously active tabs without
 * waiting for the result.
 */
import { useEditorStore } from '../editor-store'
import { tabOf } from '../state'
import { PaneFlushRefusedError } from './pane-registry'
import { saveTab } from './tab-save'

// Throws when the live editor can't be read: the user stays where the text is.
export function switchToTab(itemId: string): void {
  const { activeTabId, setActiveTab } = useEditorStore.getState()
  if (itemId === activeTabId || !tabOf(useEditorStore.getState(), itemId)) return
  setActiveTab(itemId)
  if (activeTabId) void saveTab(activeTabId)
}

export function switchTabsToSpace(spaceId: string, projectIds: ReadonlySet<string>): void {
  // Taken before the switch, which can replace both ids.
  const { activeTabId, otherPaneActiveTabId, switchTabSpace } = useEditorStore.getState()
  try {
    switchTabSpace(spaceId, projectIds)
  } catch (error) {
    // A refused flush ends here without any save; switchToTab catches nothing.
    if (error instanceof PaneFlushRefusedError) return
    throw error
  }
  for (const id of [activeTabId, otherPaneActiveTabId]) {
    // Reads the store afresh: with A and B before and B active now, only A is saved.
    if (id && id !== useEditorStore.getState().activeTabId) void saveTab(id)
  }
}
