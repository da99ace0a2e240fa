/*
 * Opens and closes the settings dialog and tells it where to begin. The opening actions set the
 * tab and the view inside it in one step; the dialog's parts can clear the help view and the
 * feedback request once used.
 */
import type { Slice } from '../slice'

// The settings dialog, and what it shows first.
export interface SettingsSlice {
  settingsOpen: boolean
  // Null: the tab that the dialog remembers.
  settingsInitialTab: string | null
  syncInitialView: 'status' | 'conflicts'
  helpInitialView: 'help' | 'about'
  feedbackFocusRequested: boolean

  setSettingsOpen(open: boolean): void
  openSettings(tab?: string): void
  openSyncConflicts(): void
  openHelpAbout(): void
  clearHelpInitialView(): void
  openFeedbackForm(): void
  clearFeedbackFocusRequest(): void
}

export const settingsSlice: Slice<SettingsSlice> = set => ({
  settingsOpen: false,
  settingsInitialTab: null,
  syncInitialView: 'status',
  helpInitialView: 'help',
  feedbackFocusRequested: false,

  // Opening and closing both drop every wish about the first view, so none is left for the next
  // time.
  setSettingsOpen: settingsOpen =>
    set({
      settingsOpen,
      settingsInitialTab: null,
      syncInitialView: 'status',
      helpInitialView: 'help',
      feedbackFocusRequested: false,
    }),
  // Without a tab this gives null, and the dialog shows the one it remembers.
  openSettings: tab =>
    set({
      settingsOpen: true,
      settingsInitialTab: tab ?? null,
      helpInitialView: 'help',
      feedbackFocusRequested: false,
    }),
  openSyncConflicts: () =>
    set({ settingsOpen: true, settingsInitialTab: 'sync', syncInitialView: 'conflicts' }),
  // The feedback form is on the `help` tab too, so its request must go.
  openHelpAbout: () =>
    set({
      settingsOpen: true,
      settingsInitialTab: 'help',
      helpInitialView: 'about',
      feedbackFocusRequested: false,
    }),
  clearHelpInitialView: () => set({ helpInitialView: 'help' }),
  openFeedbackForm: () =>
    set({ settingsOpen: true, settingsInitialTab: 'help', feedbackFocusRequested: true }),
  clearFeedbackFocusRequest: () => set({ feedbackFocusRequested: false }),
})
