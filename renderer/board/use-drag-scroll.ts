/*
 * Scrolls the board sideways when an empty part of it is dragged, and by the wheel. A press is
 * only remembered at first; it becomes a pan once the pointer has travelled far enough, and ends
 * when the pointer is released, cancelled or stopped through cancelPan. The state lives inside the
 * effect, so a press or pan causes no render.
 */
import { useEffect, useRef } from 'react'
import { isBoardCardDragActive } from './drag/board-surface'

// An empty part of the board is grabbed to push the board sideways.

export const PAN_THRESHOLD_PX = 5
export const BOARD_SCROLL_CLASS = 'board-scroll'

const OWN_PRESSES =
  '.kanban-card, .kanban-column-header, button, a, input, select, textarea, [contenteditable=true]'

/**
 * `closest` starts at the target itself, so a press right on a button is refused as well as one on
 * an icon inside it.
 */
export function isBoardPanCandidate(target: EventTarget | null): boolean {
  return (
    target instanceof HTMLElement &&
    target.closest(`.${BOARD_SCROLL_CLASS}`) !== null &&
    target.closest(OWN_PRESSES) === null
  )
}

/**
 * A single slot for the module: it belongs to the board that was mounted last.
 */
let cancelRunningPan: (() => void) | null = null

// Called at every press that may become a drag.
export function cancelPan(): void {
  cancelRunningPan?.()
}

export function useDragScroll() {
  const ref = useRef<HTMLDivElement>(null)
  useEffect(() => {
    const board = ref.current
    if (!board) return
    const listening = new AbortController()
    const { signal } = listening
    let press: { pointerId: number; x: number; scrollLeft: number } | null = null
    let isPanning = false

    function end() {
      // The pointer is captured only once a pan has begun, and a press may end before that.
      if (press && board?.hasPointerCapture(press.pointerId)) {
        board.releasePointerCapture(press.pointerId)
      }
      board?.classList.remove('is-panning')
      press = null
      isPanning = false
    }

    function onDown({ button, target, pointerId, clientX: x }: PointerEvent) {
      if (button !== 0 || isBoardCardDragActive() || !isBoardPanCandidate(target)) return
      press = { pointerId, x, scrollLeft: board?.scrollLeft ?? 0 }
    }

    function onMove({ pointerId, clientX }: PointerEvent) {
      if (!board || press?.pointerId !== pointerId) return
      const travel = clientX - press.x
      if (!isPanning) {
        // Below the threshold nothing is captured, so a plain click still reaches its target.
        if (Math.abs(travel) < PAN_THRESHOLD_PX || isBoardCardDragActive()) return
        isPanning = true
        board.setPointerCapture(pointerId)
        board.classList.add('is-panning')
      }
      // Reckoned from the start of the press, not from the last move: pressed at x 300 with
      // scrollLeft 200, a pointer at 290 gives 210.
      board.scrollLeft = press.scrollLeft - travel
    }

    function onUp({ pointerId }: PointerEvent) {
      if (press?.pointerId === pointerId) end()
    }

    function onWheel(event: WheelEvent) {
      const delta = event.deltaX || (event.shiftKey ? event.deltaY : 0)
      // A plain vertical turn gives 0 and is left to the browser, so columns can still scroll up
      // and down.
      if (!board || delta === 0) return
      board.scrollLeft += delta
      event.preventDefault()
    }

    cancelRunningPan = end
    board.addEventListener('pointerdown', onDown, { signal })
    // React's own would be passive.
    board.addEventListener('wheel', onWheel, { signal, passive: false })
    // On the window, because before the capture the pointer may leave the board within the first
    // few pixels.
    window.addEventListener('pointermove', onMove, { signal })
    window.addEventListener('pointerup', onUp, { signal })
    window.addEventListener('pointercancel', onUp, { signal })
    return () => {
      listening.abort()
      cancelRunningPan = null
    }
  }, [])
  return ref
}
