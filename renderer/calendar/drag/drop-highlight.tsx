/*
 * Draws a frame over the calendar slot under the pointer while a note is dragged and that slot may
 * take it, and otherwise renders nothing.
 */
import type { RefObject } from 'react'
import { rowDropInsideClass, useDragContext } from '../../dnd'
import type { CalendarDropAdapter } from './calendar-surface'

interface CalendarDropHighlightProps {
  container: RefObject<HTMLElement | null>
  adapter: CalendarDropAdapter | null
}

// The slot that a page of the tree would get.
export function CalendarDropHighlight({ container, adapter }: CalendarDropHighlightProps) {
  const { state } = useDragContext()
  if (state.phase === 'idle' || state.source.kind !== 'note' || !state.hoverAllowed) return null
  const box = state.hoveredZoneId ? adapter?.slotBox(state.hoveredZoneId) : null
  // Both boxes are measured from the same origin, so the container's corner is taken off: a slot
  // at left 340 in a container at left 300 is drawn at 40.
  const frame = container.current?.getBoundingClientRect()
  if (!box || !frame) return null
  return (
    <div
      className="pointer-events-none absolute z-20"
      style={{
        left: box.left - frame.left,
        top: box.top - frame.top,
        width: box.right - box.left,
        height: box.bottom - box.top,
      }}
    >
      <div className={rowDropInsideClass(true)} />
    </div>
  )
}
