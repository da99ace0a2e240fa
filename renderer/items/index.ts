export { itemFolderActions } from './actions/item-folder-actions'
export { createTaskInSight, itemPlaceActions } from './actions/place-actions'
export { pushBodyOverCapToast, refuseIfBodyOverCap } from './body-cap'
export { isCreatingFree } from './create/create-commands'
export { createOperations, type RequestOptions, useCreateItem } from './create/create-item'
export {
  consumeEditorFocus,
  requestEditorFocus,
} from './create/create-target'
export {
  boardDeleteConfirmText,
  calendarDeleteConfirmText,
  deleteConfirmText,
} from './delete-texts'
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
export {
  buildAddLabelPatches,
  buildItemActionMenu,
  buildPriorityPatch,
  buildRemoveLabelPatches,
  type ItemActionFacts,
  type ItemActionId,
  isItemActionId,
  itemClusterActions,
  resolveCalendarClickAction,
} from './item-actions'
export { copyItemLink, copyLinkAddress } from './item-links'
export {
  BOARD_ITEM_ID_ATTR,
  boardItemAttrs,
  openItemSidebarAttrs,
  resolveBoardItemIdAtTarget,
} from './item-marks'
export {
  ICONS,
  PAGE_FORMAT_SIGN,
  PAGE_ICON,
  pageFormatOfViewMode,
  TYPE_ICONS,
} from './item-signs'
export {
  beginBoardLocationOp,
  boardLocation,
  boardLocationFeedback,
  captureBoardLocationSnapshot,
  endBoardLocationOp,
} from './move/board-location'
export { FolderMoveDialog } from './move/folder-move-dialog'
export { useMoveDialogStore } from './move/move-dialog-store'
export { MoveTargetDialog } from './move/move-target-dialog'
export {
  buildCalendarTreeMoveTargets,
  buildItemFolderMoveTargetOptions,
  buildItemMoveTargetOptions,
  buildMoveTargetLabelMap,
  buildProjectMoveTargetOptions,
  hasEnabledMoveTargets,
  itemTargetKey,
  type MoveTargetOption,
  resolveItemMovePayload,
} from './move/move-targets'
export { moveToTree } from './move/move-to-tree'
export { currentPlaces, usePlaces } from './move/use-places'
export { type DeleteTarget, usePageActionsStore } from './page-actions-store'
export { peekPendingAnchorReveal, usePendingRevealStore } from './pending-reveal-store'
export { tellOfSeries } from './series-steps'
export { getStatusIconName } from './status-icon'
export { ensureItemBody, peekItemBody, subscribeItemBodyCache } from './store/item-body-cache'
export { faceOf, isListed, itemById, whatDiffers } from './store/item-list'
export { suppressItemsRefresh } from './store/items-refresh'
export { isOutdatedItem, useItemsStore } from './store/items-store'
export { readItems } from './store/read-items'
export { useRecentStore } from './store/recent-store'
export { useBoardItems, useItemsWhere } from './store/use-items-where'
export { type DeleteConfirmTarget, deleteTargetKind } from './trash'
export { itemOperations } from './use-items'
export { useWhenItemGoes } from './use-when-item-goes'
