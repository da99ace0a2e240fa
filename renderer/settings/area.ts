/*
 * Registers the settings with the shell as soon as the module is loaded: overlays, rail button,
 * palette commands, exit and unsaved hooks, and event listeners. Nearly everything is handed over
 * as a function for the shell to call later, and store state is read inside those functions when
 * they run.
 */
import { Settings } from 'lucide-react'
import { hasMod, type KeyPress, registerArea, useAppStore } from '../shell'
import { on } from '../ui'
import { applyKnownEndpoints, hasTypedEndpoints } from './connection/endpoint-apply'
import { readPriorities, readSettings } from './draft'
import { NewsOverlay } from './help/news-overlay'
import { writeLastSettingsTab } from './opened-tab'
import { loadSettings, SettingsOverlay } from './settings-overlay'
import { TAB_VIEWS } from './tabs'

/**
 * The wrapper takes no arguments, so whatever the rail or the palette passes can't end up as the
 * tab to open.
 */
const openSettings = () => useAppStore.getState().openSettings()

registerArea({
  id: 'settings',
  overlays: [SettingsOverlay, NewsOverlay],
  loadAhead: loadSettings,
  closeOverlays() {
    useAppStore.getState().setSettingsOpen(false)
    // The next opening doesn't begin with the tab that failed.
    writeLastSettingsTab('appearance')
  },
  settingsTabs: Object.keys(TAB_VIEWS),
  rail: {
    label: 'viewRail.settings',
    tip: 'viewRail.settings',
    icon: Settings,
    open: openSettings,
  },
  palette: [
    {
      id: 'open-settings',
      group: 'settings',
      title: 'palette.openSettings',
      hotkey: { action: 'viewRail.settings', matches: matchesSettingsHotkey },
      run: openSettings,
    },
    {
      id: 'report-problem',
      group: 'settings',
      title: 'palette.reportProblem',
      run: () => useAppStore.getState().openFeedbackForm(),
    },
  ],
  beforeExit: applyKnownEndpoints,
  hasUnsaved: hasTypedEndpoints,
  // The rereads ignore their failures, as they run in the background and nobody is waiting for an
  // answer.
  listen() {
    const stops = [
      on('navigate:settings', ({ tab }) => useAppStore.getState().openSettings(tab)),
      // Another window may have chosen another server: a key belongs to the one that shows.
      on('settings:llm-changed', () => void readSettings().catch(() => {})),
      on('settings:priorities-changed', () => void readPriorities().catch(() => {})),
    ]
    // Ends all the subscriptions made above, so that listening again doesn't handle an event
    // twice.
    return () => {
      for (const stop of stops) stop()
    }
  },
})

/**
 * Compares the physical key, not the character it types. Shift and Alt are ruled out to leave
 * those combinations free for others.
 */
function matchesSettingsHotkey(press: KeyPress): boolean {
  return hasMod(press) && !press.shiftKey && !press.altKey && press.code === 'Comma'
}
