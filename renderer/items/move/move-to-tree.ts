/*
 * Moves an item into the tree through the backend, puts the stored answer into the item list and
 * the tabs, and offers an undo by the token that came with it. Until it ends, a move holds a claim
 * on its item, so a second one for the same item is turned away.
 */
import type { Item } from '../../../shared/records'
import { flushBeforeItemChange, workspacePorts } from '../../shell'
import { invoke, localizeIpcError, translateCached as t, undoBy, useToastStore } from '../../ui'
import { useItemsStore } from '../store/items-store'
import { beginBoardLocationOp, boardLocationFeedback, endBoardLocationOp } from './board-location'

export interface MoveToTreeInput {
  itemId: string
  projectId: string
  folderId?: string | null
  // Date and repetition go.
  clearSchedule?: boolean
  // Refused when the item repeats by now.
  requireNoRecurrence?: boolean
}

// Takes an item from board or calendar to a place in the tree. False: it didn't move. The
// user was told why, unless another move of the item is still running.
export async function moveToTree(input: MoveToTreeInput): Promise<boolean> {
  const { itemId, projectId, folderId = null, clearSchedule, requireNoRecurrence } = input
  // Stands before the `try`: a refused call must not reach `finally`, which would end the claim of
  // the move still running.
  if (!beginBoardLocationOp(itemId)) return false
  try {
    // If this fails, the move isn't sent, and the user gets the error toast below.
    await flushBeforeItemChange()
    const { item, undoToken, effects } = await invoke('items:move-to-tree', {
      id: itemId,
      project_id: projectId,
      folder_id: folderId,
      ...(clearSchedule && { clear_schedule: true }),
      ...(requireNoRecurrence && { require_no_recurrence: true }),
    })
    showMoved(item)
    const place = await boardLocationFeedback.buildReturnedToTreeMessage(
      item,
      effects.leftBoard ? 'location.returnedToTree' : 'location.movedToTree',
    )
    // Goes by the effects that the backend reports, not by `clearSchedule`: asking to clear an
    // item without a date adds nothing to the message.
    const cleared = [
      effects.clearedSchedule && t('location.effectScheduleCleared'),
      effects.clearedRecurrence && t('location.effectRecurrenceCleared'),
    ]
    const message = [place, cleared.filter(Boolean).join(', ')].filter(Boolean).join(' · ')
    toast(message, 'info', { actions: [undoBy(() => void undoMoveToTree(undoToken))] })
    return true
  } catch (error) {
    toast(localizeIpcError(error, t('item.boardUpdateFailed')), 'error')
    return false
  } finally {
    endBoardLocationOp(itemId)
  }
}

/**
 * One object for the whole module, so what the hook returns keeps its identity between renders.
 */
const operations = { moveToTree }

export function useMoveToTree() {
  return operations
}

const toast = useToastStore.getState().push

async function undoMoveToTree(token: string): Promise<void> {
  try {
    const { item, slugChanged } = await invoke('items:undo-move-to-tree', { token })
    showMoved(item)
    if (slugChanged) toast(t('location.undoSlugChanged'), 'info')
  } catch (error) {
    toast(localizeIpcError(error, t('location.undoFailed')), 'warn')
  }
}

/**
 * Move and undo both end here. The tab follows the project in the backend's answer.
 */
function showMoved(item: Item): void {
  useItemsStore.getState().updateLocal(item)
  workspacePorts.moveTabToProject(item.id, item.project_id)
}
