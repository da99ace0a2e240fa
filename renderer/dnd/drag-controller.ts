import {
  type DraggingState,
  type DragHover,
  type DragState,
  initialDragState,
  NO_HOVER,
  type Point,
} from './drag-state'
import type { DragSource } from './zone-ids'

// From the press on something that can be dragged to its drop. A press becomes a drag once the
// pointer has gone a few pixels; until then it is a click.

const DRAG_THRESHOLD_PX = 5

export interface DragControllerOptions {
  hoverAt(source: DragSource, point: Point, rerun: () => void): DragHover | null
  // Only where the place under the pointer takes the drop.
  onCommit(final: DraggingState): void
  // Told also after a press that was no drag.
  onStateChange(state: DragState): void
}

export interface PendingDragStart {
  clientX: number
  clientY: number
  pointerId: number
}

export interface DragController {
  beginPending(source: DragSource, start: PendingDragStart): void
}

export function createDragController(options: DragControllerOptions): DragController {
  let state: DragState = initialDragState
  let listening: AbortController | null = null

  function setState(next: DragState) {
    state = next
    options.onStateChange(next)
  }

  function updateHover(point: Point) {
    // A list may still be scrolling when the drag has ended.
    if (state.phase === 'idle') return
    const { source } = state
    const hover = options.hoverAt(source, point, () => updateHover(point)) ?? NO_HOVER
    setState({ phase: 'dragging', source, pointer: point, ...hover })
  }

  function end() {
    listening?.abort()
    listening = null
    setState(initialDragState)
  }

  function beginPending(source: DragSource, start: PendingDragStart) {
    if (listening) end()
    listening = new AbortController()
    // In the capture phase nobody can take the events away.
    const listener = { signal: listening.signal, capture: true }
    const isOurs = (event: PointerEvent) => event.pointerId === start.pointerId

    function move(event: PointerEvent) {
      if (!isSameInteractionMove(event, start.pointerId)) return
      // Released where the window didn't hear of it.
      if (isOurs(event) && event.buttons === 0) {
        end()
        return
      }
      const point = pointOf(event)
      if (state.phase === 'idle') {
        const distance = Math.hypot(point.x - start.clientX, point.y - start.clientY)
        if (distance < DRAG_THRESHOLD_PX) return
        // From here on no row lights up under the pointer, and the page has one cursor.
        document.body.setPointerCapture?.(event.pointerId)
        setState({ phase: 'dragging', source, pointer: point, ...NO_HOVER })
      }
      updateHover(point)
    }

    function release(event: PointerEvent) {
      if (!isOurs(event)) return
      if (state.phase === 'dragging') {
        const wasAllowed = state.hoverAllowed
        updateHover(pointOf(event))
        suppressNextClick()
        // What was shown as refused must not be dropped.
        if (wasAllowed && state.hoverAllowed) options.onCommit(state)
      }
      end()
    }

    window.addEventListener('pointermove', move, listener)
    window.addEventListener('pointerup', release, listener)
    window.addEventListener('pointercancel', event => isOurs(event) && end(), listener)
    window.addEventListener(
      'keydown',
      event => {
        if (event.key !== 'Escape') return
        event.preventDefault()
        event.stopImmediatePropagation()
        end()
      },
      listener,
    )
    // Neither text nor a picture is to be dragged along.
    window.addEventListener('selectstart', event => event.preventDefault(), listener)
    window.addEventListener('dragstart', event => event.preventDefault(), listener)
  }

  return { beginPending }
}

// The main pointer may go on under another id: some devices change theirs during a move.
function isSameInteractionMove(
  event: Pick<PointerEvent, 'pointerId' | 'isPrimary'>,
  latchedPointerId: number | null,
): boolean {
  return latchedPointerId !== null && (event.isPrimary || event.pointerId === latchedPointerId)
}

// The release of a drag over its own row is a click for the browser, and would open it.
function suppressNextClick(): void {
  const listening = new AbortController()
  window.addEventListener(
    'click',
    event => {
      // By a key.
      if (event.detail === 0) return
      event.preventDefault()
      event.stopImmediatePropagation()
    },
    { capture: true, signal: listening.signal },
  )
  setTimeout(() => listening.abort())
}

function pointOf(event: PointerEvent): Point {
  return { x: event.clientX, y: event.clientY }
}
