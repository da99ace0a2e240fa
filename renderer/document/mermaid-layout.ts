// How large a diagram is drawn in its frame. It follows the frame until the user zooms.

export interface Size {
  width: number
  height: number
}

export type MermaidViewMode =
  // The frame's height follows the diagram.
  | 'hug'
  // The diagram fits into the height that the frame has.
  | 'fill'

// Pixels around the diagram, and below it for the controls while they show.
export const MERMAID_VIEW_PADDING = 8
const MERMAID_VIEW_CONTROLS_BAND = 30
const MERMAID_VIEW_MIN_SCALE = 0.2
export const MERMAID_VIEW_MAX_SCALE = 4
export const MERMAID_VIEW_ZOOM_FACTOR = 1.25

// Nobody could read a very tall diagram as a whole: it begins as wide as it may be, and scrolls.
const READABLE_SCALE = 0.6
const ALMOST = 0.0001

export interface MermaidLayout {
  fit: number
  scale: number
  bottomInset: number
  hasControls: boolean
  // What a frame that follows the diagram would need to show it as wide as it is itself.
  frameHeight: number
}

// `zoom` is what the user chose, null while the diagram follows its frame. `maxHeight`: a frame
// that follows its diagram may grow so far.
export function layoutDiagram(
  natural: Size,
  frame: Size,
  mode: MermaidViewMode,
  zoom: number | null,
  maxHeight = Number.POSITIVE_INFINITY,
): MermaidLayout | null {
  const widthFit = Math.min(1, (frame.width - 2 * MERMAID_VIEW_PADDING) / natural.width)
  const fitAbove = (bottomInset: number) => {
    const frameHeight = mode === 'hug' ? maxHeight : frame.height
    const height = frameHeight - MERMAID_VIEW_PADDING - bottomInset
    if (widthFit <= 0 || height <= 0) return null
    return Math.min(widthFit, height / natural.height)
  }
  const firstScale = (fit: number) => (mode === 'hug' && fit < READABLE_SCALE ? widthFit : fit)
  const scaleAt = (fit: number) => (zoom === null ? firstScale(fit) : clampScale(zoom, fit))
  const hasControlsAt = (fit: number) => fit < 1 - ALMOST || !isSameScale(scaleAt(fit), fit)

  const firstFit = fitAbove(MERMAID_VIEW_PADDING)
  if (firstFit === null) return null
  // The controls take a part of the height, and so make a fitted diagram smaller.
  const bottomInset =
    MERMAID_VIEW_PADDING + (hasControlsAt(firstFit) ? MERMAID_VIEW_CONTROLS_BAND : 0)
  const fit = fitAbove(bottomInset) ?? firstFit
  const frameHeight = natural.height * widthFit + MERMAID_VIEW_PADDING + bottomInset
  return { fit, scale: scaleAt(fit), bottomInset, hasControls: hasControlsAt(fit), frameHeight }
}

// A diagram larger than its frame can always be made to fit.
export function minScale(fit: number): number {
  return Math.min(MERMAID_VIEW_MIN_SCALE, fit)
}

export function clampScale(scale: number, fit: number): number {
  return Math.min(Math.max(scale, minScale(fit)), MERMAID_VIEW_MAX_SCALE)
}

export function isSameScale(one: number, other: number): boolean {
  return Math.abs(one - other) <= ALMOST
}

export function naturalSizeFromViewBox(viewBox: string | null | undefined): Size | null {
  const parts = viewBox?.trim().split(/[\s,]+/) ?? []
  const [width, height] = parts.slice(2).map(Number)
  if (parts.length !== 4 || !isLength(width) || !isLength(height)) return null
  return { width, height }
}

function isLength(value: number | undefined): value is number {
  return value !== undefined && Number.isFinite(value) && value > 0
}
