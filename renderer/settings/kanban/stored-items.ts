import { useEffect, useState } from 'react'
import type { Item } from '../../../shared/records'
import { readItems, useItemsStore } from '../../items'

// The items of all projects, of which the window may hold a part. Null: they can't be read.
export function readStoredItems(): Promise<readonly Item[] | null> {
  return readItems(null).catch(() => null)
}

// Null until they are read.
export function useStoredItems(): readonly Item[] | null {
  const [items, setItems] = useState<readonly Item[] | null>(null)
  // Replaced after every change of an item, wherever it was made.
  const shown = useItemsStore(state => state.items)
  // biome-ignore lint/correctness/useExhaustiveDependencies: see above
  useEffect(() => {
    let isCurrent = true
    void readStoredItems().then(read => isCurrent && setItems(read))
    return () => {
      isCurrent = false
    }
  }, [shown])
  return items
}
