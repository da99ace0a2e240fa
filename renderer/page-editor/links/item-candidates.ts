import { useEffect, useState } from 'react'
import type { Item, ItemType } from '../../../shared/records'
import { invoke } from '../../ui'

interface CandidateFilter {
  // Null: of all projects.
  projectId: string | null
  type: ItemType
  query: string
}

export function filterItemLinkCandidates(
  items: readonly Item[],
  { projectId, type, query }: CandidateFilter,
): Item[] {
  const wanted = query.trim().toLowerCase()
  return items.filter(
    item =>
      (projectId === null || item.project_id === projectId) &&
      item.type === type &&
      [item.title, item.slug, item.id].some(name => name.toLowerCase().includes(wanted)),
  )
}

// The shared list holds what belongs to the open project; a word is sought in all of them.
export function useAllItems(isWanted: boolean): readonly Item[] | null {
  const [items, setItems] = useState<readonly Item[] | null>(null)
  useEffect(() => {
    if (!isWanted) return
    let isShown = true
    invoke('items:list')
      .then(all => isShown && setItems(all))
      .catch(() => {})
    return () => {
      isShown = false
    }
  }, [isWanted])
  return items
}
