import { create } from 'zustand'
import type { Item } from '../../shared/records'
import { useItemsStore } from '../items'
import { flushPendingEditorSaves } from '../shell'
import { clearEditorSessionHistory, patchSidebarTitle, useEditorStore } from '../workspace'

// Grows when the versions of some item have changed in a way that no event tells of. Whoever
// shows versions reads them again then.
export const useVersionEpochStore = create(() => ({ epoch: 0 }))

export function bumpVersionEpoch(): void {
  useVersionEpochStore.setState(({ epoch }) => ({ epoch: epoch + 1 }))
}

// Another version takes the place of the text: first, that text has to be stored. Null: it
// couldn't be, and nothing was activated.
export async function checkoutVersion<Answer>(
  versionId: string,
  activate: (versionId: string) => Promise<Answer>,
): Promise<Answer | null> {
  const isStored = await flushPendingEditorSaves().catch(error => {
    console.error('[откат версии] досейв отклонился:', error)
    return false
  })
  return isStored ? activate(versionId) : null
}

// Shows the item as it is after a checkout. The undo history belongs to the text that was
// there before.
export function showRestoredItem(restored: Item): void {
  const { id, title, type } = restored
  const body = restored.body ?? ''
  useItemsStore.getState().updateLocal(restored)
  const editor = useEditorStore.getState()
  editor.updateTabBody(id, body)
  editor.updateTabTitle(id, title)
  editor.markTabSaved(id, body, title)
  patchSidebarTitle(id, title)
  if (type === 'diagram') editor.bumpDiagramBodyEpoch(id)
  else clearEditorSessionHistory(id)
}
