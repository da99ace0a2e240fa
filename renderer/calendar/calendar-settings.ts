/*
 * Gives the calendar its settings and turns those for the weekend into class names. The hook
 * starts with the schema's defaults and replaces them once the stored settings arrive.
 */
import { useEffect, useState } from 'react'
import { type CalendarSettings, CalendarSettingsSchema } from '../../shared/settings/record'
import { keepUnchanged, useAppStore } from '../shell'
import { invoke } from '../ui'

const DEFAULT_CALENDAR = CalendarSettingsSchema.parse({})

// Read when the calendar opens, and whenever the settings dialog closes.
export function useCalendarSettings(): CalendarSettings {
  const [settings, setSettings] = useState(DEFAULT_CALENDAR)
  const isDialogOpen = useAppStore(state => state.settingsOpen)
  useEffect(() => {
    if (isDialogOpen) return
    let isCurrent = true
    invoke('settings:get').then(
      ({ calendar }) => {
        if (isCurrent) setSettings(before => keepUnchanged(before, calendar ?? DEFAULT_CALENDAR))
      },
      // What is in use will do.
      () => {},
    )
    return () => {
      // An answer that comes after unmounting or after the dialog was opened again is dropped.
      isCurrent = false
    }
  }, [isDialogOpen])
  return settings
}

export function weekendClasses({ weekendMode, weekendDays }: CalendarSettings): string[] {
  if (weekendMode !== 'highlight') return []
  // Days 0 and 6 give zelkora-we-0 and zelkora-we-6 beside the general class.
  return ['zelkora-cal-weekends-highlight', ...weekendDays.map(day => `zelkora-we-${day}`)]
}
