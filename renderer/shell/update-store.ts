import { create } from 'zustand'
import type { UpdateStatus } from '../../shared/channels/app'

// What the backend has told about newer versions of the program.
interface UpdateState {
  // The version that waits to be installed. It stays until the page is loaded again.
  ready: string | null
  installOnQuit: boolean
  // The version that the user may download.
  available: string | null
  // The last that was told.
  status: UpdateStatus | null
  bannerDismissed: boolean
}

const INITIAL: UpdateState = {
  ready: null,
  installOnQuit: false,
  available: null,
  status: null,
  bannerDismissed: false,
}

interface UpdateStore extends UpdateState {
  setStatus(status: UpdateStatus): void
  dismissBanner(): void
}

export const useUpdateStore = create<UpdateStore>(set => ({
  ...INITIAL,
  setStatus: status => set(state => reduceUpdate(state, status)),
  dismissBanner: () => set({ bannerDismissed: true }),
}))

// A dismissed banner comes back for another version only.
function reduceUpdate(state: UpdateState, status: UpdateStatus): UpdateState {
  switch (status.phase) {
    case 'checking':
    case 'error':
      return { ...state, status }
    case 'up-to-date':
    case 'downloading':
    case 'staging':
      return { ...state, available: null, status }
    case 'available': {
      if (!status.requiresAction) return { ...state, available: null, status }
      const isKnown = status.version === state.available
      return {
        ...state,
        available: status.version,
        status,
        bannerDismissed: isKnown && state.bannerDismissed,
      }
    }
    case 'ready': {
      const isKnown = status.version === state.ready
      return {
        ready: status.version,
        installOnQuit: status.installOnQuit,
        available: null,
        status,
        bannerDismissed: isKnown && state.bannerDismissed,
      }
    }
  }
}
