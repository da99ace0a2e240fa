import { useEditorStore } from '../editor-store'
import { heldTabs } from '../state'
import { flushFailureTouchesTab, flushPanes } from './pane-registry'
import { saveTabWithOutcome } from './tab-save'

// True: every tab is stored. Rejects when a live editor can't be read, after all else was
// saved.
export async function flushAndSaveAll(): Promise<boolean> {
  return (await saveAllDirtyTabs()).ok
}

async function saveAllDirtyTabs(): Promise<{ ok: boolean; failedTabIds: string[] }> {
  const errors = [...flushPanes().values()]
  const concerned = heldTabs(useEditorStore.getState()).filter(tab =>
    // Marked as failed though it is clean: an editor couldn't be read before.
    errors.length > 0 ? flushFailureTouchesTab(tab.itemId) : tab.dirty || tab.saveFailed,
  )
  const failedTabIds: string[] = []
  for (const { itemId } of concerned) {
    try {
      const outcome = await saveTabWithOutcome(itemId)
      if (outcome.flushFailed) errors.push(outcome.flushError)
      if (!outcome.ok) failedTabIds.push(itemId)
    } catch (error) {
      errors.push(error)
    }
  }
  if (errors.length > 0) throw errors[0]
  return { ok: failedTabIds.length === 0, failedTabIds }
}
