/*
 * Follows the sync status of the backend and reduces it to one word. useSyncStatus asks once and
 * listens for later reports, while syncHealth judges a status without keeping anything.
 */
import { useEffect, useState } from 'react'
import type { SyncStatus } from '../../shared/channels/sync'
import { useAppStore } from '../shell'
import { invoke, on } from '../ui'

export type SyncHealth = 'idle' | 'error' | 'pending' | 'ok'

export function syncHealth({
  enabled,
  lastError,
  outboxCount,
}: Pick<SyncStatus, 'enabled' | 'lastError' | 'outboxCount'>): SyncHealth {
  // The order is the ranking: with an error and three edits waiting the answer is 'error'.
  if (!enabled) return 'idle'
  if (lastError) return 'error'
  return outboxCount > 0 ? 'pending' : 'ok'
}

// Null until it is known.
export function useSyncStatus(): SyncStatus | null {
  const [status, setStatus] = useState<SyncStatus | null>(null)
  // A locked store doesn't say.
  const isLocked = useAppStore(state => state.storageLocked)
  useEffect(() => {
    if (isLocked) return
    let isAlive = true
    // Listens before it asks, so that no report in between is missed.
    const stopListening = on('sync:status', setStatus)
    invoke('sync:status').then(
      answer => isAlive && setStatus(answer),
      () => {},
    )
    return () => {
      // Drops an answer that arrives after unmounting or locking.
      isAlive = false
      stopListening()
    }
  }, [isLocked])
  return status
}
