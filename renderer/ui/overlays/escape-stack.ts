// How surfaces over the page open and close: who reacts to Escape, and how long a
// closed one stays drawn.
import { useCallback, useLayoutEffect, useState } from 'react'

// What lies over the page, in the order of opening. Only the last one reacts to
// Escape. Dialogs and menus over the whole page also hold back the global
// hotkeys; a popover does not.
interface Layer {
  holdsHotkeys: boolean
}

const layers: Layer[] = []

// Marks an element that handles Escape itself, such as an inline rename field:
// the dialog around it leaves the key alone.
export const ESC_OWNER_ATTR = 'data-esc-owner'

export function isInsideEscOwner(target: EventTarget | null): boolean {
  return target instanceof Element && target.closest(`[${ESC_OWNER_ATTR}]`) !== null
}

export function isAnyModalOpen(): boolean {
  return countOpenModals() > 0
}

export function countOpenModals(): number {
  return layers.filter(layer => layer.holdsHotkeys).length
}

// Registers an overlay while it is open. The answer tells, when asked inside a
// key handler, whether nothing has opened over it since.
export function useScreenOverlayEntry(open: boolean): () => boolean {
  const layer = useLayer(open, true)
  return useCallback(() => layers.at(-1) === layer, [layer])
}

export function usePopoverEntry(open: boolean) {
  const layer = useLayer(open, false)
  return {
    isTop: () => layers.at(-1) === layer,
    // By a dialog that it has opened.
    isCovered: () => layers.slice(layers.indexOf(layer)).some(({ holdsHotkeys }) => holdsHotkeys),
  }
}

export function isAnyPopoverOpen(): boolean {
  return layers.some(layer => !layer.holdsHotkeys)
}

function useLayer(open: boolean, holdsHotkeys: boolean): Layer {
  const [layer] = useState<Layer>(() => ({ holdsHotkeys }))
  useLayoutEffect(() => {
    if (!open) return
    layers.push(layer)
    return () => {
      layers.splice(layers.lastIndexOf(layer), 1)
    }
  }, [open, layer])
  return layer
}

// As long as the exit fades of the stylesheet (--motion-exit-fast, --motion-exit).
export const MENU_EXIT_MS = 80
export const TOAST_EXIT_MS = 120

export function prefersReducedMotion(): boolean {
  if (typeof window === 'undefined' || !window.matchMedia) return false
  return window.matchMedia('(prefers-reduced-motion: reduce)').matches
}

// Keeps a closed surface drawn while it fades.
export function useDelayedUnmount(open: boolean, durationMs: number): boolean {
  const [isLingering, setIsLingering] = useState(open)
  useLayoutEffect(() => {
    if (open || prefersReducedMotion()) {
      setIsLingering(open)
      return
    }
    const timer = setTimeout(() => setIsLingering(false), durationMs)
    return () => clearTimeout(timer)
  }, [open, durationMs])
  return open || isLingering
}
