import './connect'

export {
  isValidLastItem,
  type LastUsed,
  type PendingReveal,
  peekPendingAnchorReveal,
  pickDefaultProject,
  pickLastItem,
  pickStartupProject,
  type RevealTarget,
  recordItemUse,
  recordProjectUse,
  resolveStartupDraftAction,
  useLastUsedStore,
  usePendingRevealStore,
  useScopeStore,
} from '../stores'
export { popClosedTab, purgeClosedTabs, pushClosedTab } from './closed-tabs'
export * from './code-language'
export {
  onEditorHistoryDropped,
  registerEditorHistoryFlusher,
} from './editor-histories'
export {
  type EditorStore,
  flushLiveEditorToActiveTab,
  spaceBoundary,
  useEditorStore,
} from './editor-store'
export * from './history/undo-cache'
export * from './item-lock-store'
export {
  applyLocation,
  captureLocation,
  locEquals,
  type NavContainer,
  type NavLocation,
  readCurrentLocation,
  runWithoutCapture,
  useNavHistoryStore,
} from './nav-history'
export * from './open/load-item'
export {
  type EditorOpenOutcome,
  openDiagramEditor,
  openItemInBackgroundTab,
  openLoadedItemEditor,
  openNoteEditor,
  prepareEditorOpen,
  warnUnsavedFlush,
} from './open/open-item'
export * from './open/size-limits'
export { type StartupLandingWork, useStartupLanding } from './open/use-startup-landing'
export { adoptOpenTabRows, syncOpenTabsFromRefetch } from './open-tabs-sync'
export {
  isSplit,
  type PaneId,
  paneOf,
  SPLIT_RATIO_MAX,
  SPLIT_RATIO_MIN,
  type SplitOrientation,
  splitView,
  type TabsView,
  visibleView,
} from './panes'
export * from './ports'
export { useWorkspaceChromeStore } from './save/chrome-store'
export * from './save/close-tabs'
export { copyTabLink } from './save/copy-tab-link'
export { awaitBeforeExit, runExitFlush } from './save/exit-flush'
export { installEditorWorkspace } from './save/install'
export {
  flushAllPanes,
  type PaneApi,
  PaneFlushRefusedError,
  paneOfTab,
  registerPaneApi,
} from './save/pane-registry'
export { flushAndSaveAll, saveAllDirtyTabs } from './save/save-all'
export { switchTabsToSpace, switchToTab } from './save/switch-tabs'
export {
  flushPanesOrRefuse,
  isTabDirty,
  retryTabSave,
  saveTab,
  saveTabWithOutcome,
  type TabWriteOutcome,
} from './save/tab-save'
export { changeTabTitle, patchSidebarTitle, setSidebarTitlePatcher } from './save/tab-titles'
export { enqueueTabWrite } from './save/write-queue'
export { type RecordBoot, useSessionRestore } from './session/session-restore'
export * from './space-tabs'
export { persistSplitLayoutNow, splitLayoutWriter } from './split-layout'
export { claimStartupLanding, isStartupLandingClaimed } from './startup-landing'
export { type EditorState, hasVisibleTabs, type RestoredLayout, tabOf } from './state'
export type { TabText, ViewMode, WorkspaceTab } from './tab-record'
