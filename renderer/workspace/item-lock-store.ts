import { create } from 'zustand'
import type { Item } from '../../shared/records'
import { itemById, useItemsStore, usePendingRevealStore } from '../items'
import { useEditorStore } from './editor-store'
import { tabOf } from './state'

export interface ItemUnlockRequest {
  id: string
  title: string
  // For this run, or for good.
  mode: 'open' | 'permanent'
}

interface ItemLockStore {
  // Pages unlocked with their password. Kept in memory only.
  unlockedIds: ReadonlySet<string>
  // The dialog that asks for the password shows while this is set.
  pending: ItemUnlockRequest | null
  requestUnlock(request: ItemUnlockRequest): void
  closePrompt(): void
  markUnlocked(id: string): void
  forget(id: string): void
  resetAll(): void
}

export const useItemLockStore = create<ItemLockStore>((set, get) => ({
  unlockedIds: new Set(),
  pending: null,
  requestUnlock: pending => set({ pending }),
  closePrompt() {
    const { pending } = get()
    if (pending) usePendingRevealStore.getState().clearFor(pending.id)
    set({ pending: null })
  },
  markUnlocked: id =>
    set(state => ({ unlockedIds: new Set([...state.unlockedIds, id]), pending: null })),
  forget: id =>
    set(state =>
      state.unlockedIds.has(id)
        ? { unlockedIds: new Set([...state.unlockedIds].filter(other => other !== id)) }
        : state,
    ),
  resetAll: () => set({ unlockedIds: new Set(), pending: null }),
}))

export function isLockGated(id: string, locked: boolean | undefined): boolean {
  return Boolean(locked) && !useItemLockStore.getState().unlockedIds.has(id)
}

// The lock hides the text of the page: no editor shows it, and none of it is stored.
export function isMasked(id: string): boolean {
  return isLockGated(id, itemById(useItemsStore.getState().items, id)?.locked)
}

export function useIsMasked(id: string | null): boolean {
  const isLocked = useItemsStore(state => itemById(state.items, id)?.locked === true)
  const isUnlocked = useItemLockStore(state => state.unlockedIds.has(id ?? ''))
  return isLocked && !isUnlocked
}

// True: the page is locked, its password is asked for, and the open must stop.
export function gateLockedOpen(entry: Pick<Item, 'id' | 'title' | 'locked'>): boolean {
  const { id, title, locked } = entry
  if (!isLockGated(id, locked)) return false
  hideLockedTab(id)
  useItemLockStore.getState().requestUnlock({ id, title, mode: 'open' })
  return true
}

// For a page that is locked now. Unsaved text is never closed away: its tab stays and
// shows itself masked.
export function hideLockedTab(id: string): void {
  const editor = useEditorStore.getState()
  const tab = tabOf(editor, id)
  if (tab?.dirty) markRowLocked(id)
  else if (tab) editor.closeTab(id)
}

// The item without a body that must not reach its tab: hidden by the backend, or by the
// page's lock here. Absent, never empty.
export function withoutMaskedBody(item: Item, unlockedIds: ReadonlySet<string>): Item {
  if (!item.locked || (item.body !== null && unlockedIds.has(item.id))) return item
  const { body: _masked, ...rest } = item
  return rest
}

function markRowLocked(id: string): void {
  const { items, updateLocal } = useItemsStore.getState()
  const row = itemById(items, id)
  if (row && !row.locked) updateLocal({ ...row, locked: true })
}
