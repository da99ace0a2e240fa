import type { SyncStatus, syncChannels } from '../../shared/channels/sync'
import type { HandlersOf } from '../context'
import { UserError } from '../errors'
import { conflictHistory, listConflicts, resolveConflict } from './conflicts'
import { storageHandlers } from './storage-handlers'

const notYet = () => {
  throw new UserError('Синхронизация ещё не готова')
}

export const syncHandlers: HandlersOf<typeof syncChannels> = {
  'sync:status': syncStatus,

  'sync:run': notYet,
  'sync:configure': notYet,

  ...storageHandlers,

  'sync:founder': notYet,
  'sync:join-open': notYet,
  'sync:join-phrase': notYet,
  'sync:enroll-start': notYet,
  'sync:enroll-sas': notYet,
  'sync:enroll-apply': notYet,
  'sync:enroll-cancel': notYet,
  'sync:enroll-list': () => [],
  'sync:enroll-approve': notYet,
  'sync:enroll-reject': notYet,

  'sync:roster-devices': () => [],
  'sync:revoke-device': notYet,
  'sync:unrevoke-device': notYet,
  'sync:backup-state': () => ({ supported: false, cloudKey: false, wrapPhrase: false }),
  'sync:set-cloud-key': notYet,
  'sync:create-backup-phrase': notYet,
  'sync:delete-backup-phrase': notYet,

  'sync:conflicts-list': (_payload, context) => listConflicts(context),
  'sync:conflicts-history': (_payload, context) => conflictHistory(context),
  'sync:resolve-conflict': (payload, context) => resolveConflict(context, payload),
}

// Sync can't be set up yet, whatever an old settings file says.
export function syncStatus(): SyncStatus {
  return {
    enabled: false,
    configured: false,
    backendType: 'folder',
    folderPath: '',
    node: '',
    lastError: null,
    outboxCount: 0,
    lastPushAt: null,
    lastPullAt: null,
    lastCycleAt: null,
    watchDegraded: false,
    silentPeers: [],
    conditionalWrites: false,
  }
}
