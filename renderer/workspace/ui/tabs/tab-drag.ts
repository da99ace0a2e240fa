/*
 * Runs the drag and drop of a bar's tabs: reordering within the bar and handing a tab to the other
 * pane. The start of a drag writes the item id into the data transfer and into state; moving over
 * the strip works out the drop target, and the drop reports it to the bar's owner. The order of
 * the tabs is not changed here. However a drag ends, the state is cleared, and that in turn tells
 * the owner.
 */
import { type DragEvent, useEffect, useEffectEvent, useState } from 'react'
import type { WorkspaceTabBarProps } from './tab-bar-props'

// A dragged tab carries its item id as the text of one type or both.

// Within its own bar, and to the edges of a single pane.
export const TAB_REORDER_MIME = 'application/x-zelkora-tab-reorder'
// Into the other pane.
export const TAB_DRAG_MIME = 'application/x-zelkora-tab'

export type DropPlace = 'before' | 'after'

export interface TabDropTarget {
  targetId: string
  place: DropPlace
}

/**
 * Takes the first other tab whose middle lies right of the pointer, or else the place behind the
 * last. With tabs at 0–100, 100–200 and 200–300 and the first one dragged, a pointer at 140 gives
 * "before" the second, and one at 260 "after" the third. Null if the dragged tab stands alone.
 */
function tabDropTarget(strip: Element, draggedId: string, pointerX: number): TabDropTarget | null {
  const others = [...strip.querySelectorAll<HTMLElement>('[data-workspace-tab]')].filter(
    tab => tab.dataset.tabId !== draggedId,
  )
  const next = others.find(tab => {
    const { left, right } = tab.getBoundingClientRect()
    return pointerX < (left + right) / 2
  })
  const targetId = (next ?? others.at(-1))?.dataset.tabId
  return targetId === undefined ? null : { targetId, place: next ? 'before' : 'after' }
}

export function useTabDrag(bar: WorkspaceTabBarProps) {
  const { tabs, activeTabId, draggableTabs = false, reorderableTabs = false } = bar
  const [drag, setDrag] = useState<{ itemId: string; isMovable: boolean } | null>(null)
  const [dropTarget, setDropTarget] = useState<TabDropTarget | null>(null)
  const isOwnTab = (itemId: string) => tabs.some(tab => tab.itemId === itemId)
  // The active tab stays in its pane, though it may still be reordered within the bar.
  const isMovable = (itemId: string) => draggableTabs && itemId !== activeTabId

  function end() {
    setDrag(null)
    setDropTarget(null)
  }
  // A tab dropped into the other pane has left this bar, and its element with it: the
  // browser tells nobody that the drag is over.
  if (drag && !isOwnTab(drag.itemId)) end()

  // An effect event, so that the callbacks of the latest render are called without the effect
  // depending on them.
  const tellEnd = useEffectEvent((wasMovable: boolean) => {
    if (wasMovable) bar.onTabDragEnd?.()
    bar.onDragActiveChange?.(false)
  })
  useEffect(() => {
    // Telling the end in the cleanup covers a drop, a cancelled drag, a tab that left the bar and
    // an unmounted bar alike. Whether the tab was movable is taken from the start, as the active
    // tab may have changed since.
    if (drag) return () => tellEnd(drag.isMovable)
  }, [drag])

  return {
    dropTarget,
    canDrag: (itemId: string) => reorderableTabs || isMovable(itemId),
    tabProps: (itemId: string) => ({
      onDragStart(event: DragEvent) {
        if (event.target instanceof Element && event.target.closest('[data-tab-close]')) {
          event.preventDefault()
          return
        }
        const { dataTransfer } = event
        dataTransfer.effectAllowed = 'move'
        if (reorderableTabs) dataTransfer.setData(TAB_REORDER_MIME, itemId)
        if (isMovable(itemId)) {
          dataTransfer.setData(TAB_DRAG_MIME, itemId)
          bar.onTabDragStart?.(itemId)
        }
        setDrag({ itemId, isMovable: isMovable(itemId) })
        bar.onDragActiveChange?.(true)
      },
      onDragEnd: end,
    }),
    stripProps: reorderableTabs && {
      onDragOver(event: DragEvent) {
        if (!carriesReorder(event)) return
        // The browser allows a drop only where dragover is cancelled.
        event.preventDefault()
        event.dataTransfer.dropEffect = 'move'
        // The drag began in another bar: no place is marked for it here.
        if (!drag) return
        const next = tabDropTarget(event.currentTarget, drag.itemId, event.clientX)
        // Dragover fires again and again; keeping the old object spares a render while the target
        // is the same.
        setDropTarget(now => (isSameTarget(now, next) ? now : next))
      },
      onDragLeave(event: DragEvent) {
        const to = event.relatedTarget
        // Passing from one child of the strip to another fires dragleave too, and must not clear
        // the mark.
        if (!(to instanceof Node && event.currentTarget.contains(to))) setDropTarget(null)
      },
      onDrop(event: DragEvent) {
        if (!carriesReorder(event)) return
        event.preventDefault()
        const draggedId = event.dataTransfer.getData(TAB_REORDER_MIME) || drag?.itemId
        // An id from another bar is not reordered here.
        if (draggedId && isOwnTab(draggedId)) {
          const target = dropTarget ?? tabDropTarget(event.currentTarget, draggedId, event.clientX)
          if (target) bar.onReorderTab?.(draggedId, target.targetId, target.place)
        }
        end()
      },
    },
  }
}

/**
 * Before the drop the browser shows the types of the data but not its values, so the type has to
 * tell.
 */
function carriesReorder(event: DragEvent): boolean {
  return event.dataTransfer.types.includes(TAB_REORDER_MIME)
}

function isSameTarget(a: TabDropTarget | null, b: TabDropTarget | null): boolean {
  return a?.targetId === b?.targetId && a?.place === b?.place
}
