export { popClosedTab } from './closed-tabs'
export { spaceBoundary, useEditorStore } from './editor-store'
export {
  type CodeHistoryState,
  clearEditorSessionHistory,
  loadPersistedEditorHistory,
  type NoteHistoryEntry,
  type NoteHistoryState,
  type NoteStepLog,
} from './history/undo-cache'
export { decodeDataImageUrl } from './images/data-image'
export {
  describeRemoteOrigin,
  type PendingPastedImage,
  transformPastedImagesHtml,
} from './images/pasted-images'
export { hideLockedTab, useItemLockStore } from './item-lock-store'
export {
  captureLocation,
  type NavLocation,
  runWithoutCapture,
  useNavHistoryStore,
} from './nav-history'
export { openEntry, openUnknownEntry } from './open/open-entry'
export { openItemInBackgroundTab } from './open/open-item'
export { navigateToProjectHome } from './open/project-home'
export { EDITOR_HISTORY_STATE_LIMIT, WRAP_MAX_LINE_CHARS } from './open/size-limits'
export { syncOpenTabsFromRefetch } from './open-tabs-sync'
export { isSplit, splitView } from './panes'
export { awaitBeforeExit, runExitFlush } from './save/exit-flush'
export { flushAllPanes } from './save/pane-registry'
export { switchTabsToSpace } from './save/switch-tabs'
export { saveTab } from './save/tab-save'
export { patchSidebarTitle, setSidebarTitlePatcher } from './save/tab-titles'
export { enqueueTabWrite } from './save/write-queue'
export { resolveSpaceTabAction, visibleSpaceTabs } from './space-tabs'
export { tabOf } from './state'
export {
  type SurfaceMode,
  useLayoutChromeLocked,
  useSidebarSurfaceMode,
  useSidebarVisible,
} from './surface'
export type { WorkspaceTab } from './tab-record'
export { EditorHome } from './ui/editor-home'
export { textStats } from './ui/editor-stats'
export { EditorToolbar, ToolbarButton, ToolbarRule } from './ui/editor-toolbar'
export { type ItemEditorHandle, type ItemEditorProps, registerItemEditor } from './ui/item-editors'
export { NoteEditorWorkspace } from './ui/note-editor-workspace'
export { TitlebarTabStrip } from './ui/tabs/titlebar-tab-strip'
export type { UndoCache } from './ui/undo-cache-of'
export { useCompactMode } from './ui/use-compact-mode'
