export type { Invoke } from '../../bridge/page-bridge'
export { useAppStore } from './app-store/app-store'
export { showSettings } from './app-store/settings-mirror'
export type { SyncWizardRole } from './app-store/slices/sync'
export type { MainView } from './app-store/slices/window'
export {
  allAreas,
  areaOf,
  type Commands,
  commandOf,
  hasSettingsTab,
  type RailEntry,
  registerArea,
} from './areas'
export { useBuildInfoStore } from './build-info-store'
export {
  addToComposerDraft,
  areComposerDraftsKept,
  COMPOSER_ATTR,
  keepComposerDrafts,
  moveComposerDraft,
  restoreComposerDraft,
  useComposerDraft,
} from './composer-drafts'
export { confirmAction, useConfirmStore } from './confirm-store'
export { useConvertBusyStore } from './convert-busy-store'
export { ErrorBoundary } from './error-boundary'
export type { ErrorZone } from './error-report'
export { runFirstHotkey, runHotkey } from './hotkeys/global-hotkeys'
export type { Hotkey } from './hotkeys/hotkey'
export {
  HOTKEY_GROUPS,
  type HotkeyAction,
  type HotkeyEntry,
  type HotkeyGroup,
  hotkeyLabel,
} from './hotkeys/hotkey-groups'
export {
  hasMod,
  isPrintHotkey,
  type KeyPress,
  matchesChatHotkey,
  matchesCloseTabHotkey,
  matchesCycleTabHotkey,
  matchesFromFileHotkey,
  matchesOutlineHotkey,
  matchesPartHotkey,
  matchesReopenTabHotkey,
  matchesSearchPaletteHotkey,
  matchesSidebarHotkey,
  matchesSplitOrientationHotkey,
  matchesSplitTabHotkey,
  matchesWorkspaceFullscreenHotkey,
  matchFocusPaneHotkey,
  matchGotoTabHotkey,
} from './hotkeys/hotkey-rules'
export { keepUnchanged } from './keep-unchanged'
export { isWebLinkAnchor, openFileHref, openWebLink } from './open-links'
export { asOwner, useOwnerStore } from './owner-store'
export type { PaletteContext, PaletteEntry, PaletteGroup } from './palette-entry'
export { flushBeforeItemChange, flushPendingEditorSaves } from './pending-saves'
export { onPlacesRead, places } from './places'
export {
  checkStorage,
  openStore,
  refreshOnFocus,
  refreshSoon,
  refreshWorkspace,
  showLocked,
} from './refresh'
export { runOnce } from './run-once'
export { useScopeStore } from './scope-store'
export {
  claimSessionRestore,
  isSessionRestorePending,
  releaseSessionRestore,
  subscribeSessionRestore,
} from './session-restore'
export {
  createDebouncedSettingsWriter,
  flushPendingSettingsWrites,
  registerPendingSettingsFlush,
} from './settings-writer'
export { type RevealTarget, revealInSidebar, useSidebarRevealStore } from './sidebar-reveal-store'
export { loadSidebarUiState, type SidebarUiState, saveSidebarUiState } from './sidebar-ui-state'
export { claimStartupLanding, isStartupLandingClaimed } from './startup-landing'
export {
  exchangeStore,
  followExchange,
  isAfterExchange,
  isAfterLockedRestore,
  isStoreReplaced,
  type Outcome,
} from './store-exchange'
export { installRendererTelemetry, recordRendererEvent } from './telemetry'
export { markUiReady } from './ui-ready'
export {
  changeUnsaved,
  isUnsaved,
  nothingUnsaved,
  onlyFields,
  settleUnsaved,
  type Unsaved,
  withUnsaved,
} from './unsaved'
export { useUpdateStore } from './update-store'
export {
  type AwaitedPage,
  type CreatedItemOptions,
  connectWorkspacePorts,
  type EditorPlaceholder,
  type OpenEditorOptions,
  type OpenItemOptions,
  type OpenPageOptions,
  workspacePorts,
} from './workspace-ports'
