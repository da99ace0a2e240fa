import { useEffect, useState } from 'react'
import type { Item, ItemType } from '../../../shared/records'
import { foldCase } from '../../../shared/text/fold-letters'
import { readItems, useItemsStore } from '../../items'

interface CandidateFilter {
  // Null: of all projects.
  projectId: string | null
  type: ItemType
  query: string
}

// What a link or an embedded part can lead to. Lists show only a few: first comes what is called as was
// typed, then what begins so.
export function useItemLinkCandidates({ projectId, type, query }: CandidateFilter): Item[] {
  const items = useItemsOf(projectId)
  const wanted = foldCase(query.trim())
  const exact: Item[] = []
  const beginning: Item[] = []
  const others: Item[] = []
  for (const item of items) {
    if ((projectId !== null && item.project_id !== projectId) || item.type !== type) continue
    const title = foldCase(item.title.trim())
    if (wanted && title === wanted) exact.push(item)
    else if (title.startsWith(wanted)) beginning.push(item)
    else if ([title, foldCase(item.slug), foldCase(item.id)].some(name => name.includes(wanted))) {
      others.push(item)
    }
  }
  return [...exact, ...beginning, ...others]
}

// The shared list has those of the project that is chosen in the tree, which may be another one.
// Until they are read it has to do.
function useItemsOf(projectId: string | null): readonly Item[] {
  const shared = useItemsStore(state => state.items)
  const [read, setRead] = useState<{ projectId: string | null; items: readonly Item[] }>()
  useEffect(() => {
    let isShown = true
    readItems(projectId, () => isShown)
      .then(items => isShown && setRead({ projectId, items }))
      .catch(() => {})
    return () => {
      isShown = false
    }
  }, [projectId])
  return read?.projectId === projectId ? read.items : shared
}
