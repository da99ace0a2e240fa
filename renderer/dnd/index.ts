export { type DragContextValue, useDragContext } from './drag-engine'
export { useDraggable } from './drag-hooks'
export {
  type DragCommitBase,
  registerDragAutoExpand,
  registerSidebarAutoScroll,
  registerSidebarDragCommit,
  registerSidebarDropResolver,
  registerSidebarDropValidator,
  registerSidebarFolderInfoLookup,
  registerSidebarRowExpandState,
  registerWorkspaceFolderNameLookup,
} from './drag-registry'
export { openItemSidebarAttrs, registerReturnToTreeExecutor } from './drag-support'
export { rowDropInsideClass } from './drop-styles'
export { createEdgeAutoScroll } from './edge-auto-scroll'
export { getListInsertLineTop } from './hit-test'
export {
  isNoteEditorEmbedDropAllowed,
  registerNoteEditorEmbedTarget,
  registerNoteEditorSurface,
} from './note-editor-drop'
export {
  ATTR_DRAG_ID,
  ATTR_DRAG_ROW_OWNER,
  ATTR_DROP_BLOCK,
  ATTR_DROP_ROW,
  ATTR_DROP_ZONE,
  buildZoneId,
  type DragSource,
  type DropZoneDescriptor,
  type DropZoneId,
  isRowZone,
  KANBAN_CARD_KIND,
  parseNoteEditorDropTarget,
  parseZoneId,
  type RowBand,
  type SidebarDragKind,
} from './zone-ids'
