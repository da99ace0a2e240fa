import { workspacePorts } from './workspace-ports'

// Writes whatever the editors hold before the user leaves it. False: some tab isn't
// stored. Rejects when an editor can't be read.
export async function flushPendingEditorSaves(): Promise<boolean> {
  workspacePorts.flushEditorHistories()
  const isStored = await workspacePorts.flushAndSaveAll()
  await workspacePorts.saveCardOrder()
  return isStored
}

// Before a change of an item: what waits here would arrive after it, and undo it.
export async function flushBeforeItemChange(): Promise<void> {
  await Promise.all([workspacePorts.flushItemPanelSave(), workspacePorts.saveCardOrder()])
}
