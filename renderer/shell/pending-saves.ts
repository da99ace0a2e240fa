import { useAppStore } from './app-store/app-store'
import { workspace } from './workspace-link'

// Writes whatever the editors hold before the user leaves it. False: some tab isn't
// stored. Rejects when an editor can't be read.
export async function flushPendingEditorSaves(): Promise<boolean> {
  workspace().flushEditorHistories()
  const { flushWorkspaceSaves, flushItemPanelSave } = useAppStore.getState()
  const isStored = (await flushWorkspaceSaves?.()) ?? true
  // An expanded editor hides the side panel, which then holds nothing to write.
  if (!workspace().isExpanded()) await flushItemPanelSave?.()
  return isStored
}
