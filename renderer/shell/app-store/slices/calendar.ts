/*
 * Holds the calendar settings: the defaults first, then what calendarMirror copies from the
 * `calendar` setting. The slice has no action.
 */
import {
  type CalendarSettings,
  DEFAULT_CALENDAR_SETTINGS,
} from '../../../../shared/settings/record'
import type { SettingsMirror, Slice } from '../slice'

export interface CalendarSlice {
  calendarSettings: CalendarSettings
}

export const calendarSlice: Slice<CalendarSlice> = () => ({
  calendarSettings: DEFAULT_CALENDAR_SETTINGS,
})

export const calendarMirror: SettingsMirror = {
  calendar: calendarSettings => ({ calendarSettings }),
}
