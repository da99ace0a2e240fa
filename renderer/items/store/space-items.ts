import { useMemo } from 'react'
import type { Item } from '../../../shared/records'
import type { ActiveSpace } from '../../projects'
import { useItemsStore } from './items-store'

// The loaded items of the space, for the screens that show them.
export function useSpaceItems(space: ActiveSpace): readonly Item[] {
  const items = useItemsStore(state => state.items)
  return useMemo(() => {
    const ids = new Set(space.projects.map(project => project.id))
    return items.filter(item => ids.has(item.project_id))
  }, [items, space.projects])
}
