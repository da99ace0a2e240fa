import { useEffect } from 'react'
import { usePendingRevealStore } from '../../items'
import { useAppStore } from '../../shell'
import { invoke, translateCached, useToastStore } from '../../ui'
import type { EditorSession } from '../editor/editor-session'
import { revealAnchorInView } from './anchor-reveal'

// A link to a block opens the page there.
export function useAnchorReveal(session: EditorSession): void {
  const reveal = usePendingRevealStore(state => state.reveal)
  useEffect(() => {
    const scroller = session.getScrollContainer()
    if (!scroller || !session.itemId || reveal?.itemId !== session.itemId) return
    if (reveal.target.kind !== 'anchor') return
    const { anchorId } = reveal.target
    usePendingRevealStore.getState().clearFor(session.itemId)
    if (!revealAnchorInView(session.view, scroller, anchorId)) {
      void followAnchor(session.itemId, anchorId)
    }
  }, [session, reveal])
}

// The text may have gone to another page, or have become one.
async function followAnchor(itemId: string, anchorId: string): Promise<void> {
  const id = await invoke('search:anchor', { itemId, anchorId }).catch(() => null)
  if (id) return useAppStore.getState().openItem(id, { revealAnchor: anchorId })
  const text = translateCached('outline.anchorNotFound')
  useToastStore.getState().push(text, 'warn', { variant: 'subtle', durationMs: 2200 })
}
