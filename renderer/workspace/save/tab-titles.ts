import { itemById, useItemsStore } from '../../items'
import { useTodayStore } from '../../projects'
import { useEditorStore } from '../editor-store'

// The lists of places show titles of their own.
export function patchSidebarTitle(itemId: string, title: string): void {
  const item = itemById(useItemsStore.getState().items, itemId)
  useTodayStore.getState().patchTitle(itemId, title, item?.project_id)
}

// Stored with the tab's next save.
export function changeTabTitle(itemId: string, title: string): void {
  useEditorStore.getState().updateTabTitle(itemId, title)
  patchSidebarTitle(itemId, title)
}

// What is being typed into the title field of a tab counts when the field is left. To be
// called before tabs close: the field goes with them.
export function leaveTabTitle(): void {
  const field = document.activeElement
  if (field instanceof HTMLInputElement && field.closest('[data-workspace-tab]')) field.blur()
}
