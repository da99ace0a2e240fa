import { create } from 'zustand'
import type { UpdateStatus } from '../../shared/channels/app'

interface BuildInfoStore {
  // Null: not known yet.
  appVersion: string | null
  // Where everything is kept. The usual place until it is known.
  dataFolder: string
  // The last that the backend told. Null: nothing yet.
  updateStatus: UpdateStatus | null
  setAppVersion(appVersion: string): void
  setDataFolder(dataFolder: string): void
  setUpdateStatus(status: UpdateStatus): void
}

// The running version, and a newer one on its way.
export const useBuildInfoStore = create<BuildInfoStore>(set => ({
  appVersion: null,
  dataFolder: '~/Zelkora',
  updateStatus: null,
  setAppVersion: appVersion => set({ appVersion }),
  setDataFolder: dataFolder => set({ dataFolder }),
  setUpdateStatus: updateStatus => set({ updateStatus }),
}))
