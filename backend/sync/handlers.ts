import type { syncChannels } from '../../shared/channels/sync'
import type { HandlersOf } from '../context'
import { conflictHistory, listConflicts, resolveConflict } from './conflicts'
import { deviceHandlers } from './device-handlers'
import { fleetHandlers } from './fleet-handlers'
import { storageHandlers } from './storage-handlers'

export const syncHandlers: HandlersOf<typeof syncChannels> = {
  'sync:status': (_payload, { sync }) => sync.status(),
  'sync:run': (_payload, { sync }) => sync.run(),

  ...storageHandlers,
  ...fleetHandlers,
  ...deviceHandlers,

  'sync:conflicts-list': (_payload, context) => listConflicts(context),
  'sync:conflicts-history': (_payload, context) => conflictHistory(context),
  'sync:resolve-conflict': (payload, context) => resolveConflict(context, payload),
}
