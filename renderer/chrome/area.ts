/*
 * Registers the hotkey list, the welcome and the hotkey for moving between parts of the window
 * with the shell. Importing the module is enough, since the registration runs at its top level.
 * The overlays open and close through the app store, and the handlers here only set its state.
 */
import { matchesPartHotkey, registerArea, useAppStore, useBuildInfoStore } from '../shell'
import { invoke } from '../ui'
import { HotkeyCheatSheet, matchesCheatSheetHotkey } from './hotkey-cheat-sheet'
import { Welcome } from './onboarding-welcome'
import { focusNextPart, followParts } from './window-parts'

registerArea({
  id: 'chrome',
  overlays: [HotkeyCheatSheet, Welcome],
  closeOverlays() {
    useAppStore.getState().setCheatSheetOpen(false)
    useAppStore.getState().setOnboardingStage(null)
  },
  hotkeys: [
    {
      action: 'hotkeys.global.nextPart',
      matches: matchesPartHotkey,
      // The whiteboard and the editors know it too, or pass it to the browser.
      isFirst: true,
      run: event => focusNextPart(event.shiftKey ? -1 : 1),
    },
  ],
  palette: [
    {
      id: 'view-hotkeys',
      group: 'view',
      title: 'palette.hotkeys',
      hotkey: { action: 'hotkeys.global.cheatsheet', matches: matchesCheatSheetHotkey },
      run: () => useAppStore.getState().setCheatSheetOpen(true),
    },
  ],
  whenOpen: readAbout,
  listen: followParts,
})

function readAbout(): void {
  // The version doubles as the sign that the answer has come. After a failed call it is still
  // null, so another call asks again.
  if (useBuildInfoStore.getState().appVersion !== null) return
  invoke('app:about').then(
    ({ appVersion, dataFolder, reports }) =>
      useBuildInfoStore.setState({ appVersion, dataFolder, reports }),
    error => console.error('app:about failed:', error),
  )
}
