import { create } from 'zustand'
import type { SyncConflict } from '../../../shared/channels/sync'
import { invoke } from '../../ui'

interface SyncConflictState {
  // What the user still has to decide, newest first.
  conflicts: readonly SyncConflict[]
  // The resolver is shown. It closes with the last conflict.
  open: boolean

  load(): Promise<void>
  setOpen(open: boolean): void
  openResolver(): void
  remove(versionId: string): void
}

export const useSyncConflictStore = create<SyncConflictState>()((set, get) => ({
  conflicts: [],
  open: false,

  async load() {
    try {
      const conflicts = await invoke('sync:conflicts-list')
      // With the last one the wish is done: the next conflict must not come up over the writing.
      set({ conflicts, open: get().open && conflicts.length > 0 })
    } catch {
      // The list stays as it was: what is in it can still be decided.
    }
  },
  setOpen: open => set({ open }),
  openResolver: () => set({ open: true }),
  remove(versionId) {
    const conflicts = get().conflicts.filter(each => each.versionId !== versionId)
    set({ conflicts, open: get().open && conflicts.length > 0 })
  },
}))
