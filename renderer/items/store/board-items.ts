import { useMemo } from 'react'
import { useShallow } from 'zustand/react/shallow'
import type { Item, Project } from '../../../shared/records'
import { faceOf, isListed } from './item-list'
import { useItemsStore } from './items-store'

// What stands on the boards of these projects. The same list until one of its rows changes: a board
// that lies behind an open page isn't drawn anew for each of its saves.
export function useBoardItems(projects: readonly Project[]): readonly Item[] {
  const ids = useMemo(() => new Set(projects.map(project => project.id)), [projects])
  return useItemsStore(
    useShallow(({ items }) =>
      items.filter(item => item.on_board && ids.has(item.project_id) && isListed(item)).map(faceOf),
    ),
  )
}
