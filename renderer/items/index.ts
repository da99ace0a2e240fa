export { MAX_EDIT_TEXT_BYTES, refuseIfBodyOverCap } from './body-cap'
export {
  type CreateOptions,
  createOperations,
  type RequestOptions,
  useCreateItem,
} from './create/create-item'
export {
  activeProjects,
  consumeEditorFocus,
  fallbackProjects,
  fallbackSlotKey,
  pickSpaceQuickAddProjectId,
  requestEditorFocus,
  resolveCreateProjectFolderId,
} from './create/create-target'
export { deleteConfirmTargetFromTree, deleteConfirmText } from './delete-texts'
export { duplicateItem, useDuplicateItem } from './duplicate-item'
export { classifyIngest } from './files/file-ingest'
export { emitItemFilesChanged, formatFileSize, imageMimeForName } from './files/item-files'
export {
  ICONS,
  PAGE_FORMAT_SIGN,
  PAGE_ICON,
  ProjectBullet,
  pageFormatOfViewMode,
} from './item-signs'
export { boardLocation } from './move/board-location'
export { FolderMoveDialog } from './move/folder-move-dialog'
export { MoveTargetDialog, type MoveTargetDialogProps } from './move/move-target-dialog'
export {
  buildItemFolderMoveTargetOptions,
  buildItemMoveTargetOptions,
  buildProjectMoveTargetOptions,
  type MoveTargetOption,
  resolveItemMovePayload,
} from './move/move-targets'
export { type MoveToTreeInput, moveToTree, useMoveToTree } from './move/move-to-tree'
export { MoveToTreeDialogHost } from './move/move-to-tree-host'
export { type DeleteTarget, usePageActionsStore } from './page-actions-store'
export { peekPendingAnchorReveal, usePendingRevealStore } from './pending-reveal-store'
export { ensureItemBody, peekItemBody, subscribeItemBodyCache } from './store/item-body-cache'
export { itemById } from './store/item-list'
export { cancelDeferredItemsRefresh, refreshItemsOrDefer } from './store/items-refresh'
export { isOutdatedItem, useItemsStore } from './store/items-store'
export { type DeleteConfirmTarget, deleteTargetKind } from './trash'
export { itemFolderOperations, useItemFolders } from './use-item-folders'
export { itemOperations } from './use-items'
