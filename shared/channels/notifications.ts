import { z } from 'zod'
import type { ItemType } from '../records'
import { request } from './channel'

// In the order of their buttons.
export const SNOOZE_PRESETS = ['m10', 'h1', 'tomorrow'] as const
export type SnoozePreset = (typeof SNOOZE_PRESETS)[number]

// Of what lasts all day, and of what is put off until tomorrow, one is reminded then.
export const MORNING_HOUR = 9

// As many stand in a window at one time. Beside them other messages have room.
export const REMINDERS_AT_ONCE = 3

// Reminders that a page took over and shows.
export interface ClaimedReminders {
  count: number
  // Stands for all of them, good for one snooze.
  snoozeTicket?: string
  // When it is exactly one.
  single?: {
    title: string
    projectName: string
    itemId: string
    projectId: string
    type: ItemType
  }
}

export const notificationChannels = {
  'notifications:claim-pending': request().answers<ClaimedReminders>(),
  // False: some of them were done, deleted or moved since. What is left can be claimed anew.
  'notifications:still-hold': request(z.object({ ticket: z.string().max(128) })).answers<boolean>(),
  // Somebody is at the window that shows them. What nobody has seen comes back.
  'notifications:seen': request(z.object({ ticket: z.string().max(128) })).answers<void>(),
  'notifications:snooze': request(
    z.object({ ticket: z.string().max(128), preset: z.enum(SNOOZE_PRESETS) }),
  ).answers<{ ok: true; until: string } | { ok: false; reason: 'locked' | 'expired' }>(),
  'notifications:os-status': request().answers<{
    state: 'off-global' | 'off-app' | 'on' | 'unknown'
  }>(),
  'notifications:open-os-settings': request().answers<{ ok: boolean }>(),
}

export interface NotificationEvents {
  'notifications:due': undefined
}
