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

// Before a key brings another page to the front: the next letters belong to that one, not to the name
// that is being typed in a tab or in the tree, nor to a row there, where they would look for names.
export function leaveName(): void {
  const focused = document.activeElement
  const isAtNames = focused?.matches('[data-workspace-tab] input, [role=tree] *')
  if (isAtNames && focused instanceof HTMLElement) focused.blur()
}
