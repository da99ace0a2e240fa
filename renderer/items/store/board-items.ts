import { useMemo } from 'react'
import type { Item, Project } from '../../../shared/records'
import { faceOf, isListed, whatDiffers } from './item-list'
import { useItemsStore } from './items-store'

// What stands on the boards of these projects. The same list until one of its rows changes: a board
// that lies behind an open page isn't drawn anew for each of its saves.
export function useBoardItems(projects: readonly Project[]): readonly Item[] {
  const select = useMemo(() => {
    const ids = new Set(projects.map(project => project.id))
    let shown: readonly Item[] = []
    let seen: readonly Item[] = []
    return ({ items }: { items: readonly Item[] }) => {
      const isTouched = whatDiffers(seen, items).some(item => item.on_board)
      seen = items
      if (!isTouched) return shown
      const cards = items
        .filter(item => item.on_board && ids.has(item.project_id) && isListed(item))
        .map(faceOf)
      const isSame = cards.length === shown.length && cards.every((card, at) => card === shown[at])
      if (!isSame) shown = cards
      return shown
    }
  }, [projects])
  return useItemsStore(select)
}
