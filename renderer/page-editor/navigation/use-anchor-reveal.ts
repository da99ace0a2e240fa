import { useEffect } from 'react'
import { isNamed } from '../../../shared/editor/anchors'
import { itemById, useItemsStore, usePendingRevealStore } from '../../items'
import { useAppStore } from '../../shell'
import { invoke, translateCached, useToastStore } from '../../ui'
import type { EditorSession } from '../editor/editor-session'
import { revealAnchorInView, revealTitle } from './anchor-reveal'

// A link to a block opens the page there.
export function useAnchorReveal(session: EditorSession): void {
  const reveal = usePendingRevealStore(state => state.reveal)
  useEffect(() => {
    const scroller = session.getScrollContainer()
    if (!scroller || !session.itemId || reveal?.itemId !== session.itemId) return
    if (reveal.target.kind !== 'anchor') return
    const { anchorId } = reveal.target
    usePendingRevealStore.getState().clearFor(session.itemId)
    if (revealAnchorInView(session.view, scroller, anchorId)) return
    // The first heading of a note from another program is its title here.
    const title = itemById(useItemsStore.getState().items, session.itemId)?.title
    if (title && isNamed(title, anchorId)) revealTitle(session.view, scroller)
    else void followAnchor(session.itemId, anchorId)
  }, [session, reveal])
}

// The text may have gone to another page, or have become one.
async function followAnchor(itemId: string, anchorId: string): Promise<void> {
  const id = await invoke('search:anchor', { itemId, anchorId }).catch(() => null)
  if (id) return useAppStore.getState().openItem(id, { revealAnchor: anchorId })
  const text = translateCached('outline.anchorNotFound')
  useToastStore.getState().push(text, 'warn', { variant: 'subtle', durationMs: 2200 })
}
