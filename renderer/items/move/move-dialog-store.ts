import { create } from 'zustand'

// The item that is to move, as the dialog needs to know it.
export interface MoveDialogRequest {
  itemId: string
  projectId: string
  folderId: string | null
  onBoard: boolean
  hasSchedule: boolean
  recurring: boolean
}

interface MoveDialogStore {
  request: MoveDialogRequest | null
  open(request: MoveDialogRequest): void
  close(): void
}

// The dialog itself moves the item: nobody waits for an answer.
export const useMoveDialogStore = create<MoveDialogStore>(set => ({
  request: null,
  open: request => set({ request }),
  close: () => set({ request: null }),
}))
