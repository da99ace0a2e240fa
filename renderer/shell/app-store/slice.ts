import type { AppSettings } from '../../../shared/settings/record'
import type { AppState } from './app-store'

// A slice holds what one area keeps in the app store: its fields with their first values, and
// the actions that change them.
export type Slice<Own> = (set: SetAppState, get: () => AppState) => Own

export type SetAppState = (
  patch: Partial<AppState> | ((state: AppState) => Partial<AppState>),
) => void

// The fields that copy settings: what each setting puts into them.
export type SettingsMirror = {
  readonly [Key in keyof AppSettings]?: (
    value: AppSettings[Key],
    state: AppState,
  ) => Partial<AppState>
}
