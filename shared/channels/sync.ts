import type { SYNC_BACKEND_TYPES } from '../settings/record'
import { request } from './channel'

// Times are ISO texts, null as long as it did not happen.
export interface SyncStatus {
  enabled: boolean
  // Storage and key are here, whether or not sync is switched on.
  configured: boolean
  backendType: (typeof SYNC_BACKEND_TYPES)[number]
  folderPath: string
  // This device.
  node: string
  lastError: string | null
  // Local changes that are still to be uploaded.
  outboxCount: number
  lastPushAt: string | null
  lastPullAt: string | null
  lastCycleAt: string | null
  // The folder can't be watched and is asked at intervals.
  watchDegraded: boolean
  // Devices that were not seen for a long time.
  silentPeers: string[]
  conditionalWrites: boolean
}

// One page was edited on two devices at once: the later edit is in the page, the other
// one is kept as a version.
export interface SyncConflict {
  versionId: string
  itemId: string
  itemTitle: string
  // The other device.
  node: string
  createdAt: string
  locked: boolean
}

export const syncChannels = {
  'sync:status': request().answers<SyncStatus>(),
  // Unresolved ones, newest first.
  'sync:conflicts-list': request().answers<SyncConflict[]>(),
}

export interface SyncEvents {
  'sync:status': SyncStatus
  // Titles of conflicts that were settled by themselves.
  'sync:conflicts': { conflicts: { title: string }[] }
}
