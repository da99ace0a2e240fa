export { type AreaId, areaOf, type ChromeAreas, registerArea } from './areas'
export { buildItemFolderPath, type Crumb } from './breadcrumb-fit'
export { ItemLocationBreadcrumb, type ItemLocationBreadcrumbProps } from './breadcrumbs'
export { HotkeyCheatSheet, matchesCheatSheetHotkey } from './hotkey-cheat-sheet'
export { MacTitleBand, type MacTitleRow, useMacTitleRow } from './mac-title-row'
export { OnboardingWelcome, resolveFirstRunStage } from './onboarding-welcome'
export { CREATE_HOTKEYS, describeCreateButton, describeScope } from './scope-labels'
export { type RevealTarget, useSidebarRevealStore } from './sidebar-reveal-store'
export {
  type SurfaceMode,
  useLayoutChromeLocked,
  useSidebarSurfaceMode,
} from './surface'
export { type SyncHealth, syncHealth, useSyncStatus } from './sync-status'
export { TbIconButton, type TbIconButtonProps, Topbar, type TopbarProps } from './topbar'
export { useUiZoom, useUiZoomFactor } from './use-ui-zoom'
export { ViewRail } from './view-rail'
