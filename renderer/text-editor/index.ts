export { CodeToolbar } from './chrome/code-toolbar'
export { useCodePreviewStore } from './chrome/preview-mode'
export {
  codeSurfaceTracker,
  getActiveCodeSurfaceFocusedAt,
  nextFocusStamp,
} from './editor/active-code-surface'
export {
  closeNoteCodeSearchPopover,
  createNoteCodeSearchUi,
  createSmallToolbarButton,
  createToolbarDivider,
  createToolbarGroup,
  NOTE_CODE_MAXIMIZED_ATTR,
  NOTE_CODE_SEARCH_OPEN_ATTR,
  noteCodeSearchExtension,
  refreshNoteCodeSearchCount,
  wireNoteCodeSearch,
} from './editor/block-search-bar'
export { type CodePreviewKind, capsFor, codePreviewKind } from './editor/capabilities'
export { getCodeEditorForItem } from './editor/code-editor-handle'
export {
  type CodeEdit,
  createEditorState,
  createNoteCodeState,
  findAndReplace,
} from './editor/code-editor-state'
export { noteCodeLanguageExtension } from './editor/code-language'
export { type CodeEditorStats, statsFromView } from './editor/editor-stats'
export { endWalkAt } from './editor/end-walk'
export { applyStoredFolds, movedFolds } from './editor/folding'
export { buildWrapCompartment } from './editor/line-wrap'
export { linesOf } from './editor/lines'
export { toggleSearchPanel } from './editor/search-panel'
export {
  box,
  CHEVRON_DOWN,
  CHEVRON_RIGHT,
  CHEVRON_UP,
  CROSS,
  nameControl,
  stroke,
  textButton,
} from './editor/search-parts'
export { NOTE_CODE_DEFAULT_LINES, noteCodeSheetTheme } from './editor/themes'
export { tryExpression } from './editor/try-expression'
export { isUndoKeyDown } from './editor/undo-replacement'
export { pasteGuard } from './page/paste-guard'
export { handleOfView } from './page/view-handle'
export { prettyPrintStructured } from './structure/pretty-print'
export { changedRanges } from './text-change'
export { TextEditor } from './text-editor'
export { withAcceptedStep } from './text-view'
