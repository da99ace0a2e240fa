import { useMemo } from 'react'
import type { Item, Project } from '../../../shared/records'
import { faceOf, isListed, whatDiffers } from './item-list'
import { useItemsStore } from './items-store'

// What stands on the boards of these projects: a board that lies behind an open page isn't drawn
// anew for each of its saves.
export function useBoardItems(projects: readonly Project[]): readonly Item[] {
  const isShown = useMemo(() => {
    const ids = new Set(projects.map(project => project.id))
    return (item: Item) => item.on_board && ids.has(item.project_id) && isListed(item)
  }, [projects])
  return useItemsWhere(isShown)
}

// The same list until one of its rows changes. Nobody goes through all items for a change that
// doesn't reach it. `isWanted`: the same function each time.
export function useItemsWhere(isWanted: (item: Item) => boolean): readonly Item[] {
  const select = useMemo(() => {
    let shown: readonly Item[] = []
    let seen: readonly Item[] = []
    return ({ items }: { items: readonly Item[] }) => {
      const isReached = whatDiffers(seen, items).some(isWanted)
      seen = items
      if (!isReached) return shown
      const wanted = items.filter(isWanted).map(faceOf)
      const isSame = wanted.length === shown.length && wanted.every((row, at) => row === shown[at])
      if (!isSame) shown = wanted
      return shown
    }
  }, [isWanted])
  return useItemsStore(select)
}
