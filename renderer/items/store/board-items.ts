import { useMemo } from 'react'
import type { Item } from '../../../shared/records'
import type { ActiveSpace } from '../../projects'
import { faceOf } from './item-list'
import { useItemsStore } from './items-store'

// What stands on the boards of the space. The same list until one of its rows changes: a board
// that lies behind an open page isn't drawn anew for each of its saves.
export function useBoardItems({ projects }: ActiveSpace): readonly Item[] {
  const select = useMemo(() => {
    const ids = new Set(projects.map(project => project.id))
    let shown: readonly Item[] = []
    return ({ items }: { items: readonly Item[] }) => {
      const cards = items.filter(item => item.on_board && ids.has(item.project_id)).map(faceOf)
      const isSame = cards.length === shown.length && cards.every((card, at) => card === shown[at])
      if (!isSame) shown = cards
      return shown
    }
  }, [projects])
  return useItemsStore(select)
}
