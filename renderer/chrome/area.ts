import { hasMod, registerArea, useAppStore, useBuildInfoStore } from '../shell'
import { focusNextPart, invoke } from '../ui'
import { HotkeyCheatSheet, matchesCheatSheetHotkey } from './hotkey-cheat-sheet'
import { Welcome } from './onboarding-welcome'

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
      matches: press => press.key === 'F6' && !hasMod(press) && !press.altKey,
      run: ({ shiftKey }) => focusNextPart(shiftKey ? -1 : 1),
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
})

function readAbout(): void {
  if (useBuildInfoStore.getState().appVersion !== null) return
  invoke('app:about').then(
    ({ appVersion, dataFolder, reports }) =>
      useBuildInfoStore.setState({ appVersion, dataFolder, reports }),
    error => console.error('app:about failed:', error),
  )
}
