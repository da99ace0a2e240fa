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
export * from './space-tabs'
export { persistSplitLayoutNow, splitLayoutWriter } from './split-layout'
export { claimStartupLanding, isStartupLandingClaimed } from './startup-landing'
export { type EditorState, hasVisibleTabs, type RestoredLayout, tabOf } from './state'
export type { TabText, ViewMode, WorkspaceTab } from './tab-record'
