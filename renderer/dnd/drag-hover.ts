import {
  getBoardHover,
  getCalendarDropAdapter,
  getCrossSurfaceHover,
  getSidebarAutoScroll,
  getSidebarDropValidator,
  type Point,
} from './drag-registry'
import type { DragHover } from './drag-state'
import { stopKanbanColumnAutoScroll } from './edge-auto-scroll'
import { findDropZoneAtPoint, getInsertIndexInZone, getZoneId } from './hit-test'
import { findNoteEditorZoneAtPoint } from './note-editor-drop'
import {
  BOARD_COLUMN_KIND,
  type DragSource,
  type DropZoneId,
  isSidebarDragKind,
  KANBAN_CARD_KIND,
  type RowBand,
} from './zone-ids'

// What lies under the pointer for this source, and whether it takes it. Null: nothing.
// Scrolls what the pointer is at the edge of, and then calls `rerun`.
export function hoverAt(source: DragSource, point: Point, rerun: () => void): DragHover | null {
  const { x, y } = point
  if (isSidebarDragKind(source.kind)) {
    getSidebarAutoScroll()?.update(x, y, rerun)
  } else {
    const hover = getBoardHover()?.resolve(source, point)
    if (hover) return hover
    stopKanbanColumnAutoScroll()
    // Columns stay on the board.
    if (source.kind === BOARD_COLUMN_KIND) return null
  }
  if (source.kind === 'diagram-root') {
    const zoneId = findNoteEditorZoneAtPoint(x, y)
    if (zoneId) return over(zoneId, isSidebarHoverAllowed(source, zoneId))
  }
  if (source.kind === 'note') {
    const calendar = getCalendarDropAdapter()
    const slotId = calendar?.hitTest(x, y)
    if (calendar && slotId) {
      calendar.updateAutoScroll(x, y, rerun)
      return over(slotId, getCrossSurfaceHover()?.(source, slotId)?.allowed ?? false)
    }
    calendar?.stopAutoScroll()
  }
  const hit = findDropZoneAtPoint(x, y)
  const zoneId = hit && getZoneId(hit.zoneEl)
  if (!zoneId) return null
  const insertIndex = getInsertIndexInZone(hit.zoneEl, y)
  const isCard = source.kind === KANBAN_CARD_KIND
  // Into the row, wherever on it the card is held.
  const band = isCard && hit.band ? 'inside' : hit.band
  const crossing = getCrossSurfaceHover()?.(source, zoneId)
  const isAllowed = crossing
    ? crossing.allowed
    : !isCard && isSidebarHoverAllowed(source, zoneId, insertIndex, band)
  return over(zoneId, isAllowed, insertIndex, band)
}

export function stopAutoScroll(): void {
  stopKanbanColumnAutoScroll()
  getSidebarAutoScroll()?.stop()
  getCalendarDropAdapter()?.stopAutoScroll()
}

function isSidebarHoverAllowed(
  source: DragSource,
  hoveredZoneId: DropZoneId,
  insertIndex = 0,
  band: RowBand | null = null,
): boolean {
  return getSidebarDropValidator()?.({ source, hoveredZoneId, insertIndex, band }) ?? true
}

function over(
  hoveredZoneId: DropZoneId,
  hoverAllowed: boolean,
  insertIndex = 0,
  band: RowBand | null = null,
): DragHover {
  return { hoveredZoneId, hoverAllowed, insertIndex, band }
}
