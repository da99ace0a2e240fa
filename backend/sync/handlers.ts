import type { syncChannels } from '../../shared/channels/sync'
import type { HandlersOf } from '../context'

export const syncHandlers: HandlersOf<typeof syncChannels> = {
  // Sync can't be set up yet, whatever an old settings file says.
  'sync:status': () => ({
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
  }),

  'sync:conflicts-list': () => [],
}
