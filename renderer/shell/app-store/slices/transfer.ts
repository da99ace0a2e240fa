/*
 * Holds one flag, false at the start, that its setter overwrites with what it is given.
 */
import type { Slice } from '../slice'

export interface TransferSlice {
  importWizardOpen: boolean

  setImportWizardOpen(open: boolean): void
}

export const transferSlice: Slice<TransferSlice> = set => ({
  importWizardOpen: false,

  setImportWizardOpen: importWizardOpen => set({ importWizardOpen }),
})
