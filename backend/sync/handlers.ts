import type { SyncStatus, syncChannels } from '../../shared/channels/sync'
import type { HandlersOf } from '../context'

export const syncHandlers: HandlersOf<typeof syncChannels> = {
  'sync:status': syncStatus,

  'sync:conflicts-list': () => [],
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
