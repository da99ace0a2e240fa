export { type BarTab, useBarTabs } from './bar-tabs'
export { WorkspaceChromeActions, type WorkspaceChromeActionsProps } from './chrome-actions'
export { setCreateFromFile } from './create-from-file'
export { TitlebarCreateMenu, type TitlebarCreateMenuProps } from './create-menu'
export { useWorkspaceDoubleClickNewEditorTab } from './double-click-create'
export {
  getActiveTabViewMode,
  resolveWorkspaceNewTabKind,
  workspaceNewTabLabels,
} from './new-tab-kind'
export { SaveTemplateDialog, type SaveTemplateDialogProps } from './save-template-dialog'
export { onSingleClick } from './single-click'
export { WorkspaceTabBar } from './tab-bar'
export type { WorkspaceTabBarProps } from './tab-bar-props'
export { type DropPlace, TAB_DRAG_MIME, TAB_REORDER_MIME } from './tab-drag'
export { tabPlaceholderKey, tabTypeIcon } from './tab-signs'
export { TitlebarTabStrip } from './titlebar-tab-strip'
