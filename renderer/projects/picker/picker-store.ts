import { create } from 'zustand'
import type { ItemType } from '../../../shared/records'

export interface PickerRequest {
  // What is to be placed.
  itemType: ItemType
  // Null: every project of the active space.
  allowedProjectIds: readonly string[] | null
  workspaceFolderId: string | null
}

export interface PickResult {
  projectId: string
  // The board goes to that project as well.
  switchScope: boolean
}

interface PickerStore {
  open: boolean
  request: PickerRequest | null
  openPicker(request: PickerRequest): Promise<PickResult | null>
  closePicker(): void
  pick(projectId: string, switchScope?: boolean): void
}

type Answer = (result: PickResult | null) => void

let pendingAnswer: Answer | null = null

// Asks for a project. Each request is answered once, an overtaken one with null.
export const usePickerStore = create<PickerStore>(set => {
  const close = (result: PickResult | null) => {
    set({ open: false, request: null })
    answerPending(result)
  }
  return {
    open: false,
    request: null,
    openPicker(request) {
      answerPending(null)
      return new Promise(answer => {
        pendingAnswer = answer
        set({ open: true, request })
      })
    },
    closePicker: () => close(null),
    pick: (projectId, switchScope = false) => close({ projectId, switchScope }),
  }
})

function answerPending(result: PickResult | null): void {
  const answer = pendingAnswer
  pendingAnswer = null
  answer?.(result)
}
