import { type RefObject, useEffect, useLayoutEffect } from 'react'
import { useItemsStore } from '../../items'
import { isMasked, useItemLockStore } from '../item-lock-store'
import { type EditorPlace, registerPaneApi } from '../save/pane-registry'
import { flushEditor, type LiveEditor } from './live-editor'

type Live = RefObject<LiveEditor | null>

// Lets the save machinery read the editor of the pane, and others lead to it.
export function usePaneApi(paneId: EditorPlace, live: Live): void {
  useLayoutEffect(() => {
    registerPaneApi(paneId, {
      flushToStore() {
        if (live.current) flushEditor(live.current)
      },
      focus: place => live.current?.handle.focus(place),
    })
    return () => registerPaneApi(paneId, null)
  }, [paneId, live])
}

// A lock takes the editor away at once. What it still holds goes into the tab before.
export function useFlushBeforeMasking(itemId: string | null, live: Live): void {
  useEffect(() => {
    if (!itemId) return
    let wasMasked = isMasked(itemId)
    const follow = () => {
      const masked = isMasked(itemId)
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
