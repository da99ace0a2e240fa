import type { DropOffer } from './drag-surface'
import type { DragSource, DropZoneId, RowBand } from './zone-ids'

// In the window.
export interface Point {
  x: number
  y: number
}

export interface DropPlace {
  hoveredZoneId: DropZoneId
  // Among what the zone shows, the dragged one included.
  insertIndex: number
  // Where on a row; null over a list.
  band: RowBand | null
}

export interface DragHover extends Omit<DropPlace, 'hoveredZoneId'> {
  hoveredZoneId: DropZoneId | null
  // Whether a drop here is accepted.
  hoverAllowed: boolean
  offer?: DropOffer
}

export interface DraggingState extends DragHover {
  phase: 'dragging'
  source: DragSource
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
