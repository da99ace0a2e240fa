import { type CalendarSettings, CalendarSettingsSchema } from '../../../../shared/settings/record'
import type { SettingsMirror, Slice } from '../slice'

export interface CalendarSlice {
  calendarSettings: CalendarSettings
  setCalendarSettings(settings: CalendarSettings): void
}

const DEFAULT_CALENDAR = CalendarSettingsSchema.parse({})

export const calendarSlice: Slice<CalendarSlice> = set => ({
  calendarSettings: DEFAULT_CALENDAR,
  setCalendarSettings: calendarSettings => set({ calendarSettings }),
})

export const mirrorCalendarSettings: SettingsMirror = ({ calendar }) => ({
  calendarSettings: calendar ?? DEFAULT_CALENDAR,
})
