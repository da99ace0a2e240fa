import { create } from 'zustand'
import type { Item } from '../../shared/records'

// What any part of the window can ask for without knowing who does it.

// As much of the item as the asking part knows.
export type DeleteTarget = Pick<Item, 'id'> & Partial<Pick<Item, 'type' | 'title' | 'on_board'>>

interface PageActionsStore {
  // Told apart by its number: the same item can be asked for twice.
  deleteTarget: (DeleteTarget & { requestId: number }) | null
  // Asks the user, then moves the item to the trash.
  requestDelete(target: DeleteTarget): void
  clearDelete(): void
}

let lastRequestId = 0

export const usePageActionsStore = create<PageActionsStore>(set => ({
  deleteTarget: null,
  requestDelete(target) {
    lastRequestId += 1
    set({ deleteTarget: { ...target, requestId: lastRequestId } })
  },
  clearDelete: () => set({ deleteTarget: null }),
}))
