import { create } from 'zustand'
import type { Item } from '../../shared/records'

// What any part of the window can ask for a page without knowing who does it. Each wish is
// a field that the doing part clears.

// As much of the item as the asking part knows.
export type DeleteTarget = Pick<Item, 'id'> & Partial<Pick<Item, 'type' | 'title' | 'on_board'>>

interface PageActionsStore {
  historyItemId: string | null
  historyCompareVersionId: string | null
  // Told apart by its number: the same item can be asked for twice.
  deleteTarget: (DeleteTarget & { requestId: number }) | null
  // The pane whose outline stays open.
  outlinePane: string | null
  renameItemId: string | null
  viewSourceItemId: string | null
  labelsRequestItemId: string | null

  openHistory(itemId: string, compareVersionId?: string): void
  closeHistory(): void
  // Asks the user, then moves the item to the trash.
  requestDelete(target: DeleteTarget): void
  clearDelete(): void
  openOutline(pane: string): void
  closeOutline(): void
  toggleOutline(pane: string): void
  requestRename(itemId: string): void
  clearRename(): void
  requestViewSource(itemId: string): void
  clearViewSource(): void
  requestLabels(itemId: string): void
  clearLabelsRequest(): void
}

let lastRequestId = 0

export const usePageActionsStore = create<PageActionsStore>(set => ({
  historyItemId: null,
  historyCompareVersionId: null,
  deleteTarget: null,
  outlinePane: null,
  renameItemId: null,
  viewSourceItemId: null,
  labelsRequestItemId: null,

  openHistory: (historyItemId, historyCompareVersionId) =>
    set({ historyItemId, historyCompareVersionId: historyCompareVersionId ?? null }),
  closeHistory: () => set({ historyItemId: null, historyCompareVersionId: null }),
  requestDelete(target) {
    lastRequestId += 1
    set({ deleteTarget: { ...target, requestId: lastRequestId } })
  },
  clearDelete: () => set({ deleteTarget: null }),
  openOutline: outlinePane => set({ outlinePane }),
  closeOutline: () => set({ outlinePane: null }),
  toggleOutline: pane =>
    set(({ outlinePane }) => ({ outlinePane: outlinePane === pane ? null : pane })),
  requestRename: renameItemId => set({ renameItemId }),
  clearRename: () => set({ renameItemId: null }),
  requestViewSource: viewSourceItemId => set({ viewSourceItemId }),
  clearViewSource: () => set({ viewSourceItemId: null }),
  requestLabels: labelsRequestItemId => set({ labelsRequestItemId }),
  clearLabelsRequest: () => set({ labelsRequestItemId: null }),
}))
