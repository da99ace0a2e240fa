import { workspacePorts } from './workspace-ports'

// Writes whatever the editors hold before the user leaves it. False: some tab isn't
// stored. Rejects when an editor can't be read.
export async function flushPendingEditorSaves(): Promise<boolean> {
  workspacePorts.flushEditorHistories()
  const isStored = await workspacePorts.flushAndSaveAll()
  // An expanded editor hides the side panel, which then holds nothing to write.
  if (!workspacePorts.isExpanded()) await workspacePorts.flushItemPanelSave()
  return isStored
}
