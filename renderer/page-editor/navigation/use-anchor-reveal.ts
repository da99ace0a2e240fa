import { useEffect } from 'react'
import { usePendingRevealStore } from '../../items'
import { translateCached, useToastStore } from '../../ui'
import type { EditorSession } from '../editor/editor-session'
import { revealAnchorInView } from './anchor-reveal'

// A link to a block opens the page there.
export function useAnchorReveal(session: EditorSession): void {
  const reveal = usePendingRevealStore(state => state.reveal)
  useEffect(() => {
    const scroller = session.getScrollContainer()
    if (!scroller || !session.itemId || reveal?.itemId !== session.itemId) return
    if (reveal.target.kind !== 'anchor') return
    usePendingRevealStore.getState().clearFor(session.itemId)
    if (revealAnchorInView(session.view, scroller, reveal.target.anchorId)) return
    const text = translateCached('outline.anchorNotFound')
    useToastStore.getState().push(text, 'warn', { variant: 'subtle', durationMs: 2200 })
  }, [session, reveal])
}
