/*
 * Turns a question into a promise. `ask` stores the request together with the promise's resolver,
 * and `resolve` empties the store and settles it. One question is held at a time.
 */
import { create } from 'zustand'

export interface ConfirmRequest {
  title: string
  message: string
  // Absent: the dialog's own labels.
  confirmLabel?: string
  cancelLabel?: string
  destructive?: boolean
}

// Null: dismissed, or replaced by a newer question.
export type ConfirmAnswer = boolean | null

interface ConfirmStore {
  request: (ConfirmRequest & { answer(answer: ConfirmAnswer): void }) | null
  ask(request: ConfirmRequest): Promise<ConfirmAnswer>
  resolve(answer: ConfirmAnswer): void
}

export const useConfirmStore = create<ConfirmStore>((set, get) => ({
  request: null,
  ask(request) {
    // Settles the older question with null; merely overwritten, its promise would stay pending.
    get().resolve(null)
    return new Promise(answer => set({ request: { ...request, answer } }))
  },
  resolve(answer) {
    const { request } = get()
    if (!request) return
    // Emptied before answering, so a second call finds nothing to answer.
    set({ request: null })
    request.answer(answer)
  },
}))

// For code outside components.
export function confirmAction(request: ConfirmRequest): Promise<ConfirmAnswer> {
  return useConfirmStore.getState().ask(request)
}
