/*
 * Shows the dialog for moving an item into the tree while the dialog store holds a request, and
 * hands the confirmed place to `moveToTree`. The request says where the item is now and whether it
 * has a date, a repetition or a place on the board. From that come the targets, the notice and
 * whether the schedule is cleared.
 */
import { useMemo } from 'react'
import { useT } from '../../ui'
import { type MoveDialogRequest, useMoveDialogStore } from './move-dialog-store'
import { MoveTargetDialog } from './move-target-dialog'
import { buildCalendarTreeMoveTargets } from './move-targets'
import { useMoveToTree } from './move-to-tree'
import { usePlaces } from './use-places'

// Takes items of board and calendar to a place in the tree, when one of them asks for it.
export function MoveToTreeDialogHost() {
  const request = useMoveDialogStore(state => state.request)
  // The key gives each item a dialog of its own, so no state goes over from one item to the next.
  return request && <RequestDialog key={request.itemId} request={request} />
}

function RequestDialog({ request }: { request: MoveDialogRequest }) {
  const t = useT()
  const places = usePlaces()
  const { moveToTree } = useMoveToTree()
  const { close } = useMoveDialogStore.getState()
  const { hasSchedule, onBoard, recurring } = request
  const options = useMemo(
    () =>
      buildCalendarTreeMoveTargets({
        ...places,
        currentProjectId: request.projectId,
        currentFolderId: request.folderId,
        onBoard: request.onBoard,
      }),
    [places, request],
  )
  const effects = [
    onBoard && t('moveToTree.willLeaveBoard'),
    hasSchedule && t('moveToTree.willClearDate'),
    recurring && t('moveToTree.willClearRecurrence'),
  ]

  return (
    <MoveTargetDialog
      open
      title={t('moveToTree.title')}
      currentTip={t('moveDialog.currentItem')}
      notice={effects.filter(Boolean).join(' · ')}
      options={options}
      onClose={close}
      onConfirm={({ projectId = request.projectId, folderId }) => {
        // Closes without waiting for the move: `moveToTree` catches its own failures and shows
        // them as a toast.
        close()
        void moveToTree({
          itemId: request.itemId,
          projectId,
          folderId,
          clearSchedule: hasSchedule || recurring,
        })
      }}
    />
  )
}
