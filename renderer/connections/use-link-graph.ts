import { useEffect, useState } from 'react'
import type { LinkGraph } from '../../shared/items/lists'
import { workspacePorts } from '../shell'
import { invoke } from '../ui'

interface LinkGraphState {
  graph: LinkGraph | null
  // The item to which the graph, or its failure, belongs.
  forId: string | null
  failed: boolean
}

const NONE: LinkGraphState = { graph: null, forId: null, failed: false }

// The links around an item. The graph before stays until the next one is there.
export function useLinkGraph(focusId: string | null): LinkGraphState & { loading: boolean } {
  const [state, setState] = useState(NONE)
  useEffect(() => {
    if (focusId === null) {
      setState(NONE)
      return
    }
    let isCurrent = true
    const settle = (graph: LinkGraph | null, failed: boolean) => {
      if (isCurrent) setState({ graph, forId: focusId, failed })
    }
    loadLinkGraph(focusId).then(
      graph => settle(graph, false),
      error => {
        console.error('items:link-graph failed', error)
        settle(null, true)
      },
    )
    return () => {
      isCurrent = false
    }
  }, [focusId])
  return { ...state, loading: focusId !== null && state.forId !== focusId }
}

async function loadLinkGraph(id: string): Promise<LinkGraph | null> {
  // A link that was typed just now is one too. What can't be saved is told where it is edited.
  await workspacePorts.flushAndSaveAll().catch(() => false)
  return invoke('items:link-graph', { id, depth: 2 })
}
