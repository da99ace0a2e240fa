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

const ALMOST = 0.0001

export interface MermaidLayout {
  fit: number
  scale: number
  bottomInset: number
  hasControls: boolean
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
  const fitAbove = (bottomInset: number) => {
    const width = frame.width - 2 * MERMAID_VIEW_PADDING
    const height =
      mode === 'hug' ? Number.POSITIVE_INFINITY : frame.height - MERMAID_VIEW_PADDING - bottomInset
    if (width <= 0 || height <= 0) return null
    return Math.min(1, width / natural.width, height / natural.height)
  }
  const scaleAt = (fit: number) => (zoom === null ? fit : clampScale(zoom, fit))
  const isCut = (fit: number) =>
    mode === 'hug' && natural.height * fit + 2 * MERMAID_VIEW_PADDING > maxHeight
  const hasControlsAt = (fit: number) =>
    fit < 1 - ALMOST || !isSameScale(scaleAt(fit), fit) || isCut(fit)

  const firstFit = fitAbove(MERMAID_VIEW_PADDING)
  if (firstFit === null) return null
  // The controls take a part of the height, and so make a fitted diagram smaller.
  const bottomInset =
    MERMAID_VIEW_PADDING + (hasControlsAt(firstFit) ? MERMAID_VIEW_CONTROLS_BAND : 0)
  const fit = fitAbove(bottomInset) ?? firstFit
  return { fit, scale: scaleAt(fit), bottomInset, hasControls: hasControlsAt(fit) }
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
