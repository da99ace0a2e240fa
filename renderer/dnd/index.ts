export { isSameInteractionMove } from './drag-controller'
export { type DragContextValue, useDragContext } from './drag-engine'
export { type DraggableOptions, useDraggable, useHoveredDropZone } from './drag-hooks'
export { DragOverlay } from './drag-overlay'
export * from './drag-registry'
export type { DraggingState, DragHover, DragState } from './drag-state'
export {
  createEdgeAutoScroll,
  type EdgeAutoScroll,
  type EdgeAutoScrollOptions,
  stopKanbanColumnAutoScroll,
  updateKanbanColumnAutoScroll,
} from './edge-auto-scroll'
export {
  dropZoneFromElement,
  findDropZoneAtPoint,
  getListInsertLineTop,
  getZoneId,
} from './hit-test'
export {
  isNoteEditorEmbedDropAllowed,
  type NoteEditorEmbed,
  registerNoteEditorEmbedTarget,
  registerNoteEditorSurface,
} from './note-editor-drop'
export * from './zone-ids'
