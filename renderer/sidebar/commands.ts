// What stands around the tree: dialogs, menus, and the commands that other areas share.
export { DeleteSpaceDialog, type DeleteSpaceDialogProps } from './delete-space-dialog'
export {
  CustomColorSwatch,
  type CustomColorSwatchProps,
  ProjectColorPicker,
  type ProjectColorPickerProps,
} from './project-color-picker'
export { ProjectDialogs } from './project-dialogs'
export { ProjectModal, type ProjectModalProps } from './project-modal'
export { SpaceSwitcher, type SpaceSwitcherProps } from './space-switcher'
export { spaceOperations, useSpaces } from './use-spaces'
