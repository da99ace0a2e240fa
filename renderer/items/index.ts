export { itemFolderActions } from './actions/item-folder-actions'
export { itemPlaceActions } from './actions/place-actions'
export { refuseIfBodyOverCap } from './body-cap'
export { createOperations, type RequestOptions, useCreateItem } from './create/create-item'
export { consumeEditorFocus, requestEditorFocus } from './create/create-target'
export { deleteConfirmText } from './delete-texts'
export { duplicateItem } from './duplicate-item'
export {
  classifyIngest,
  classifyIngestPreview,
  type LargeFilePlan,
  operationFileKind,
  planLargeFileOperation,
} from './files/file-ingest'
export {
  formatFileSize,
  imageMimeForName,
  subscribeItemFilesChanged,
} from './files/item-files'
export { openItemSidebarAttrs } from './item-marks'
export { ICONS, PAGE_FORMAT_SIGN, PAGE_ICON, pageFormatOfViewMode } from './item-signs'
export { boardLocation } from './move/board-location'
export { FolderMoveDialog } from './move/folder-move-dialog'
export { MoveTargetDialog } from './move/move-target-dialog'
export {
  buildItemFolderMoveTargetOptions,
  buildItemMoveTargetOptions,
  buildProjectMoveTargetOptions,
  type MoveTargetOption,
  resolveItemMovePayload,
} from './move/move-targets'
export { moveToTree } from './move/move-to-tree'
export { usePlaces } from './move/use-places'
export { type DeleteTarget, usePageActionsStore } from './page-actions-store'
export { peekPendingAnchorReveal, usePendingRevealStore } from './pending-reveal-store'
export { ensureItemBody, peekItemBody, subscribeItemBodyCache } from './store/item-body-cache'
export { itemById } from './store/item-list'
export { isOutdatedItem, useItemsStore } from './store/items-store'
export { useRecentStore } from './store/recent-store'
export { useSpaceItems } from './store/space-items'
export { type DeleteConfirmTarget, deleteTargetKind } from './trash'
export { itemOperations } from './use-items'
