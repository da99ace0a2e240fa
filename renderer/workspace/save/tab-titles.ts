import { itemById, useItemsStore } from '../../items'
import { useTreeStore } from '../../projects'
import { useEditorStore } from '../editor-store'

// The lists of places show titles of their own.
export function patchSidebarTitle(itemId: string, title: string): void {
  const item = itemById(useItemsStore.getState().items, itemId)
  useTreeStore.getState().patchTitle(itemId, title, item?.project_id)
}

// Stored with the tab's next save.
export function changeTabTitle(itemId: string, title: string): void {
  useEditorStore.getState().updateTabTitle(itemId, title)
  patchSidebarTitle(itemId, title)
}

// Before tabs close: the next letters belong to the page that comes, not to the title of one that
// goes.
export function leaveTabTitle(): void {
  const field = document.activeElement
  if (field instanceof HTMLInputElement && field.closest('[data-workspace-tab]')) field.blur()
}
