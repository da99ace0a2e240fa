import { useState } from 'react'
import type { SyncConflict } from '../../../shared/channels/sync'
import type { Item, ItemVersion } from '../../../shared/records'
import { invoke, localizeIpcError, translateCached } from '../../ui'
import { itemOnScreen, liveItemAsVersion } from '../../versions'

// The text of the page and the one that it could not have at the same time.
export type ComparedSides =
  | { kind: 'loading' }
  | { kind: 'failed'; reason: string }
  | { kind: 'loaded'; item: Item; current: ItemVersion; other: ItemVersion }

export interface Comparison {
  // Null: closed.
  shown: ComparedSides | null
  toggle(): void
}

// Belongs to a row. Both sides are read when they are first wanted.
export function useComparison(conflict: Pick<SyncConflict, 'itemId' | 'versionId'>): Comparison {
  const [isOpen, setOpen] = useState(false)
  const [sides, setSides] = useState<ComparedSides | null>(null)

  function toggle() {
    setOpen(!isOpen)
    if (!isOpen && (!sides || sides.kind === 'failed')) void load()
  }

  async function load() {
    setSides({ kind: 'loading' })
    try {
      const [item, other] = await Promise.all([
        itemOnScreen(conflict.itemId),
        invoke('versions:get', { id: conflict.versionId }),
      ])
      setSides({ kind: 'loaded', item, current: liveItemAsVersion(item, item.updated_at), other })
    } catch (error) {
      const reason = localizeIpcError(error, translateCached('syncConflict.compareFailed'))
      setSides({ kind: 'failed', reason })
    }
  }

  return { shown: isOpen ? sides : null, toggle }
}
