import { boardLocation } from './board-location'
import { duplicateItem } from './duplicate-item'
import { FolderMoveDialog } from './folder-move-dialog'
import { navigateToProjectHome } from './project-home'
import { SidebarMoveDialog } from './sidebar-move-dialog'
import { sidebarParts } from './sidebar-parts'
import { SpaceSwitcher } from './space-switcher'

// What stands around the tree: dialogs, menus, and the commands that other areas share.

export * from './board-location'
export { DeleteSpaceDialog, type DeleteSpaceDialogProps } from './delete-space-dialog'
export { duplicateItem, useDuplicateItem } from './duplicate-item'
export { IconGroupSection, IconPicker, type IconPickerProps } from './icon-picker'
export * from './item-actions'
export * from './item-links'
export { MoveTargetDialog, type MoveTargetDialogProps } from './move-target-dialog'
export * from './move-targets'
export { type MoveToTreeInput, moveToTree, useMoveToTree } from './move-to-tree'
export {
  CustomColorSwatch,
  type CustomColorSwatchProps,
  ProjectColorPicker,
  type ProjectColorPickerProps,
} from './project-color-picker'
export { ProjectDialogs } from './project-dialogs'
export { navigateToProjectHome } from './project-home'
export { ProjectModal, type ProjectModalProps } from './project-modal'
export { ProjectPickerHost, ProjectPickerList, ProjectPickerPanel } from './project-picker'
export * from './project-picker-rows'
export { SidebarOverlays } from './sidebar-overlays'
export { SpaceSwitcher, type SpaceSwitcherProps } from './space-switcher'
export { itemFolderOperations, useItemFolders } from './use-item-folders'
export { spaceOperations, useSpaces } from './use-spaces'

Object.assign(sidebarParts, {
  SpaceSwitcher,
  FolderMoveDialog,
  MoveTargetDialogHost: SidebarMoveDialog,
  openProjectHome: navigateToProjectHome,
  duplicateItem,
  moveToBoard: boardLocation.moveToBoard,
} satisfies typeof sidebarParts)
