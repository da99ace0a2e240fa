/*
 * Clears the card selection on a press beside the cards or on Escape. Where a press could also
 * start pushing the board, the decision waits in `pending` until the pointer is released;
 * elsewhere it falls at once. Both this and the pan measure by the same threshold, so one press
 * does not do both.
 */
import { useEffect } from 'react'
import { isInsideFloatingPopover } from '../ui'
import { useBoardQuestion } from './board-questions'
import { boardCommands } from './board-store'
import { isBoardPanCandidate, PAN_THRESHOLD_PX } from './use-drag-scroll'

// A press beside the cards, or Escape, gives up what is selected. A press that pushes the board
// aside does not.
export function useSelectionClearing(): void {
  useEffect(() => {
    const listening = new AbortController()
    const { signal } = listening
    let pending: { pointerId: number; x: number } | null = null

    function onDown({ target, button, pointerId, clientX: x }: PointerEvent) {
      // A new press replaces whatever an earlier one left undecided.
      pending = null
      if (useBoardQuestion.getState().question || !shouldClearBoardSelection(target)) return
      // Another button, or a place that cannot be pushed, has no pan to wait for.
      if (button === 0 && isBoardPanCandidate(target)) pending = { pointerId, x }
      else boardCommands.clearSelection()
    }

    function onMove({ pointerId, clientX }: PointerEvent) {
      const isOwn = pending?.pointerId === pointerId
      // Only sideways travel counts, as the board moves only that way. Pressed at x 100, 104 still
      // clears on release and 105 does not.
      if (isOwn && Math.abs(clientX - (pending?.x ?? 0)) >= PAN_THRESHOLD_PX) pending = null
    }

    function onUp({ pointerId, type }: PointerEvent) {
      if (pending?.pointerId !== pointerId) return
      pending = null
      // A pointercancel arrives here too; it drops the pending press but keeps the selection.
      if (type === 'pointerup') boardCommands.clearSelection()
    }

    function onKey({ key, target }: KeyboardEvent) {
      // Escape pressed within a popover or dialog concerns that one and leaves the selection
      // alone.
      const isElsewhere =
        isInsideFloatingPopover(target) ||
        (target instanceof Element && target.closest('[role=dialog]') !== null)
      if (key === 'Escape' && !isElsewhere) boardCommands.clearSelection()
    }

    document.addEventListener('pointerdown', onDown, { signal })
    window.addEventListener('pointermove', onMove, { signal })
    window.addEventListener('pointerup', onUp, { signal })
    window.addEventListener('pointercancel', onUp, { signal })
    window.addEventListener('keydown', onKey, { signal })
    return () => listening.abort()
  }, [])
}

const KEEPS_SELECTION =
  '[role=dialog], [data-board-item-menu], [data-kanban-selection-toolbar], [data-task-list-group], [data-task-list-header]'

function shouldClearBoardSelection(target: EventTarget | null): boolean {
  if (!(target instanceof Element)) return false
  if (isInsideFloatingPopover(target) || target.closest(KEEPS_SELECTION)) return false
  const column = target.closest('.kanban-column')
  // Within a column the target itself must be one of the bare surfaces. `matches` ignores
  // ancestors, so a press on a card or header keeps the selection.
  return (
    !column ||
    target.matches('.kanban-column, .kanban-column-body, .kanban-droppable, .kanban-card-list')
  )
}
