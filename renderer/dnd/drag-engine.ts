import type { PointerEvent as ReactPointerEvent } from 'react'
import { create } from 'zustand'
import type { SidebarDropResolution } from '../sidebar'
import { createAutoExpandScheduler, resolveAutoExpandTarget } from './auto-expand'
import { cardGapPx, measureKanbanSlotMetrics } from './board-geometry'
import { createDragController } from './drag-controller'
import { hoverAt, stopAutoScroll } from './drag-hover'
import * as registry from './drag-registry'
import { type DraggingState, type DragState, initialDragState } from './drag-state'
import { commitNoteEditorEmbedDrop } from './note-editor-drop'
import {
  ATTR_DRAG_ID,
  ATTR_DRAG_ROW_OWNER,
  BOARD_COLUMN_KIND,
  type DragSource,
  isSidebarDragKind,
  KANBAN_CARD_KIND,
  parseNoteEditorDropTarget,
} from './zone-ids'

// The one drag of the window: started by a press on a source, shown to all, and handed to the
// surface that takes the drop.

export interface DragContextValue {
  state: DragState
  // What the tree would do with a drop here.
  sidebarDropResolution: SidebarDropResolution | null
  // The name of what was pressed.
  ghostLabel: string | null
}

const IDLE: DragContextValue = {
  state: initialDragState,
  sidebarDropResolution: null,
  ghostLabel: null,
}

// Changes with every move of the pointer. Rows select the one thing they show of it.
export const useDragContext = create<DragContextValue>(() => IDLE)

const AUTO_EXPAND_DELAY_MS = 400

const controller = createDragController({ hoverAt, onCommit: drop, onStateChange: publish })

const autoExpand = createAutoExpandScheduler({
  delayMs: AUTO_EXPAND_DELAY_MS,
  onExpand: rowZoneId => registry.getDragAutoExpand()?.(rowZoneId),
})
registry.registerAutoExpandCancelHook(() => autoExpand.aimAt(null))

export interface DragLooks {
  label: string
  // Of a row of the tree.
  row: registry.SidebarRowPreviewInfo | null
}

// A press that may become a drag. Clicks and focus go on as usual.
export function beginDrag(source: DragSource, event: ReactPointerEvent, looks: DragLooks): void {
  const { target, currentTarget, clientX, clientY, pointerId } = event
  // Menus and dialogs that a row opens lie elsewhere in the page, but tell it of their events.
  if (!(target instanceof Element) || !currentTarget.contains(target)) return
  // There the mouse selects text.
  if (target.closest('input, textarea, [contenteditable="true"]')) return
  // A column must not take the press on its card.
  event.stopPropagation()
  registry.getBoardDragLifecycle()?.onDragStart?.()
  controller.beginPending(source, { clientX, clientY, pointerId })
  measure(source, target, { x: clientX, y: clientY })
  registry.registerSidebarRowDragPreview(looks.row)
  useDragContext.setState({ ghostLabel: looks.label })
}

function measure(source: DragSource, target: Element, pointer: registry.Point): void {
  const dragged = target.closest(`[${ATTR_DRAG_ID}]`)
  const row = isSidebarDragKind(source.kind) && target.closest(`[${ATTR_DRAG_ROW_OWNER}]`)
  const box = (row || dragged)?.getBoundingClientRect()
  registry.registerKanbanGrabOffset(
    box ? { x: pointer.x - box.left, y: pointer.y - box.top } : registry.DEFAULT_GRAB_OFFSET,
  )
  if (!box) return
  const { width, height } = box
  if (row) registry.registerSidebarRowDragMetrics({ width, height })
  if (source.kind === BOARD_COLUMN_KIND) registry.registerColumnDragMetrics({ width, height })
  if (source.kind === KANBAN_CARD_KIND) {
    const cardList = target.closest<HTMLElement>('.kanban-card-list')
    registry.registerKanbanCardDragMetrics({ width, height, gap: cardGapPx(cardList) })
    registry.registerKanbanSourceSlotMetrics(
      cardList && { zoneId: source.zoneId, ...measureKanbanSlotMetrics(cardList) },
    )
  }
}

function publish(state: DragState): void {
  const before = useDragContext.getState().state
  if (state.phase === 'idle') {
    finish()
    return
  }
  const { source, hoveredZoneId, hoverAllowed } = state
  if (before.phase === 'idle') {
    registry.setBoardCardDragActive(source.kind === KANBAN_CARD_KIND)
    registry.getBoardHover()?.start(source)
  }
  const sidebarDropResolution = resolveInSidebar(state)
  useDragContext.setState({ state, sidebarDropResolution })
  autoExpand.aimAt(
    resolveAutoExpandTarget(state, sidebarDropResolution, registry.getSidebarRowExpandState()),
  )
  setCursor(hoveredZoneId && !hoverAllowed ? 'not-allowed' : 'grabbing')
}

function finish(): void {
  stopAutoScroll()
  registry.getBoardHover()?.end()
  autoExpand.aimAt(null)
  lastResolved = null
  useDragContext.setState(IDLE)
  registry.setBoardCardDragActive(false)
  registry.registerColumnDragMetrics(null)
  registry.registerKanbanCardDragMetrics(null)
  registry.registerKanbanSourceSlotMetrics(null)
  registry.registerSidebarRowDragMetrics(null)
  registry.registerSidebarRowDragPreview(null)
  setCursor('')
}

// Inherited by every element of the page: written only when it changes.
function setCursor(cursor: string): void {
  const { style } = document.body
  if (style.cursor !== cursor) style.cursor = cursor
}

// While the pointer moves over one place, the tree is asked once.
let lastResolved: {
  key: string
  resolve: ReturnType<typeof registry.getSidebarDropResolver>
  resolution: SidebarDropResolution | null
} | null = null

function resolveInSidebar(state: DraggingState): SidebarDropResolution | null {
  if (!isSidebarDragKind(state.source.kind) || !state.hoveredZoneId) return null
  const key = [state.hoveredZoneId, state.insertIndex, state.band].join('|')
  const resolve = registry.getSidebarDropResolver()
  if (lastResolved?.key !== key || lastResolved.resolve !== resolve) {
    lastResolved = { key, resolve, resolution: resolve?.(baseOf(state)) ?? null }
  }
  return lastResolved.resolution
}

// Whoever takes the drop tells of its failures. Nobody is waited for.
function drop(final: DraggingState): void {
  const base = baseOf(final)
  const { source, hoveredZoneId, pointer } = final
  if (registry.getCrossSurfaceCommit()?.(base)) return
  const pageId = parseNoteEditorDropTarget(hoveredZoneId)
  if (source.kind === BOARD_COLUMN_KIND) {
    registry.getBoardColumnDragCommit()?.(base)
  } else if (source.kind === KANBAN_CARD_KIND) {
    registry.getBoardDragCommit()?.(base)
  } else if (pageId) {
    const payload = { diagramId: source.id, clientX: pointer.x, clientY: pointer.y }
    void commitNoteEditorEmbedDrop(pageId, payload)
  } else {
    registry.getSidebarDragCommit()?.(base)
  }
}

function baseOf(state: DraggingState): registry.DragCommitBase {
  const { source, hoveredZoneId, insertIndex, band } = state
  return { source, hoveredZoneId, insertIndex, band }
}
