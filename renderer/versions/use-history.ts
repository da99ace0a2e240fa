import { useEffect, useState } from 'react'
import type { HistoryBundle } from '../../shared/channels/history'
import { itemById, useItemsStore } from '../items'
import { invoke, localizeIpcError, translateCached, useToastStore } from '../ui'
import { saveTab } from '../workspace'
import { useVersionEpochStore } from './version-checkout'

export type HistoryLoad =
  | { kind: 'loading' }
  | { kind: 'failed'; message: string }
  | { kind: 'loaded'; history: HistoryBundle }

// The versions of an item, read when they are first shown and whenever they or the item have changed,
// be it in another window. The old list stays until the new one is there.
export function useHistory(itemId: string): HistoryLoad {
  const [load, setLoad] = useState<HistoryLoad>({ kind: 'loading' })
  const epoch = useVersionEpochStore(state => state.epoch)
  const changedAt = useItemsStore(state => itemById(state.items, itemId)?.updated_at)
  // biome-ignore lint/correctness/useExhaustiveDependencies: epoch and time ask for reading again
  useEffect(() => {
    let isCurrent = true
    readHistory(itemId).then(
      history => isCurrent && setLoad({ kind: 'loaded', history }),
      error => {
        if (!isCurrent) return
        const text = translateCached('history.loadFailed')
        useToastStore.getState().push(text, 'info')
        setLoad({ kind: 'failed', message: localizeIpcError(error, text) })
      },
    )
    return () => {
      isCurrent = false
    }
  }, [itemId, epoch, changedAt])
  return load
}

async function readHistory(itemId: string): Promise<HistoryBundle> {
  // The newest version is what stands on the screen. What can't be stored shows in its tab.
  await saveTab(itemId)
  return invoke('history:load', { itemId })
}
