/*
 * Connects the notification channels to `Reminders`, which does the work. A page claims what is
 * due under its own id and gets a ticket, and with that ticket it later asks whether the reminder
 * still holds, reports it as seen or puts it off.
 */
import type { notificationChannels } from '../../shared/channels/notifications'
import type { Basis, HandlersOf } from '../basis'
import type { Reminders } from './reminders'

export const notificationHandlers: HandlersOf<
  typeof notificationChannels,
  Basis & { reminders: Reminders }
> = {
  'notifications:claim-pending': (_payload, { reminders }, { id }) => reminders.claim(id),

  'notifications:still-hold': ({ ticket }, { reminders }) => reminders.stillHold(ticket),

  'notifications:seen': ({ ticket }, { reminders }) => reminders.see(ticket),

  'notifications:snooze': ({ ticket, preset }, { reminders }) => {
    // No time back means that the ticket can't be used any more, which the page learns as
    // `expired`.
    const until = reminders.snooze(ticket, preset)
    return until ? { ok: true, until: until.toISOString() } : { ok: false, reason: 'expired' }
  },

  // Only the host could ask the system.
  'notifications:os-status': () => ({ state: 'unknown' }),

  'notifications:open-os-settings': async (_payload, { host }) => ({
    ok:
      host.build.platform === 'win32' && (await host.desktop.openUrl('ms-settings:notifications')),
  }),
}
