/*
 * Holds the chosen role of the sync wizard, null at the start; the setter replaces it whole.
 */
import type { Slice } from '../slice'

export type SyncWizardRole = 'founder' | 'join'

export interface SyncSlice {
  syncWizardRole: SyncWizardRole | null

  setSyncWizardRole(role: SyncWizardRole | null): void
}

export const syncSlice: Slice<SyncSlice> = set => ({
  syncWizardRole: null,

  setSyncWizardRole: syncWizardRole => set({ syncWizardRole }),
})
