/*
 * Takes items off the calendar, either by clearing their date or by putting them on the board
 * without one. Writes run inside `whileEventsMove` and wait their turn in `enqueueScheduleWrite`;
 * a toast with an undo follows when they succeed. `runUnschedule` and its undo share `busy`, while
 * `moveToBoard` is guarded by the board's own begin and end calls.
 */
import type { ScheduleSnapshot } from '../../../shared/channels/calendar'
import type { Item } from '../../../shared/records'
import { resolveTrayDropAction } from '../../../shared/schedule/calendar-slots'
import {
  hasSchedule,
  schedulePatchIsNoop,
  scheduleSnapshotOf,
} from '../../../shared/schedule/schedule'
import { claimScheduleUndoToast, enqueueScheduleWrite, releaseScheduleUndoToast } from '../../board'
import {
  beginBoardLocationOp,
  boardLocationFeedback,
  captureBoardLocationSnapshot,
  endBoardLocationOp,
  itemById,
  itemOperations,
  useItemsStore,
} from '../../items'
import { projectDoneColumns } from '../../projects'
import { flushBeforeItemChange, useAppStore } from '../../shell'
import { invoke, localizeIpcError, translateCached as t, undoBy, useToastStore } from '../../ui'
import { whileEventsMove } from '../calendar-events'

// Items that leave the calendar: they lose their date, and come to the board if they aren't there.

const { push } = useToastStore.getState()
const busy = new Set<string>()

export async function runUnschedule(itemId: string): Promise<void> {
  await once(itemId, async () => {
    try {
      const { item, prior } = await whileEventsMove(() =>
        enqueueScheduleWrite(async () => {
          // Pending edits are flushed first, and within the queued write, so that no other queued
          // write comes between the flush and the request.
          await flushBeforeItemChange()
          const answer = await invoke('calendar:unschedule', { id: itemId })
          useItemsStore.getState().updateLocal(answer.item)
          return answer
        }),
      )
      const toastId = push(t('calendar.unscheduled'), 'info', {
        actions: [undoBy(() => void undo(item, prior))],
        // Claim and release both name this toast as well as the item, so the release says which
        // toast has gone.
        onDismiss: () => releaseScheduleUndoToast(itemId, toastId),
      })
      claimScheduleUndoToast(itemId, toastId)
    } catch (error) {
      push(localizeIpcError(error, t('calendar.unscheduleFailed')), 'error')
    }
  })
}

async function undo(moved: Item, prior: ScheduleSnapshot): Promise<void> {
  await once(moved.id, async () => {
    try {
      // `prior` is the schedule to return to and `moved` the item as the unscheduling left it. The
      // item that comes back is compared with `prior` to see whether the date was really restored.
      const item = await whileEventsMove(() =>
        enqueueScheduleWrite(() => itemOperations.takeBack(prior, moved)),
      )
      // A date that was given elsewhere since stays.
      if (!schedulePatchIsNoop(prior, item)) push(t('calendar.toBoardStale'), 'info')
    } catch {
      push(t('calendar.unscheduleUndoFailed'), 'warn')
    }
  })
}

async function once(itemId: string, run: () => Promise<void>): Promise<void> {
  // A second call for the same item is dropped without a message, as when undo is clicked twice.
  if (busy.has(itemId)) return
  busy.add(itemId)
  try {
    await run()
  } finally {
    busy.delete(itemId)
  }
}

export type LeaveAction = ReturnType<typeof resolveTrayDropAction>

// What a drop beside the grid does with the item. Null: it can't leave this way.
export function resolveLeaveAction(itemId: string): LeaveAction {
  const item = itemById(useItemsStore.getState().items, itemId)
  return item ? resolveTrayDropAction(item, doneColumnOf(item.project_id)) : null
}

export function doneColumnOf(projectId: string): string {
  return projectDoneColumns(useAppStore.getState())(projectId)
}

export async function moveToBoard(itemId: string): Promise<void> {
  const item = itemById(useItemsStore.getState().items, itemId)
  // Asked again at the time of the move, since the item may have changed after the drop was
  // offered.
  if (!item || resolveLeaveAction(itemId) !== 'to-board') {
    push(t('calendar.toBoardStale'), 'info')
    return
  }
  // Stays outside the `try`: otherwise the `finally` would end an operation that another call had
  // begun.
  if (!beginBoardLocationOp(itemId)) return
  try {
    // Both snapshots come from the item as it was before the write, and the undo needs both: the
    // place and the date.
    const place = captureBoardLocationSnapshot(item)
    const schedule = scheduleSnapshotOf(item)
    const moved = await whileEventsMove(() =>
      enqueueScheduleWrite(() =>
        itemOperations.setItemOnBoard(itemId, true, { clearSchedule: true }),
      ),
    )
    if (!moved.on_board || hasSchedule(moved)) return
    const message = boardLocationFeedback.buildMovedToBoardMessage(moved)
    push(`${message} · ${t('calendar.dateCleared')}`, 'info', {
      actions: [boardLocationFeedback.undoAction(moved, place, schedule)],
    })
  } catch {
    // `setItemOnBoard` has told the user.
  } finally {
    endBoardLocationOp(itemId)
  }
}
