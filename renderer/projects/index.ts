export { folderActions } from './actions/folder-actions'
export { leaveProjects, projectActions, useProjectDialogs } from './actions/project-actions'
export { warnOnFailure } from './actions/warn-on-failure'
export { hasDemoCorpus } from './demo-projects'
export { ProjectColorPicker } from './dialogs/project-color-picker'
export { ProjectModal } from './dialogs/project-modal'
export { type ColumnSources, projectDoneColumns, useProjectDoneColumn } from './done-column'
export { ensureFallbackProject } from './fallback-project'
export { itemHasAnyLabel, paletteHasLabel, pickNextLabelColor } from './labels/labels'
export {
  buildEffectiveLabelPalette,
  collectTaskLabelFilters,
  mergeProjectPalettes,
} from './labels/palettes'
export {
  isValidLastItem,
  pickDefaultProject,
  pickLastItem,
  pickStartupProject,
  resolveStartupDraftAction,
  useLastUsedStore,
} from './last-used-store'
export { usePickerStore } from './picker/picker-store'
export { ProjectBullet } from './project-bullet'
export { activeProjects, findProject, useProjectsStore } from './projects-store'
export { useRemapConfirm } from './remap-confirm'
export { describeCreateButton, describeScope } from './scope-labels'
export {
  type ActiveSpace,
  isSpace,
  selectSpace,
  typeOnInSpace,
  useActiveSpace,
} from './spaces/active-space'
export { localizedDefaultSpaceName, spaceMemoryKey } from './spaces/default-space'
export { DeleteSpaceDialog } from './spaces/delete-space-dialog'
export { useProjectNames } from './spaces/project-names'
export { spaceIdOfScope } from './spaces/space-selection'
export { useSpaces } from './spaces/use-spaces'
export {
  buildFolderTree,
  buildItemFolderPath,
  buildItemFolderTree,
  type Crumb,
  collectFolderDescendantIds,
  compareFolders,
  compareNames,
  type FolderMoveOption,
  type FolderNode,
  type FolderRecord,
  folderChain,
  folderCurrentParentId,
  folderMoveMenuTargets,
  type ItemFolderNode,
  isInvalidFolderMoveParent,
  itemFolderSiblingIds,
  workspaceFolderSiblingIds,
} from './tree/folder-tree'
export { projectEntries, type SidebarEntry } from './tree/sidebar-entry'
export { findTreeRow } from './tree/tree-lists'
export { orderAround, orderWithReturned, type SidebarOrder } from './tree/tree-places'
export { NO_FOLDERS, useAtRefresh, useTreeStore, workspaceFolders } from './tree/tree-store'
export { projectOperations } from './use-projects'
