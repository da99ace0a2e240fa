import { create } from 'zustand'
import type { UpdateStatus } from '../../shared/channels/app'

interface BuildInfoStore {
  // Null: not known yet.
  appVersion: string | null
  // The last that the backend told. Null: nothing yet.
  updateStatus: UpdateStatus | null
  setAppVersion(appVersion: string): void
  setUpdateStatus(status: UpdateStatus): void
}

// The running version, and a newer one on its way.
export const useBuildInfoStore = create<BuildInfoStore>(set => ({
  appVersion: null,
  updateStatus: null,
  setAppVersion: appVersion => set({ appVersion }),
  setUpdateStatus: updateStatus => set({ updateStatus }),
}))
