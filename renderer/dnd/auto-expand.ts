/*
 * Finds the folded row that a drop would go into, and opens a row once the pointer has stayed on
 * it for a delay. resolveAutoExpandTarget answers with a row or null, which is the form aimAt
 * takes. The scheduler keeps one target and one timer, so a new target cancels the wait for the
 * former.
 */
import type { SidebarDropResolution } from '../sidebar'
import type { RowExpandLookup } from './drag-registry'
import type { DragState } from './drag-state'
import { type DropZoneId, isRowZone, isSidebarDragKind, parseZoneId } from './zone-ids'

// Folded rows of the tree open when the pointer rests on them, once for each stay.

export interface AutoExpandScheduler {
  // Null: the pointer rests on none.
  aimAt(rowZoneId: DropZoneId | null): void
}

export function createAutoExpandScheduler(options: {
  delayMs: number
  onExpand(rowZoneId: DropZoneId): void
}): AutoExpandScheduler {
  let aimedAt: DropZoneId | null = null
  let timer: ReturnType<typeof setTimeout> | undefined
  return {
    aimAt(rowZoneId) {
      // Repeated aims neither restart the wait nor open the row a second time; another target or
      // null has to come between.
      if (rowZoneId === aimedAt) return
      aimedAt = rowZoneId
      clearTimeout(timer)
      if (rowZoneId) timer = setTimeout(() => options.onExpand(rowZoneId), options.delayMs)
    },
  }
}

// The folded row that would take the drop.
export function resolveAutoExpandTarget(
  state: DragState,
  resolution: SidebarDropResolution | null,
  lookUp: RowExpandLookup | null,
): DropZoneId | null {
  const rowZoneId = receivingRow(state, resolution)
  return rowZoneId && lookUp?.(rowZoneId)?.collapsed ? rowZoneId : null
}

function receivingRow(
  state: DragState,
  resolution: SidebarDropResolution | null,
): DropZoneId | null {
  if (state.phase === 'idle' || !state.hoveredZoneId) return null
  // For these kinds the row comes from the sidebar's feedback, which may name another zone than
  // the hovered one.
  if (isSidebarDragKind(state.source.kind)) {
    return resolution?.feedback.kind === 'fill' ? resolution.feedback.zoneId : null
  }
  const zone = parseZoneId(state.hoveredZoneId)
  const isInside = state.band === 'inside' && state.hoverAllowed && zone && isRowZone(zone)
  return isInside ? state.hoveredZoneId : null
}
