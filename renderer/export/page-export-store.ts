import { create } from 'zustand'

interface PageExportStore {
  // The item whose dialog is open.
  itemId: string | null
  open(itemId: string): void
  close(): void
}

export const usePageExportStore = create<PageExportStore>(set => ({
  itemId: null,
  open: itemId => set({ itemId }),
  close: () => set({ itemId: null }),
}))
