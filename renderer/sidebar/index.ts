export { Sidebar } from './sidebar'
export { SidebarOverlays } from './sidebar-overlays'
export type {
  FolderMoveOption,
  SidebarDragAction,
  SidebarDropResolution,
  SidebarEntry,
} from './sidebar-types'
export {
  compareFolders,
  type FolderRecord,
  folderCurrentParentId,
  folderMoveMenuTargets,
} from './tree/tree-model'
