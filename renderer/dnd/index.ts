export { type DragContextValue, useDragContext } from './drag-engine'
export { useDraggable, useHoveredDropZone } from './drag-hooks'
export { AtPointer } from './drag-overlay'
export type { DragState, DropPlace, Point } from './drag-state'
export {
  type AutoScroll,
  type CrossSurfaceVerdict,
  type DragCommitBase,
  type DragGhostProps,
  type DragSurface,
  type DropIntentInput,
  type DropIntentItemFacts,
  type DropOffer,
  registerDragSurface,
} from './drag-surface'
export { dropZoneListHighlightClass, rowDropInsideClass } from './drop-styles'
export { createEdgeAutoScroll } from './edge-auto-scroll'
export { findDropZoneAtPoint, getListInsertLineTop, markedPlaceAt, placeInZone } from './hit-test'
export {
  ATTR_DRAG_ID,
  ATTR_DRAG_ROW_OWNER,
  ATTR_DROP_BLOCK,
  ATTR_DROP_ROW,
  ATTR_DROP_ZONE,
  BOARD_COLUMN_KIND,
  BOARD_COLUMNS_LAYOUT_CLASS,
  BOARD_COLUMNS_ZONE_ID,
  buildCalendarSlotZoneId,
  buildZoneId,
  type CalendarSlot,
  type CrossSurfaceZone,
  classifyCrossSurfaceZone,
  type DragSource,
  type DropZoneDescriptor,
  type DropZoneId,
  isRowZone,
  isSidebarDragKind,
  KANBAN_CARD_KIND,
  parseCalendarSlotZoneId,
  parseNoteEditorDropTarget,
  parseZoneId,
  type RowBand,
  SIDEBAR_DRAG_KINDS,
  type SidebarDragKind,
} from './zone-ids'
