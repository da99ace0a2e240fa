/*
 * Moves an item between the tree and the board and pushes a toast that names the new place and
 * carries an undo action. A move claims the item's id, takes a snapshot of the old place, asks the
 * backend, and builds the message from the record that comes back. The undo claims the same id
 * again and sends the snapshot as a patch. The claims lie in one set at module level, so a move
 * and an undo of the same item can't overlap, while different items move independently.
 */
import { kanbanColumnLabel } from '../../../shared/board/column-labels'
import type { PayloadOf } from '../../../shared/channels/channel'
import type { itemChannels } from '../../../shared/channels/items'
import type { Item } from '../../../shared/records'
import { findProject } from '../../projects'
import { useAppStore } from '../../shell'
import { type ToastAction, translateCached as t, undoBy, useToastStore } from '../../ui'
import { itemFolderOperations } from '../use-item-folders'
import { itemOperations } from '../use-items'

// An item lies either in the tree or on the board. These commands take it from one to the
// other and offer the way back.

type ItemPatch = Omit<PayloadOf<(typeof itemChannels)['items:update']>, 'id'>

// Where an item was before it moved.
export interface BoardLocationSnapshot {
  on_board: boolean
  status: string
  sidebar_folder_id: string | null
  /**
   * Missing, not null, when the item had none. The folder above is different: null is a real place
   * there, the root, and has to be sent back.
   */
  board_rank?: string
  sidebar_rank?: string
  sidebar_sort_order?: number
}

type PlacedItem = Pick<
  Item,
  'on_board' | 'status' | 'sidebar_folder_id' | 'board_rank' | 'sidebar_rank' | 'sidebar_sort_order'
>

export function captureBoardLocationSnapshot(item: PlacedItem): BoardLocationSnapshot {
  const { on_board, status, board_rank, sidebar_rank, sidebar_sort_order } = item
  // `!= null` lets zero through: a `sidebar_sort_order` of 0 is kept, while null or undefined
  // spreads `false`, which adds no key.
  return {
    on_board,
    status,
    sidebar_folder_id: item.sidebar_folder_id ?? null,
    ...(board_rank != null && { board_rank }),
    ...(sidebar_rank != null && { sidebar_rank }),
    ...(sidebar_sort_order != null && { sidebar_sort_order }),
  }
}

// A rank that the item didn't have isn't sent: the one given by the move stays.
function buildBoardLocationUndoPatch(snapshot: BoardLocationSnapshot): ItemPatch {
  return { ...snapshot }
}

const movingItems = new Set<string>()

// One change of an item's place at a time, whoever makes it. False: another one runs, and
// this one is dropped.
export function beginBoardLocationOp(itemId: string): boolean {
  // No await stands between the check and the add, so two calls in the same tick can't both get
  // the claim.
  if (movingItems.has(itemId)) return false
  movingItems.add(itemId)
  return true
}

/**
 * To be called only by the one whose `beginBoardLocationOp` returned true. Anyone else would
 * release a claim that is still in use.
 */
export function endBoardLocationOp(itemId: string): void {
  movingItems.delete(itemId)
}

export const boardLocationFeedback = {
  undoAction: (
    // As the move left it.
    moved: Item,
    snapshot: BoardLocationSnapshot,
    // What the move changed besides the place.
    extraPatch: ItemPatch = {},
  ): ToastAction =>
    undoBy(async () => {
      // Stands before the `try`: inside it, `finally` would release the claim of the operation
      // that is still running.
      if (!beginBoardLocationOp(moved.id)) return
      try {
        // `extraPatch` comes last and wins over the snapshot where both hold the same field.
        const patch = { ...buildBoardLocationUndoPatch(snapshot), ...extraPatch }
        // `moved` goes along to compare with: what another window has changed since the move keeps
        // its newer value.
        await itemOperations.takeBack(patch, moved)
      } catch {
        toast(t('location.undoFailed'), 'warn')
      } finally {
        endBoardLocationOp(moved.id)
      }
    }),

  buildMovedToBoardMessage(updated: Pick<Item, 'project_id' | 'status'>): string {
    const { columns } = useAppStore.getState().kanban
    // A status without a column leaves the column out, and the message ends with the project.
    const column = columns.find(({ id }) => id === updated.status)
    const place = [findProject(updated.project_id)?.name, column && kanbanColumnLabel(column, t)]
    return [t('location.movedToBoard'), ...place].filter(Boolean).join(' · ')
  },

  // Async because the folder's name has to be fetched; an item at the project's root skips that.
  // With project "Запуск" and folder "Черновики" the place reads "Запуск / Черновики", and the
  // prefix goes before it after a dot.
  async buildReturnedToTreeMessage(
    updated: Pick<Item, 'project_id' | 'sidebar_folder_id'>,
    prefixKey: 'location.returnedToTree' | 'location.movedToTree' = 'location.returnedToTree',
  ): Promise<string> {
    const { project_id, sidebar_folder_id } = updated
    const folder = sidebar_folder_id && (await itemFolderName(project_id, sidebar_folder_id))
    const place = [findProject(project_id)?.name, folder].filter(Boolean).join(' / ')
    return [t(prefixKey), place].filter(Boolean).join(' · ')
  },
}

export const boardLocation = {
  moveToBoard: (item: PlacedItem & Pick<Item, 'id'>) => moveItem(item, true),
  returnToTree: (item: PlacedItem & Pick<Item, 'id'>) => moveItem(item, false),
}

const toast = useToastStore.getState().push

async function moveItem(item: PlacedItem & Pick<Item, 'id'>, onBoard: boolean): Promise<void> {
  if (!beginBoardLocationOp(item.id)) return
  const { buildMovedToBoardMessage, buildReturnedToTreeMessage, undoAction } = boardLocationFeedback
  try {
    // Taken from the caller's item, which must therefore still describe the place before the move.
    const snapshot = captureBoardLocationSnapshot(item)
    const updated = await itemOperations.setItemOnBoard(item.id, onBoard)
    const message = onBoard
      ? buildMovedToBoardMessage(updated)
      : await buildReturnedToTreeMessage(updated)
    toast(message, 'info', { actions: [undoAction(updated, snapshot)] })
  } catch {
    // `setItemOnBoard` has told the user.
  } finally {
    endBoardLocationOp(item.id)
  }
}

async function itemFolderName(projectId: string, folderId: string): Promise<string | undefined> {
  // A list that can't be read costs only the folder's name. Without this catch the error would end
  // in `moveItem`, and a move that succeeded would show no toast and offer no undo.
  const folders = await itemFolderOperations.listItemFolders(projectId).catch(() => [])
  return folders.find(({ id }) => id === folderId)?.name
}
