export { CodeToolbar, type CodeToolbarProps } from './chrome/code-toolbar'
export {
  type CodePreviewMode,
  resolveCodePreviewMode,
  useCodePreviewStore,
} from './chrome/preview-mode'
export {
  type ActiveCodeSurface,
  codeSurfaceTracker,
  getActiveCodeSurface,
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
  type NoteCodeSearchUi,
  noteCodeSearchExtension,
  refreshNoteCodeSearchCount,
  wireNoteCodeSearch,
} from './editor/block-search-bar'
export {
  type CodeCaps,
  type CodePreviewKind,
  capsFor,
  codePreviewKind,
} from './editor/capabilities'
export {
  type CodeEditorHandle,
  getActiveCodeEditor,
  getCodeEditorForItem,
  setActiveCodeEditor,
} from './editor/code-editor-handle'
export { createNoteCodeState, type NoteCodeStateOptions } from './editor/code-editor-state'
export { noteCodeLanguageExtension } from './editor/code-language'
export {
  type CodeEditorStats,
  computeHeavy,
  type HeavyStats,
  statsFromView,
} from './editor/editor-stats'
export {
  applyStoredFolds,
  NOTE_CODE_FOLDS_ATTR,
  serializeCodeFolds,
} from './editor/folding'
export { buildWrapCompartment, wrapAllowed } from './editor/line-wrap'
export {
  countSearchMatches,
  formatLiveSearchCounter,
  formatSearchCapHint,
  SEARCH_COUNT_CAP,
  type SearchMatchCount,
} from './editor/search-count'
export {
  codeSearchPanel,
  isModFindKeyDown,
  isModReplaceKeyDown,
  toggleSearchPanel,
} from './editor/search-panel'
export { NOTE_CODE_DEFAULT_LINES } from './editor/themes'
export { prettyPrintStructured } from './structure/pretty-print'
export {
  runDecodeSelection,
  runDecodeToPane,
  runFormatSelection,
  runHashSelection,
  runUnescapeSelection,
} from './structure/selection-tools'
export { TextEditor } from './text-editor'
