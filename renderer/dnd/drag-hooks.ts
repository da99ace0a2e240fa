import type { PointerEvent } from 'react'
import { useShallow } from 'zustand/react/shallow'
import { beginDrag, useDragContext } from './drag-engine'
import type { RowPreview } from './drag-surface'
import {
  ATTR_DRAG_ID,
  ATTR_DRAG_KIND,
  ATTR_DROP_INDEX,
  type DragSource,
  type DropZoneId,
  type RowBand,
} from './zone-ids'

export interface DraggableOptions extends DragSource {
  disabled?: boolean
  label?: string
  // A row is dragged as a row.
  rowPreview?: RowPreview
}

// `draggableProps` belong to the element that stands for the source, `dragHandleProps` to the
// one that takes the press. They may be one.
export function useDraggable(options: DraggableOptions) {
  const { kind, id, zoneId, label = id, rowPreview = null, disabled } = options
  return {
    draggableProps: {
      [ATTR_DRAG_KIND]: kind,
      [ATTR_DRAG_ID]: id,
      [ATTR_DROP_INDEX]: String(options.index),
    },
    dragHandleProps: {
      onPointerDown(event: PointerEvent) {
        if (disabled) return
        // Asked for only now: a source may know its place without being drawn anew for it.
        beginDrag({ kind, id, zoneId, index: options.index }, event, { label, rowPreview })
      },
    },
  }
}

export interface HoveredDropZone {
  isHovered: boolean
  // True as long as nothing hovers.
  allowed: boolean
  band: RowBand | null
}

const NOT_HOVERED: HoveredDropZone = { isHovered: false, allowed: true, band: null }

export function useHoveredDropZone(zoneId: DropZoneId): HoveredDropZone {
  return useDragContext(
    useShallow(({ state }) =>
      state.phase === 'dragging' && state.hoveredZoneId === zoneId
        ? { isHovered: true, allowed: state.hoverAllowed, band: state.band }
        : NOT_HOVERED,
    ),
  )
}
