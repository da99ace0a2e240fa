import type { Point } from './drag-registry'
import type { DragSource, DropZoneId, RowBand } from './zone-ids'

export interface DragHover {
  hoveredZoneId: DropZoneId | null
  // Among what the zone shows, the dragged one included.
  insertIndex: number
  // Where on a row; null over a list.
  band: RowBand | null
  // Whether a drop here is accepted.
  hoverAllowed: boolean
}

export interface DraggingState extends DragHover {
  phase: 'dragging'
  source: DragSource
  // In the window.
  pointer: Point
}

export type DragState = { phase: 'idle' } | DraggingState

export const initialDragState: DragState = { phase: 'idle' }

export const NO_HOVER: DragHover = {
  hoveredZoneId: null,
  insertIndex: 0,
  band: null,
  hoverAllowed: false,
}
