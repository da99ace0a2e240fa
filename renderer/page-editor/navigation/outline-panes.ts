/*
 * Keeps which single pane has its outline open, and closes it when the entries become too few or
 * the pane goes. The counts lie outside the store: `useOutlinePane` writes them in an effect, and
 * `toggleOutline` reads them without drawing anything anew.
 */
import { useEffect } from 'react'
import { create } from 'zustand'

// The outline of one pane can stay open; opening another's closes it.

const OUTLINE_MIN_ENTRIES = 2

interface OutlineStore {
  outlinePane: string | null
}

const useOutlineStore = create<OutlineStore>(() => ({ outlinePane: null }))

const counts = new Map<string, number>()

export function hasOutline(count: number): boolean {
  return count >= OUTLINE_MIN_ENTRIES
}

export function toggleOutline(pane: string): void {
  const { outlinePane } = useOutlineStore.getState()
  if (!hasOutline(counts.get(pane) ?? 0)) return
  useOutlineStore.setState({ outlinePane: outlinePane === pane ? null : pane })
}

/**
 * Does nothing unless this very pane is the open one; otherwise a pane that goes away would close
 * the outline of another.
 */
function closeOutline(pane: string | null): void {
  if (pane !== null && useOutlineStore.getState().outlinePane === pane) {
    useOutlineStore.setState({ outlinePane: null })
  }
}

// For whoever shows the outline of a pane.
export function useOutlinePane(pane: string | null, count: number) {
  const open = useOutlineStore(state => pane !== null && state.outlinePane === pane)
  useEffect(() => {
    if (pane === null) return
    counts.set(pane, count)
    if (!hasOutline(count)) closeOutline(pane)
  }, [pane, count])
  useEffect(() => {
    return () => {
      if (pane !== null) counts.delete(pane)
      closeOutline(pane)
    }
  }, [pane])
  const setOpen = (isOpen: boolean) => {
    if (!isOpen) closeOutline(pane)
    else if (pane !== null) useOutlineStore.setState({ outlinePane: pane })
  }
  return { open, setOpen }
}
