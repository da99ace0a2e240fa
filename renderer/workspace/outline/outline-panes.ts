import { useEffect } from 'react'
import { usePageActionsStore } from '../../items'

// The outline of one pane can stay open; opening another's closes it.

const OUTLINE_MIN_ENTRIES = 2
// A heading this far below the top is the one being read.
export const OUTLINE_SPY_MARGIN_PX = 48
// A narrower pane has no room for the marks at its edge.
export const OUTLINE_RAIL_MIN_PANE_PX = 480
// What stays free above a heading that was jumped to.
export const OUTLINE_JUMP_MARGIN_PX = 40

const counts = new Map<string, number>()

export function hasOutline(count: number): boolean {
  return count >= OUTLINE_MIN_ENTRIES
}

export function canShowOutline(pane: string | null): pane is string {
  return pane !== null && hasOutline(counts.get(pane) ?? 0)
}

export function toggleOutline(pane: string | null): void {
  if (canShowOutline(pane)) usePageActionsStore.getState().toggleOutline(pane)
}

function closeOutlineOf(pane: string | null): void {
  const { outlinePane, closeOutline } = usePageActionsStore.getState()
  if (pane !== null && outlinePane === pane) closeOutline()
}

// For whoever shows the outline of a pane.
export function useOutlinePane(pane: string | null, count: number) {
  const open = usePageActionsStore(state => pane !== null && state.outlinePane === pane)
  useEffect(() => {
    if (pane === null) return
    counts.set(pane, count)
    if (!hasOutline(count)) closeOutlineOf(pane)
  }, [pane, count])
  useEffect(() => {
    return () => {
      if (pane !== null) counts.delete(pane)
      closeOutlineOf(pane)
    }
  }, [pane])
  const setOpen = (isOpen: boolean) => {
    if (!isOpen) closeOutlineOf(pane)
    else if (pane !== null) usePageActionsStore.getState().openOutline(pane)
  }
  return { open, setOpen }
}
