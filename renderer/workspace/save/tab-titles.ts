import { useEditorStore } from '../editor-store'

type PatchTitle = (itemId: string, title: string) => void

// The sidebar shows titles of its own. Whoever holds them registers here.
let patchTitle: PatchTitle | null = null

export function setSidebarTitlePatcher(patch: PatchTitle | null): void {
  patchTitle = patch
}

export function patchSidebarTitle(itemId: string, title: string): void {
  patchTitle?.(itemId, title)
}

// Stored with the tab's next save.
export function changeTabTitle(itemId: string, title: string): void {
  useEditorStore.getState().updateTabTitle(itemId, title)
  patchSidebarTitle(itemId, title)
}
