export { isPageIdPrefix } from './app-store/app-state'
export { type MainView, useAppStore } from './app-store/app-store'
export { type AreaId, areaOf, type ChromeAreas, registerArea } from './areas'
export { useBuildInfoStore } from './build-info-store'
export { type ContainerImport, type ContainerSource, type Invoke, request } from './coming-channels'
export { confirmAction, useConfirmStore } from './confirm-store'
export { useConvertBusyStore } from './convert-busy-store'
export { errorMessage } from './error-message'
export { HOTKEY_GROUPS, type HotkeyEntry, type HotkeyGroup } from './hotkeys/hotkey-groups'
export {
  hasMod,
  isPrintHotkey,
  isWorkspaceHotkey,
  type KeyPress,
  matchesChatHotkey,
  matchesCloseTabHotkey,
  matchesCycleTabHotkey,
  matchesFromFileHotkey,
  matchesOutlineHotkey,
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
export { flushPendingEditorSaves } from './pending-saves'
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
export { type RevealTarget, useSidebarRevealStore } from './sidebar-reveal-store'
export { loadSidebarUiState, type SidebarUiState, saveSidebarUiState } from './sidebar-ui-state'
export { createSingleFlight } from './single-flight'
export { claimStartupLanding, isStartupLandingClaimed } from './startup-landing'
export { installRendererTelemetry, recordRendererEvent } from './telemetry'
export { markUiReady } from './ui-ready'
export { connectWorkspace, type OpenItemOptions, workspace } from './workspace-link'
export {
  type CreatedItemOptions,
  connectWorkspacePorts,
  type EditorPlaceholder,
  type OpenEditorOptions,
  type OpenPageOptions,
  workspacePorts,
} from './workspace-ports'
