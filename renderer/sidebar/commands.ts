/*
 * Gathers what other areas take from the sidebar under one import, mostly passed on from items,
 * projects and the workspace. Loading it also has an effect: it fills the shared sidebarParts
 * object, through which code can reach these parts without importing this module. They are
 * therefore there only after this module has run.
 */
import { boardLocation, duplicateItem, FolderMoveDialog } from '../items'
import { navigateToProjectHome } from '../workspace'
import { SidebarMoveDialog } from './menu/sidebar-move-dialog'
import { sidebarParts } from './sidebar-parts'
import { SpaceSwitcher } from './space-switcher'

// What stands around the tree: dialogs, menus, and the commands that other areas share.

export {
  duplicateItem,
  itemFolderOperations,
  MoveTargetDialog,
  type MoveTargetDialogProps,
  type MoveToTreeInput,
  moveToTree,
  useDuplicateItem,
  useItemFolders,
  useMoveToTree,
} from '../items'
export * from '../items/item-actions'
export * from '../items/item-links'
export * from '../items/move/board-location'
export * from '../items/move/move-targets'
export {
  CustomColorSwatch,
  type CustomColorSwatchProps,
  DeleteSpaceDialog,
  type DeleteSpaceDialogProps,
  ProjectColorPicker,
  type ProjectColorPickerProps,
  ProjectDialogs,
  ProjectModal,
  type ProjectModalProps,
  ProjectPickerHost,
  ProjectPickerList,
  ProjectPickerPanel,
  spaceOperations,
  useSpaces,
} from '../projects'
export * from '../projects/picker/project-picker-rows'
export { IconGroupSection, IconPicker, type IconPickerProps } from '../ui'
export { navigateToProjectHome } from '../workspace'
export { SidebarOverlays } from './sidebar-overlays'
export { SpaceSwitcher, type SpaceSwitcherProps } from './space-switcher'

// Writes into the existing object, so everyone who imported it sees the parts; a value copied out
// of it earlier stays as it was. The satisfies check makes the compiler refuse a part of the wrong
// type.
Object.assign(sidebarParts, {
  SpaceSwitcher,
  FolderMoveDialog,
  MoveTargetDialogHost: SidebarMoveDialog,
  openProjectHome: navigateToProjectHome,
  duplicateItem,
  moveToBoard: boardLocation.moveToBoard,
} satisfies typeof sidebarParts)
