import type { DragState, DropZoneId } from '../../dnd'
import { KANBAN_CARD_KIND } from '../../dnd'
import { getKanbanCardDragMetrics, getKanbanSourceSlotMetrics } from '../drag/board-geometry'
import { shouldMultiDragCard } from '../model/card-selection'

// Cards make way for the dragged one by shifting, measured at the press: no list is laid out
// anew while something is dragged over it.

// Of a card that was not measured.
const KANBAN_CARD_STEP_PX = 80

export interface ColumnDrag {
  draggedIds: ReadonlySet<string>
  // One card moves inside of its own column.
  isOwnMove: boolean
  // The card comes from another column, or with others.
  isTarget: boolean
  // Among what is drawn there.
  insertIndex: number
  sourceIndex: number
}

// Null: no card is dragged.
export function columnDrag(
  state: DragState,
  zoneId: DropZoneId,
  selectedIds: ReadonlySet<string>,
): ColumnDrag | null {
  if (state.phase !== 'dragging' || state.source.kind !== KANBAN_CARD_KIND) return null
  const { source, hoveredZoneId, band, insertIndex } = state
  const isMany = shouldMultiDragCard(source.id, selectedIds)
  const isHovered = hoveredZoneId === zoneId && band === null
  const isOwn = source.zoneId === zoneId
  return {
    draggedIds: isMany ? selectedIds : new Set([source.id]),
    isOwnMove: isHovered && isOwn && !isMany,
    isTarget: isHovered && !isOwn,
    insertIndex,
    sourceIndex: source.index,
  }
}

// In its own column a single card keeps its place until it is over another one.
export function keepsPlace(state: DragState, zoneId: DropZoneId, drag: ColumnDrag): boolean {
  if (state.phase !== 'dragging' || drag.draggedIds.size > 1) return false
  const { source, hoveredZoneId } = state
  return source.zoneId === zoneId && (hoveredZoneId === null || hoveredZoneId === zoneId)
}

export function cardShiftPx(index: number, drag: ColumnDrag, zoneId: DropZoneId): number {
  const { isOwnMove, isTarget, insertIndex, sourceIndex } = drag
  if (isTarget) return index >= insertIndex ? strideOfDragged() : 0
  if (!isOwnMove || insertIndex === sourceIndex) return 0
  const slots = getKanbanSourceSlotMetrics()
  const isMeasured = slots?.zoneId === zoneId && slots.slotSizes.length > 0
  const size = (isMeasured && slots.slotSizes[sourceIndex]) || strideOfDragged()
  if (index === sourceIndex) {
    const [from, to] = isMeasured
      ? [slots.slotOffsets[sourceIndex], slots.slotOffsets[insertIndex]]
      : []
    return from !== undefined && to !== undefined ? to - from : (insertIndex - sourceIndex) * size
  }
  if (insertIndex > sourceIndex) return index > sourceIndex && index <= insertIndex ? -size : 0
  return index >= insertIndex && index < sourceIndex ? size : 0
}

export function strideOfDragged(): number {
  const card = getKanbanCardDragMetrics()
  return card ? card.height + card.gap : KANBAN_CARD_STEP_PX
}

export function draggedHeight(): number {
  return getKanbanCardDragMetrics()?.height ?? KANBAN_CARD_STEP_PX
}
