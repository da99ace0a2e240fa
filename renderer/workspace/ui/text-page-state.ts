import { type RefObject, useEffect } from 'react'
import { usePendingRevealStore } from '../../items'
import { translateCached, useToastStore } from '../../ui'
import { useEditorStore } from '../editor-store'
import type { WorkspaceTab } from '../tab-record'
import type { LiveEditor } from './live-editor'

// Shows the place in a text page that was asked for. A document does it in its own editor.
export function useTextPageReveal(
  tab: Pick<WorkspaceTab, 'itemId' | 'viewMode'> | undefined,
  live: RefObject<LiveEditor | null>,
): void {
  const itemId = tab?.viewMode === 'code' ? tab.itemId : null
  const reveal = usePendingRevealStore(state => state.reveal)
  const isOpening = useEditorStore(state => state.editorOpening)
  useEffect(() => {
    if (!itemId || reveal?.itemId !== itemId) return
    const { target } = reveal
    if (target.kind === 'anchor') {
      usePendingRevealStore.getState().clearFor(itemId)
      // A plain text has none.
      useToastStore.getState().push(translateCached('outline.anchorNotFound'), 'warn', {
        variant: 'subtle',
        durationMs: 2200,
      })
    } else if (!isOpening) {
      usePendingRevealStore.getState().clearFor(itemId)
      live.current?.handle.revealText?.(target.text)
    }
  }, [itemId, reveal, isOpening, live])
}
