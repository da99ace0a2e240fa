import {
  type CalendarSettings,
  DEFAULT_CALENDAR_SETTINGS,
} from '../../../../shared/settings/record'
import type { SettingsMirror, Slice } from '../slice'

export interface CalendarSlice {
  calendarSettings: CalendarSettings
  setCalendarSettings(settings: CalendarSettings): void
}

export const calendarSlice: Slice<CalendarSlice> = set => ({
  calendarSettings: DEFAULT_CALENDAR_SETTINGS,
  setCalendarSettings: calendarSettings => set({ calendarSettings }),
})

export const mirrorCalendarSettings: SettingsMirror = ({ calendar }) => ({
  calendarSettings: calendar ?? DEFAULT_CALENDAR_SETTINGS,
})
