/*
 * Puts the handlers of all sync channels into one table. Status, runs and conflicts are wired here
 * directly, and the three spread tables bring the rest. Handlers keep no state here: each call
 * gets its context passed in.
 */
import type { syncChannels } from '../../shared/channels/sync'
import type { Basis, HandlersOf } from '../basis'
import { copiedText } from '../files/duplicate-item'
import type { Keyring } from '../keys/keyring'
import {
  conflictHistory,
  listConflicts,
  markConflictsRead,
  resolveConflict,
  unreadConflicts,
} from './conflicts'
import { deviceHandlers } from './device-handlers'
import { fleetHandlers } from './fleet-handlers'
import type { Sync } from './service/sync'
import { storageHandlers } from './storage-handlers'

/**
 * In an object literal a later key silently replaces an equal earlier one, so a channel belongs in
 * one table only. `copiedText` is handed to `resolveConflict` from here.
 */
export const syncHandlers: HandlersOf<
  typeof syncChannels,
  Basis & { keyring: Keyring; sync: Sync }
> = {
  'sync:status': (_payload, { sync }) => sync.status(),
  'sync:run': (_payload, { sync }) => sync.run(),

  ...storageHandlers,
  ...fleetHandlers,
  ...deviceHandlers,

  'sync:conflicts-list': (_payload, context) => listConflicts(context),
  'sync:conflicts-unread': (_payload, { store }) => unreadConflicts(store),
  'sync:conflicts-read': (payload, context) => markConflictsRead(context, payload),
  'sync:conflicts-history': (_payload, context) => conflictHistory(context),
  'sync:resolve-conflict': (payload, context) => resolveConflict(context, payload, copiedText),
}
