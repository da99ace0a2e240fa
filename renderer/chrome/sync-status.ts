import { useEffect, useState } from 'react'
import { invoke, on } from '../ui'

// What the page reads of the backend's record.
export interface SyncStatus {
  enabled: boolean
  // Of the last cycle.
  lastError?: string | null
  // Local changes that are still to be uploaded.
  outboxCount: number
}

export type SyncHealth = 'idle' | 'error' | 'pending' | 'ok'

export function syncHealth({ enabled, lastError, outboxCount }: SyncStatus): SyncHealth {
  if (!enabled) return 'idle'
  if (lastError) return 'error'
  return outboxCount > 0 ? 'pending' : 'ok'
}

// Null until it is known.
export function useSyncStatus(): SyncStatus | null {
  const [status, setStatus] = useState<SyncStatus | null>(null)
  useEffect(() => {
    let isAlive = true
    const stopListening = onSyncStatus(setStatus)
    requestSync('sync:status').then(
      answer => isAlive && setStatus(answer),
      () => {},
    )
    return () => {
      isAlive = false
      stopListening()
    }
  }, [])
  return status
}

// The backend doesn't serve these channels yet. They get their types in shared/channels/
// when it does, and these two functions give way to `invoke` and `on`.
export const requestSync = invoke as unknown as (
  channel: 'sync:status' | 'sync:run',
) => Promise<SyncStatus>

function onSyncStatus(callback: (status: SyncStatus) => void): () => void {
  const listen = on as unknown as (
    event: string,
    callback: (status: SyncStatus) => void,
  ) => () => void
  return listen('sync:status', callback)
}
