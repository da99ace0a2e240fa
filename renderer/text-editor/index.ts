export { codeSurfaceTracker } from './editor/active-code-surface'
export {
  createNoteCodeSearchUi,
  createSmallToolbarButton,
  createToolbarDivider,
  createToolbarGroup,
  noteCodeSearchExtension,
  refreshNoteCodeSearchCount,
  wireNoteCodeSearch,
} from './editor/block-search-bar'
export { type CodePreviewKind, capsFor, codePreviewKind } from './editor/capabilities'
export { createNoteCodeState } from './editor/code-editor-state'
export { noteCodeLanguageExtension } from './editor/code-language'
export { applyStoredFolds } from './editor/folding'
export { buildWrapCompartment } from './editor/line-wrap'
export { linesOf } from './editor/lines'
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
export { NOTE_CODE_DEFAULT_LINES } from './editor/themes'
export { prettyPrintStructured } from './structure/pretty-print'
export { TextEditor } from './text-editor'
