// Distances in pixels.
const VIEWPORT_PADDING = 8
const CONTAINER_PADDING = 8
const GAP = 4

// Set on every floating panel: a press inside one is never a press outside, and
// a dialog leaves an Escape pressed inside one to it.
export const FLOATING_POPOVER_ATTR = 'data-floating-popover'

export function isInsideFloatingPopover(target: EventTarget | null): boolean {
  return target instanceof Element && target.closest(`[${FLOATING_POPOVER_ATTR}]`) !== null
}

export type PopoverAlign = 'left' | 'right'

export interface AnchorRect {
  top: number
  bottom: number
  left: number
  right: number
  width: number
}

export interface PanelPosition {
  top: number
  left: number
}

// Below the anchor, above it when only there is room, and always inside the window.
export function computePopoverPositionFromRect(
  anchor: AnchorRect,
  panel: Element,
  align: PopoverAlign = 'left',
  gap = GAP,
): PanelPosition {
  const { width, height } = panel.getBoundingClientRect()
  const below = anchor.bottom + gap
  const above = anchor.top - height - gap
  const isBelowFull = below + height > window.innerHeight - VIEWPORT_PADDING
  return keepInWindow(
    {
      top: isBelowFull && above >= VIEWPORT_PADDING ? above : below,
      left: align === 'right' ? anchor.right - width : anchor.left,
    },
    panel,
  )
}

export function keepInWindow({ top, left }: PanelPosition, panel: Element): PanelPosition {
  const { width, height } = panel.getBoundingClientRect()
  const lowestTop = window.innerHeight - VIEWPORT_PADDING - height
  const rightmostLeft = window.innerWidth - VIEWPORT_PADDING - width
  return {
    top: Math.max(VIEWPORT_PADDING, Math.min(top, lowestTop)),
    left: Math.max(VIEWPORT_PADDING, Math.min(left, rightmostLeft)),
  }
}

export function computePopoverPosition(
  anchor: Element,
  panel: Element,
  align: PopoverAlign = 'left',
): PanelPosition {
  return computePopoverPositionFromRect(anchor.getBoundingClientRect(), panel, align)
}

export function pointAnchorRect(x: number, y: number): AnchorRect {
  return { top: y, bottom: y, left: x, right: x, width: 0 }
}

export function computeContextMenuPosition(x: number, y: number, panel: Element): PanelPosition {
  return computePopoverPositionFromRect(pointAnchorRect(x, y), panel, 'left', 0)
}

interface ContainerPlacement {
  preferred: PanelPosition
  fallbackTop?: number
  container: { width: number; height: number }
  size: { width: number; height: number }
  padding?: number
}

// For cards that live inside a scrolling grid, in the grid's own coordinates.
export function clampPopoverInContainer({
  preferred,
  fallbackTop,
  container,
  size,
  padding = CONTAINER_PADDING,
}: ContainerPlacement): PanelPosition {
  const lowestTop = container.height - size.height - padding
  const top = preferred.top > lowestTop ? (fallbackTop ?? preferred.top) : preferred.top
  return {
    top: Math.max(padding, Math.min(top, lowestTop)),
    left: Math.max(padding, Math.min(preferred.left, container.width - size.width - padding)),
  }
}
