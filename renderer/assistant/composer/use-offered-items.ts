import { useEffect, useState } from 'react'
import type { Item } from '../../../shared/records'
import { readItems, useItemsStore } from '../../items'
import { useAppStore } from '../../shell'
import { useChatScope } from '../chat-scope'

const NONE: readonly Item[] = []

// What can be added to the context: the pages of the project that the conversation is about, which need
// not be the one in front.
export function useOfferedItems(isAsked = true): readonly Item[] {
  const { projectId } = useChatScope()
  const isInFront = useAppStore(state => state.currentProjectId === projectId)
  const inFront = useItemsStore(state => state.items)
  const [read, setRead] = useState({ projectId, items: NONE })
  const isMissing = isAsked && !isInFront
  useEffect(() => {
    if (!isMissing) return
    let isWanted = true
    readItems(projectId, () => isWanted).then(
      items => isWanted && setRead({ projectId, items }),
      error => console.error('The pages of the project could not be read:', error),
    )
    return () => {
      isWanted = false
    }
  }, [isMissing, projectId])
  if (isInFront) return inFront
  return read.projectId === projectId ? read.items : NONE
}
