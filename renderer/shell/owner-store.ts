import { create } from 'zustand'
import { OWNER_WANTED } from '../../shared/wire/refusal'
import { translateCached as t, userError } from '../ui'

interface OwnerStore {
  // Somebody waits for the store's password.
  answer: ((isOwner: boolean) => void) | null
  ask(): Promise<boolean>
  settle(isOwner: boolean): void
}

export const useOwnerStore = create<OwnerStore>((set, get) => ({
  answer: null,
  ask() {
    get().settle(false)
    return new Promise(answer => set({ answer }))
  },
  settle(isOwner) {
    const { answer } = get()
    set({ answer: null })
    answer?.(isOwner)
  },
}))

// Sends a request that lets others read the store from then on: where that has a password, the user
// is asked for it first.
export async function asOwner<Answer>(send: () => Promise<Answer>): Promise<Answer> {
  try {
    return await send()
  } catch (error) {
    if (!(error instanceof Error) || error.message !== OWNER_WANTED) throw error
  }
  if (!(await useOwnerStore.getState().ask())) throw userError(t('storagePwd.ownerNeeded'))
  return send()
}
