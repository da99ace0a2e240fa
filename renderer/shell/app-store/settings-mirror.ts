import type { AppSettings } from '../../../shared/settings/record'
import { keepUnchanged } from '../keep-unchanged'
import { type AppState, useAppStore } from './app-store'
import type { SettingsMirror } from './slice'
import { boardMirror } from './slices/board'
import { calendarMirror } from './slices/calendar'
import { editorMirror, editorSeed } from './slices/editor'
import { projectsSeed } from './slices/projects'
import { sidebarMirror } from './slices/sidebar'
import { windowMirror, windowSeed } from './slices/window'

const MIRRORS = entriesOf(boardMirror, calendarMirror, editorMirror, sidebarMirror, windowMirror)
// These fields only begin with a setting: what the user chooses in the window is newer than what
// a refresh reads.
const SEEDS = entriesOf(editorSeed, projectsSeed, windowSeed)

// Brings the app store up to the settings, in one step. Who reads a setting that says the same
// as before isn't drawn again.
export function adoptSettings(settings: AppSettings): void {
  const state = useAppStore.getState()
  const patch = copiesOf(settings, MIRRORS)
  for (const key in patch) {
    const field = key as keyof AppState
    Object.assign(patch, { [field]: keepUnchanged(state[field], patch[field]) })
  }
  if (!state.settingsSeeded) {
    Object.assign(patch, copiesOf(settings, SEEDS), { settingsSeeded: true })
  }
  useAppStore.setState(patch)
}

// Shows at once what the user has changed in the settings.
export function showSettings(changed: Partial<AppSettings>): void {
  const entries = [...MIRRORS, ...SEEDS].filter(([setting]) => setting in changed)
  useAppStore.setState(copiesOf(changed, entries))
}

type Entry = [keyof AppSettings, (value: unknown, state: AppState) => Partial<AppState>]

function entriesOf(...mirrors: SettingsMirror[]): Entry[] {
  // Each function gets the value of its own setting.
  return mirrors.flatMap(mirror => Object.entries(mirror) as Entry[])
}

function copiesOf(settings: Partial<AppSettings>, entries: Entry[]): Partial<AppState> {
  const state = useAppStore.getState()
  return Object.assign({}, ...entries.map(([setting, copy]) => copy(settings[setting], state)))
}
