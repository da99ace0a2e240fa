import { type RefObject, useEffect, useLayoutEffect } from 'react'
import { consumeEditorFocus, itemById, useItemsStore } from '../../items'
import { isAnyModalOpen } from '../../ui'
import { useEditorStore } from '../editor-store'
import { isLockGated, useItemLockStore } from '../item-lock-store'
import type { PaneId } from '../panes'
import { registerPaneApi } from '../save/pane-registry'
import type { WorkspaceTab } from '../tab-record'
import { flushEditor, type LiveEditor } from './live-editor'

type Live = RefObject<LiveEditor | null>

// Lets the save machinery read the editor of the pane, and others lead to it.
export function usePaneApi(paneId: PaneId, live: Live): void {
  useLayoutEffect(() => {
    registerPaneApi(paneId, {
      flushToStore() {
        if (live.current) flushEditor(live.current)
      },
      focus: () => live.current?.handle.focus(),
    })
    return () => registerPaneApi(paneId, null)
  }, [paneId, live])
}

// A lock takes the editor away at once. What it still holds goes into the tab before.
export function useFlushBeforeMasking(itemId: string | null, live: Live): void {
  useEffect(() => {
    if (!itemId) return
    const isMasked = () =>
      isLockGated(itemId, itemById(useItemsStore.getState().items, itemId)?.locked)
    let wasMasked = isMasked()
    const follow = () => {
      const masked = isMasked()
      if (masked && !wasMasked && live.current) {
        try {
          flushEditor(live.current)
        } catch (error) {
          console.error('A page could not be read before its lock hid it:', error)
        }
      }
      wasMasked = masked
    }
    const stops = [useItemsStore.subscribe(follow), useItemLockStore.subscribe(follow)]
    return () => {
      for (const stop of stops) stop()
    }
  }, [itemId, live])
}

// A page takes the keyboard when it was just made, or when nobody else has it: its editor
// is another one once it becomes plain text. A diagram doesn't.
export function useFocusOnOpen(tab: WorkspaceTab | undefined, live: Live): void {
  const itemId = tab?.itemId
  const viewMode = tab?.viewMode
  useEffect(() => {
    if (!itemId || viewMode === 'diagram') return
    const isAsked = consumeEditorFocus(itemId)
    requestAnimationFrame(() => {
      if (live.current?.handle.itemId !== itemId) return
      const isNext = useEditorStore.getState().activeTabId === itemId && !isAnyModalOpen()
      const isFree = document.activeElement === document.body
      if (isAsked || (isNext && isFree)) live.current.handle.focus(isAsked)
    })
  }, [itemId, viewMode, live])
}
