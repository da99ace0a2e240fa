import type { AppSettings } from '../../../shared/settings/record'
import type { AppState } from './app-store'

// A slice holds what one area keeps in the app store: its fields with their first values, and
// the actions that change them.
export type Slice<Own> = (set: SetAppState, get: () => AppState) => Own

export type SetAppState = (
  patch: Partial<AppState> | ((state: AppState) => Partial<AppState>),
) => void

// The fields that copy a setting. They follow it at each refresh.
export type SettingsMirror = (settings: AppSettings) => Partial<AppState>

// The fields that begin with a setting. What the user chooses later is newer.
export type SettingsSeed = (settings: AppSettings, state: AppState) => Partial<AppState>
