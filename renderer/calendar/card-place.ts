import { type RefObject, useLayoutEffect, useState } from 'react'
import { clampPopoverInContainer, observeSize, type PanelPosition } from '../ui'

const GAP = 6

interface Size {
  width: number
  height: number
}

// Where a small card stands over the grid: below what it belongs to, or above it when there is no
// room. Settled before it is painted, and kept: it doesn't follow the grid. In a window of another size,
// as above the keyboard of a screen, it finds a place again.
export function useCardPlace(
  container: RefObject<HTMLElement | null>,
  size: Size,
  findAnchor: () => DOMRect | { x: number; y: number } | null,
  // At the grid's foot, for something else.
  keepFree = 0,
): PanelPosition {
  const [place, setPlace] = useState<PanelPosition>(UNPLACED)
  // biome-ignore lint/correctness/useExhaustiveDependencies: once
  useLayoutEffect(() => {
    const grid = container.current
    if (!grid) return
    const settle = () => {
      const frame = grid.getBoundingClientRect()
      const anchor = findAnchor()
      const bottom = anchor && 'bottom' in anchor ? anchor.bottom : anchor?.y
      const preferred =
        anchor && bottom !== undefined
          ? { left: anchor.x - frame.left, top: bottom - frame.top + GAP }
          : { left: 16, top: 16 }
      setPlace(
        clampPopoverInContainer({
          preferred,
          ...(anchor &&
            'top' in anchor && { fallbackTop: anchor.top - frame.top - size.height - GAP }),
          container: { width: frame.width, height: frame.height - keepFree },
          size,
        }),
      )
    }
    settle()
    return observeSize([grid], settle)
  }, [])
  return place
}

const UNPLACED: PanelPosition = { left: 0, top: 0 }
