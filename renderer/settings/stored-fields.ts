import type { SettingsPatch } from '../../shared/channels/settings'
import type { AppSettings, CalendarSettings } from '../../shared/settings/record'

// What the dialog's tabs may change, and leave to the dialog to store.
export type DraftFields = Pick<AppSettings, keyof SettingsPatch>

export function patchOf(
  { llm, capture, backup, ...fields }: Partial<DraftFields>,
  isKeyTyped: boolean,
): SettingsPatch {
  const patch: SettingsPatch = fields
  // Addresses, target project and folder are written through channels of their own, which check
  // them: what the dialog holds of them may be old.
  if (llm) {
    const { apiKey = '', endpoint: _, proxyEndpoint: __, ...own } = llm
    patch.llm = isKeyTyped ? { ...own, apiKey } : own
  }
  if (capture) patch.capture = { hotkey: capture.hotkey }
  if (backup) {
    const { enabled, intervalHours, keepCount } = backup
    patch.backup = { enabled, intervalHours, keepCount }
  }
  return patch
}

// Times as they are stored, "HH:mm", compare like texts. An emptied field is "".
export function isCalendarRangeValid({
  workDayStart,
  workDayEnd,
}: Pick<CalendarSettings, 'workDayStart' | 'workDayEnd'>): boolean {
  return '00:00' <= workDayStart && workDayStart < workDayEnd && workDayEnd <= '23:59'
}
