export { BoardQuestions } from './board-questions'
export { ItemMenu, runBoardItemAction } from './menu/item-menu'
export {
  claimScheduleUndoToast,
  enqueueScheduleWrite,
  releaseScheduleUndoToast,
} from './quick-schedule'
export { useCardFocus } from './use-card-focus'
