import { create } from 'zustand'
import { createDragController } from './drag-controller'
import { hoverAt, stopAutoScroll } from './drag-hover'
import { type DragState, initialDragState } from './drag-state'
import { dragSurfaces, type HeldThing } from './drag-surface'
import { ATTR_DRAG_ID, ATTR_DRAG_ROW_OWNER, type DragSource } from './zone-ids'

// The one drag of the window: started by a press on a source, shown to all, and handed to the
// surface that takes the drop.

export interface DragContextValue {
  state: DragState
  held: HeldThing | null
}

const IDLE: DragContextValue = { state: initialDragState, held: null }

// Changes with every move of the pointer. Rows select the one thing they show of it.
export const useDragContext = create<DragContextValue>(() => IDLE)

const controller = createDragController({
  hoverAt,
  onCommit: ({ offer }) => offer?.commit?.(),
  onStateChange: publish,
})

// What a press tells, also one on an element that isn't drawn by React.
export type Press = Pick<
  PointerEvent,
  | 'button'
  | 'ctrlKey'
  | 'target'
  | 'currentTarget'
  | 'clientX'
  | 'clientY'
  | 'pointerId'
  | 'pointerType'
  | 'stopPropagation'
>

// A press that may become a drag. Clicks and focus go on as usual.
export function beginDrag(
  source: DragSource,
  event: Press,
  looks: Pick<HeldThing, 'label' | 'rowPreview'>,
): void {
  // With Ctrl a press selects a card, or takes a page out to the file manager.
  if (event.button !== 0 || event.ctrlKey) return
  // A finger scrolls, and slips a little in a tap, which is to open what it is on.
  if (event.pointerType === 'touch') return
  const { target, currentTarget, clientX, clientY, pointerId } = event
  // Menus and dialogs that a row opens lie elsewhere in the page, but tell it of their events.
  if (!(target instanceof Element && currentTarget instanceof Element)) return
  if (!currentTarget.contains(target) || selectsText(target)) return
  // A column must not take the press on its card.
  event.stopPropagation()
  for (const surface of dragSurfaces) surface.onPress?.(source, target)
  controller.beginPending(source, { clientX, clientY, pointerId })
  const held = target.closest(`[${ATTR_DRAG_ROW_OWNER}], [${ATTR_DRAG_ID}]`) ?? target
  const { left, top, width, height } = held.getBoundingClientRect()
  const grabOffset = { x: clientX - left, y: clientY - top }
  useDragContext.setState({ held: { ...looks, size: { width, height }, grabOffset } })
}

function selectsText(target: Element): boolean {
  const isInText = target instanceof HTMLElement && target.isContentEditable
  return isInText || target.closest('input, textarea') !== null
}

function publish(state: DragState): void {
  if (state.phase === 'idle') {
    stopAutoScroll()
    useDragContext.setState(IDLE)
    setCursor('')
    return
  }
  useDragContext.setState({ state })
  setCursor(state.hoveredZoneId && !state.hoverAllowed ? 'not-allowed' : 'grabbing')
}

// Inherited by every element of the page: written only when it changes.
function setCursor(cursor: string): void {
  const { style } = document.body
  if (style.cursor !== cursor) style.cursor = cursor
}
