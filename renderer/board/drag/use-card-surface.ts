/*
 * Registers the cards of board and list as a drag surface, and carries out what is dropped. A hit
 * test gives a place, `commit` turns it into new ranks or columns by way of
 * `computeBoardDragCommit`, and `reorderCards` applies them. A page from the tree goes another
 * way: `moveToBoard` writes the item itself and offers an undo in a toast. The selection is read
 * from its store at each use, so `commit` and the hit test go by what is chosen at that moment.
 */
import { useEffect } from 'react'
import { boardRankAfterLast } from '../../../shared/board/order-keys'
import { registerDragSurface } from '../../dnd'
import {
  beginBoardLocationOp,
  boardLocationFeedback,
  captureBoardLocationSnapshot,
  endBoardLocationOp,
  itemById,
  itemOperations,
  tellOfSeries,
  useItemsStore,
} from '../../items'
import { localizeIpcError, passUndo, translateCached as t, useToastStore } from '../../ui'
import { boardCommands, useBoardStore } from '../board-store'
import { type BoardView, loadListSort } from '../board-ui-state'
import { reorderCards, saveCardOrder } from '../card-order'
import { CardLook } from '../columns/board-columns'
import { notifyIfHiddenByFilter } from '../create-card'
import { shouldMultiDragCard } from '../model/card-selection'
import { type BoardViewModel, useBoard } from '../use-board-view-model'
import { cancelPan } from '../use-drag-scroll'
import { computeBoardDragCommit } from './board-drag-commit'
import { cardPlaceAt } from './board-hits'
import { cardSurface } from './board-surface'
import type { MoveToBoard } from './drop-intents'

const toast = useToastStore.getState().push

// The cards of board and list as something that is dragged.
export function useCardSurface(view: BoardView): void {
  const board = useBoard()
  // Registers anew when the board or the view changes, as the callbacks hold on to both. What
  // `registerDragSurface` returns serves as the cleanup of the effect.
  useEffect(() => {
    const selected = () => useBoardStore.getState().selection.ids
    return registerDragSurface(
      cardSurface({
        Card: CardLook,
        getItem: id => board.boardTasks.find(item => item.id === id),
        getProjectColor: id => board.projectById.get(id)?.color,
        isLastColumn: id => id === board.doneColumnId,
        selectedIds: selected,
        onPress: cancelPan,
        hitTest(source, point) {
          // All cards that travel along are left out when places are counted. Otherwise an index
          // would include cards that are about to leave their places.
          const ids = shouldMultiDragCard(source.id, selected()) ? selected() : new Set([source.id])
          return cardPlaceAt(source, point, ids, board.columnIds)
        },
        // The sort order is asked for at the drop and for the list alone; the board keeps its own
        // order even if the list of the same scope is sorted.
        reorder: drop => commit(board, drop, view === 'list' && isListSorted(board)),
        moveToBoard: intent => void moveToBoard(intent),
      }),
    )
  }, [board, view])
}

function isListSorted({ boardScopeKey }: BoardViewModel): boolean {
  return loadListSort(boardScopeKey) !== null
}

type Drop = Parameters<Parameters<typeof cardSurface>[0]['reorder']>[0]

// A sorted list has no places of its own: cards go behind the others of another column.
function commit(board: BoardViewModel, drop: Drop, isSorted: boolean): void {
  // Within its own column a sorted list has nothing to change, since the sort decides where the
  // row stands. Zones are compared as drawn, before `columnOf` replaces the source.
  if (isSorted && drop.hoveredZoneId === drop.source.zoneId) return
  const { ids: selectedIds } = useBoardStore.getState().selection
  const isGroup = shouldMultiDragCard(drop.source.id, selectedIds)
  try {
    // Here the drop gets the real column of the card and, in a sorted list, an index beyond any
    // row, which stands for the end of the column.
    const result = computeBoardDragCommit({
      ...drop,
      source: { ...drop.source, zoneId: columnOf(board, drop.source) },
      ...(isSorted && { insertIndex: Number.MAX_SAFE_INTEGER }),
      items: board.boardTasks,
      columnIds: board.columnIds,
      selectedIds,
      // The cards as they are shown. The index of the drop was counted on what is on the screen,
      // while `items` holds all cards of the board.
      shownIds: id => board.getColumnTasks(id).map(item => item.id),
    })
    if (result.kind === 'noop') return
    const dragged = isGroup ? selectedIds : new Set([drop.source.id])
    // Repeating tasks among the dragged ones, taken from the cards as they were before the new
    // order is applied.
    const series = board.boardTasks.filter(item => dragged.has(item.id) && item.recurrence)
    passUndo()
    reorderCards(result.updates, dragged)
    // `tellOfSeries` waits until the order is saved, so it isn't called when saving is rejected.
    if (series.length > 0) void saveCardOrder().then(() => tellOfSeries(series))
    // Cards that were only reordered, or moved alone, leave the selection as it is.
    if (result.kind === 'multi-status') boardCommands.clearSelection()
  } catch (error) {
    console.error('Не удалось сохранить порядок задач:', error)
    toast(t('board.reorderFailed'), 'warn')
  }
}

// A card whose column was removed is only drawn in the first one.
function columnOf(
  { boardTasks, columnIds }: BoardViewModel,
  { id, zoneId }: Drop['source'],
): string {
  const status = boardTasks.find(card => card.id === id)?.status ?? zoneId
  return columnIds.includes(status) ? zoneId : status
}

// A page of the tree becomes the last card of a column.
async function moveToBoard({ itemId, columnId }: MoveToBoard): Promise<void> {
  const { items } = useItemsStore.getState()
  const item = itemById(items, itemId)
  // `beginBoardLocationOp` stands last, so an item that is turned down before it never starts an
  // operation that nobody would end. If it answers false, nothing is written.
  if (!item || item.on_board || !beginBoardLocationOp(itemId)) return
  const { buildMovedToBoardMessage, undoAction } = boardLocationFeedback
  try {
    // Taken before the update, as the undo needs the place that the item had until now.
    const snapshot = captureBoardLocationSnapshot(item)
    // Flag, column and rank go in one write, so the page doesn't appear on the board without its
    // column.
    const updated = await itemOperations.updateItem(itemId, {
      on_board: true,
      status: columnId,
      board_rank: boardRankAfterLast(items, item.project_id, columnId),
    })
    toast(buildMovedToBoardMessage(updated), 'info', { actions: [undoAction(updated, snapshot)] })
    // Comes after the toast about the move, and goes by the item as it was saved.
    notifyIfHiddenByFilter(updated)
  } catch (error) {
    toast(localizeIpcError(error, t('item.boardUpdateFailed')), 'error')
  } finally {
    // Ends the operation after a failure too; otherwise the item would stay marked as being moved.
    endBoardLocationOp(itemId)
  }
}
