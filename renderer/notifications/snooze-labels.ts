/*
 * Holds the wording and timing for snoozing a reminder on screen; a Date, such as the one
 * snoozeUntil works out, becomes "HH:MM" text in formatSnoozeTime.
 */
import { MORNING_HOUR, type SnoozePreset } from '../../shared/channels/notifications'
import type { MessageKey } from '../../shared/messages'

export const PRESET_LABEL: Record<SnoozePreset, MessageKey> = {
  m10: 'notifications.snoozePreset.m10',
  h1: 'notifications.snoozePreset.h1',
  tomorrow: 'notifications.snoozePreset.tomorrow',
}

export const REMINDER_TOAST_MS = 20_000

// Only to show the time of "tomorrow": the backend computes every actual one.
export function snoozeUntil(now: Date): Date {
  // Date carries a day past the month's end over: 31 January gives day 32, which is 1 February.
  return new Date(now.getFullYear(), now.getMonth(), now.getDate() + 1, MORNING_HOUR)
}

export function formatSnoozeTime(date: Date): string {
  return [date.getHours(), date.getMinutes()].map(part => String(part).padStart(2, '0')).join(':')
}
