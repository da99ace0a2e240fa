export { codeItemLanguage, isLargeCodeBody } from './code-language'
export { onEditorHistoryDropped } from './editor-histories'
export { spaceBoundary, useEditorStore } from './editor-store'
export { replaceSaved } from './format/convert-page'
export { replacePage } from './format/replace-page'
export { addStep } from './history/add-step'
export { type GivenText, givenText, giveText } from './history/given-text'
export {
  type CodeHistoryState,
  dropNoteHistoryAfterIrreversibleEdit,
  getNoteHistory,
  giveVersion,
  loadPersistedEditorHistory,
  type NoteHistoryEntry,
  type NoteHistoryState,
  type NoteStepLog,
  noteAcceptedText,
  setNoteHistoryFromStepLog,
} from './history/undo-cache'
export { decodeDataImageUrl, isDataImageTooLarge, isDataImageUrl } from './images/data-image'
export {
  type ItemUnlockRequest,
  isLockGated,
  useIsMasked,
  useItemLockStore,
} from './item-lock-store'
export { holdKeysOfDialog, holdKeysOfQuestion } from './keyboard/dialog-keys'
export { writesText } from './keyboard/key-holder'
export { wasWriting } from './keyboard/known'
export { leaveKeyboard } from './keyboard/place'
export { followKeysAndPresses } from './keyboard/rules'
export { lockPage } from './lock-page'
export {
  amendLocation,
  captureLocation,
  type NavLocation,
  runWithoutCapture,
  useNavHistoryStore,
} from './nav-history'
export { openEntry, openUnknownEntry } from './open/open-entry'
export { openInProject } from './open/open-from-outside'
export { openItemInBackgroundTab } from './open/open-item'
export { navigateToProjectHome } from './open/project-home'
export { leaveSidePage, requestCloseSidePage, returnKeyboard } from './open/side-page'
export { holdOpenTab } from './open-tabs-sync'
export {
  canShowOutline,
  hasOutline,
  OUTLINE_JUMP_MARGIN_PX,
  OUTLINE_RAIL_MIN_PANE_PX,
  OUTLINE_SPY_MARGIN_PX,
  toggleOutline,
  useOutlinePane,
} from './outline/outline-panes'
export { OutlineRail, type OutlineRailEntry } from './outline/outline-rail'
export { clampSplitRatio, isSplit, paneOf, type SplitOrientation } from './panes'
export { isAllSaved, saveAllTyped } from './save/exit-flush'
export { isNewTitle } from './save/fresh-drafts'
export {
  flushAllPanes,
  flushPaneOf,
  focusActivePage,
  focusSidePage,
  type WritingPlace,
} from './save/pane-registry'
export { switchTabsToSpace } from './save/switch-tabs'
export { saveTab } from './save/tab-save'
export { resolveSpaceTabAction } from './space-tabs'
export { hasVisibleTabs, tabOf } from './state'
export {
  type SurfaceMode,
  useLayoutChromeLocked,
  useSidebarSurfaceMode,
  useSidebarVisible,
} from './surface'
export { placeBehind } from './ui/caret-place'
export type { EditorStats } from './ui/editor-stats'
export { SaveStatus, StatusBarButton } from './ui/editor-status-bar'
export { EditorToolbar, ToolbarButton, ToolbarRule } from './ui/editor-toolbar'
export {
  type ItemEditorHandle,
  type ItemEditorProps,
  type ItemMenuProps,
  itemEditorOf,
  registerItemEditor,
} from './ui/item-editors'
export { QuickActions, saveItemFields } from './ui/page-actions'
export { PageBanners } from './ui/page-banners'
export { useSaveStatus } from './ui/pane-status-bar'
export { SidePage } from './ui/side-page'
export type { UndoCache } from './ui/undo-cache-of'
export { useCompactMode } from './ui/use-compact-mode'
export { useTitleField } from './ui/use-title-field'
export { WorkspaceSplitter } from './ui/workspace-splitter'
