import { create } from 'zustand'

interface TabRenameStore {
  renameItemId: string | null
  // The bar that holds the tab takes the request up.
  requestRename(itemId: string): void
  clearRename(): void
}

export const useTabRenameStore = create<TabRenameStore>(set => ({
  renameItemId: null,
  requestRename: renameItemId => set({ renameItemId }),
  clearRename: () => set({ renameItemId: null }),
}))
