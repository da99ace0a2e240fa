import type { AppSettings } from '../../../shared/settings/record'
import { keepUnchanged } from '../keep-unchanged'
import { type AppState, useAppStore } from './app-store'
import type { SettingsMirror, SettingsSeed } from './slice'
import { mirrorBoardSettings } from './slices/board'
import { mirrorCalendarSettings } from './slices/calendar'
import { mirrorEditorSettings, seedSpellcheck } from './slices/editor'
import { seedSpace } from './slices/projects'
import { mirrorSidebarSettings } from './slices/sidebar'
import { seedOnboarding } from './slices/window'

const MIRRORS: readonly SettingsMirror[] = [
  mirrorBoardSettings,
  mirrorCalendarSettings,
  mirrorEditorSettings,
  mirrorSidebarSettings,
]
const SEEDS: readonly SettingsSeed[] = [seedSpace, seedOnboarding, seedSpellcheck]

// Brings the app store up to the settings, in one step. Who reads a setting that says the same
// as before isn't drawn again.
export function adoptSettings(settings: AppSettings): void {
  const state = useAppStore.getState()
  const patch: Partial<AppState> = Object.assign({}, ...MIRRORS.map(mirror => mirror(settings)))
  for (const key in patch) {
    const field = key as keyof AppState
    Object.assign(patch, { [field]: keepUnchanged(state[field], patch[field]) })
  }
  if (!state.settingsSeeded) {
    Object.assign(patch, ...SEEDS.map(seed => seed(settings, state)), { settingsSeeded: true })
  }
  useAppStore.setState(patch)
}
