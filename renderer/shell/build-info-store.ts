import { create } from 'zustand'
import type { AppAbout } from '../../shared/channels/app'

interface BuildInfoStore extends Pick<AppAbout, 'dataFolder' | 'reports'> {
  // Null: not known yet.
  appVersion: string | null
}

// What the window tells of the running program. The usual folder until it is known.
export const useBuildInfoStore = create<BuildInfoStore>(() => ({
  appVersion: null,
  dataFolder: '~/Zelkora',
  reports: null,
}))
