import { registerArea, useAppStore, useBuildInfoStore } from '../shell'
import { invoke } from '../ui'
import { HotkeyCheatSheet, matchesCheatSheetHotkey } from './hotkey-cheat-sheet'
import { Welcome } from './onboarding-welcome'

registerArea({
  id: 'window',
  overlays: [HotkeyCheatSheet, Welcome],
  hotkeys: [
    {
      action: 'hotkeys.global.cheatsheet',
      matches: matchesCheatSheetHotkey,
      run: () => useAppStore.getState().setCheatSheetOpen(true),
    },
  ],
  whenOpen: readVersion,
})

function readVersion(): void {
  const { appVersion, setAppVersion } = useBuildInfoStore.getState()
  if (appVersion !== null) return
  invoke('app:about').then(
    build => setAppVersion(build.appVersion),
    error => console.error('app:about failed:', error),
  )
}
