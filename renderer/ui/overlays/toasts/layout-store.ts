import { useCallback, useRef } from 'react'
import { create } from 'zustand'

interface ToastLayoutStore {
  // The work area that toasts stay in; without one they use the window.
  area: Element | null
  // Bars at the bottom of the area that toasts stay above.
  insets: readonly Element[]
  setArea(element: Element | null): void
  addInset(element: Element): void
  removeInset(element: Element): void
}

export const useToastLayoutStore = create<ToastLayoutStore>(set => ({
  area: null,
  insets: [],
  setArea: area => set({ area }),
  addInset: element =>
    set(state => (state.insets.includes(element) ? state : { insets: [...state.insets, element] })),
  removeInset: element =>
    set(state =>
      state.insets.includes(element)
        ? { insets: state.insets.filter(inset => inset !== element) }
        : state,
    ),
}))

export function useToastAreaRef(): (element: Element | null) => void {
  return useToastLayoutStore.getState().setArea
}

export function useToastInsetRef(): (element: Element | null) => void {
  const registered = useRef<Element | null>(null)
  return useCallback(element => {
    if (element === registered.current) return
    const { addInset, removeInset } = useToastLayoutStore.getState()
    if (registered.current) removeInset(registered.current)
    registered.current = element
    if (element) addInset(element)
  }, [])
}

// The gap between the band and the edges of the work area.
const BAND_GAP = 16

export interface Band {
  left: number
  // Distance from the window's bottom.
  bottom: number
  maxWidth: number
}

export const FIRST_BAND: Band = { left: BAND_GAP, bottom: BAND_GAP, maxWidth: 448 }

interface Box {
  left: number
  top: number
  bottom: number
  width: number
  height: number
}

export function measureBand(area: Box, insets: readonly Box[], windowHeight: number): Band {
  let inset = 0
  for (const box of insets) {
    // A hidden bar, or one that floats higher up, is in nobody's way.
    const isDocked = box.width > 0 && box.height > 0 && box.bottom >= area.bottom - 2 * BAND_GAP
    if (isDocked) inset = Math.max(inset, area.bottom - box.top)
  }
  return {
    left: area.left + BAND_GAP,
    bottom: windowHeight - area.bottom + inset + BAND_GAP,
    maxWidth: Math.max(0, area.width - 2 * BAND_GAP),
  }
}
