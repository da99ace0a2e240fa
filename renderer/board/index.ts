export { BoardQuestions } from './board-questions'
export { bulkActions } from './bulk-actions'
export { ItemMenu, runBoardItemAction } from './menu/item-menu'
export { projectDoneColumns } from './model/scope-columns'
export {
  claimScheduleUndoToast,
  enqueueScheduleWrite,
  releaseScheduleUndoToast,
} from './quick-schedule'
