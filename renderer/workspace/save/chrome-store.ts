import { create } from 'zustand'

interface WorkspaceChromeStore {
  // Set while the user is asked whether tabs may close without being saved.
  confirmClose: 'tab' | null
  pendingCloseTabIds: readonly string[]
  // In milliseconds; null before the first save.
  lastSavedAt: number | null
  tabDragActive: boolean
  askCloseTabs(itemIds: readonly string[]): void
  clearConfirm(): void
  setLastSavedAt(ms: number): void
  setTabDragActive(active: boolean): void
}

export const useWorkspaceChromeStore = create<WorkspaceChromeStore>(set => ({
  confirmClose: null,
  pendingCloseTabIds: [],
  lastSavedAt: null,
  tabDragActive: false,
  askCloseTabs: pendingCloseTabIds => set({ confirmClose: 'tab', pendingCloseTabIds }),
  clearConfirm: () => set({ confirmClose: null, pendingCloseTabIds: [] }),
  setLastSavedAt: lastSavedAt => set({ lastSavedAt }),
  setTabDragActive: tabDragActive => set({ tabDragActive }),
}))
