import { workspacePorts } from '../../workspace-ports'
import type { SettingsMirror, Slice } from '../slice'

export type MainView = 'board' | 'calendar'

// What belongs to the window as a whole.
export interface WindowSlice {
  currentView: MainView
  navControlsVisible: boolean
  cheatSheetOpen: boolean
  storageLocked: boolean
  // Locked, and the page that has read it goes.
  storageLeft: boolean
  // The store can be read. While neither is true it isn't known yet.
  storageOpen: boolean
  // Why the last refresh failed. Null when it didn't; "" when there are no words for it.
  refreshFailure: string | null
  // The fields that begin with a setting have it: from now on another choice is saved.
  settingsSeeded: boolean
  onboardingStage: 'welcome' | null
  // The user has opened the welcome again.
  onboardingReentry: boolean
  onboardedThisSession: boolean
  // The version whose news are seen is still to be written down.
  changelogStampPending: boolean

  setCurrentView(view: MainView): void
  setCheatSheetOpen(open: boolean): void
  setOnboardingStage(stage: 'welcome' | null, reentry?: boolean): void
  markOnboardedThisSession(stampPending: boolean): void
  clearChangelogStampPending(): void
}

export const windowSlice: Slice<WindowSlice> = set => ({
  currentView: 'board',
  navControlsVisible: true,
  cheatSheetOpen: false,
  storageLocked: false,
  storageLeft: false,
  storageOpen: false,
  refreshFailure: null,
  settingsSeeded: false,
  onboardingStage: null,
  onboardingReentry: false,
  onboardedThisSession: false,
  changelogStampPending: false,

  setCurrentView(currentView) {
    workspacePorts.park()
    set({ currentView })
    workspacePorts.captureLocation()
  },
  setCheatSheetOpen: cheatSheetOpen => set({ cheatSheetOpen }),
  setOnboardingStage: (onboardingStage, onboardingReentry = false) =>
    set({ onboardingStage, onboardingReentry }),
  markOnboardedThisSession: changelogStampPending =>
    set({ onboardedThisSession: true, changelogStampPending }),
  clearChangelogStampPending: () => set({ changelogStampPending: false }),
})

export const windowMirror: SettingsMirror = {
  navControlsVisible: navControlsVisible => ({ navControlsVisible }),
}

export const windowSeed: SettingsMirror = {
  onboardingComplete: isComplete =>
    isComplete ? {} : { onboardingStage: 'welcome', onboardingReentry: false },
}
