import { registerArea } from '../chrome'

// Before the first frame: from here on top bar and hotkeys show and hide the tree.
registerArea({ id: 'sidebar' })

export * from './commands'
export { DynamicIcon, type DynamicIconProps } from './dynamic-icon'
export { InlineRename, type InlineRenameProps } from './inline-rename'
export { type ContextMenuEntry, collapseMenuSeparators, joinMenuGroups } from './menu-rows'
export {
  RENAME_MAX_LENGTH,
  type RenameResult,
  renameErrorText,
  validateRename,
  validateRenameWithMaxLength,
} from './rename-rules'
export { Sidebar } from './sidebar'
export * from './sidebar-types'
