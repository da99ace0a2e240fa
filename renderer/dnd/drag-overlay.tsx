import { type ReactNode, useEffect, useLayoutEffect, useRef } from 'react'
import { createPortal } from 'react-dom'
import { cn, useLocaleTag, useT } from '../ui'
import { commitCrossSurface, crossSurfaceHover } from './cross-surface'
import { useDragContext } from './drag-engine'
import {
  CardDragPreview,
  ColumnDragPreview,
  rightmostHoldX,
  SidebarRowDragPreview,
} from './drag-previews'
import {
  DEFAULT_GRAB_OFFSET,
  getKanbanGrabOffset,
  getSidebarRowDragMetrics,
  getSidebarRowDragPreview,
  type Point,
  registerCrossSurfaceCommit,
  registerCrossSurfaceHover,
} from './drag-registry'
import { buildDropCaption } from './drop-captions'
import { dragGhostClass } from './drop-styles'
import { BOARD_COLUMN_KIND, type DragSource, KANBAN_CARD_KIND } from './zone-ids'
import './drag.css'

// The dragged thing at the pointer, and below it what a drop would do. Mounted once.
export function DragOverlay() {
  useCrossSurfaceDnd()
  const source = useDragContext(({ state }) => (state.phase === 'dragging' ? state.source : null))
  // Above all else, and not there for the pointer: the engine asks what lies below it.
  return (
    source &&
    createPortal(
      <div aria-hidden className="pointer-events-none fixed inset-0 z-9999 overflow-hidden">
        <Ghost source={source} />
      </div>,
      document.body,
    )
  )
}

function useCrossSurfaceDnd(): void {
  useEffect(() => {
    registerCrossSurfaceHover(crossSurfaceHover)
    registerCrossSurfaceCommit(commitCrossSurface)
    return () => {
      registerCrossSurfaceHover(null)
      registerCrossSurfaceCommit(null)
    }
  }, [])
}

function Ghost({ source }: { source: DragSource }) {
  const label = useDragContext(state => state.ghostLabel)
  const isRefused = useDragContext(
    ({ state }) =>
      state.phase === 'dragging' && state.hoveredZoneId !== null && !state.hoverAllowed,
  )
  const look = dragGhostClass(!isRefused, isRefused)
  const grabbedAt = getKanbanGrabOffset()
  if (source.kind === BOARD_COLUMN_KIND) {
    return (
      <AtPointer grabbedAt={grabbedAt}>
        <ColumnDragPreview columnId={source.id} />
      </AtPointer>
    )
  }
  if (source.kind === KANBAN_CARD_KIND) {
    return (
      <AtPointer grabbedAt={grabbedAt}>
        <CardDragPreview source={source} />
        <Caption source={source} />
      </AtPointer>
    )
  }
  const info = getSidebarRowDragPreview()
  const size = getSidebarRowDragMetrics()
  if (info && size) {
    const heldAt = { ...grabbedAt, x: Math.min(grabbedAt.x, rightmostHoldX(size)) }
    return (
      <AtPointer grabbedAt={heldAt}>
        <SidebarRowDragPreview info={info} {...size} heldAtX={heldAt.x} className={look} />
        <Caption source={source} />
      </AtPointer>
    )
  }
  return (
    <AtPointer grabbedAt={BESIDE_POINTER}>
      <div className={cn(CHIP, look)}>{label}</div>
      <Caption source={source} />
    </AtPointer>
  )
}

const BESIDE_POINTER: Point = { x: -DEFAULT_GRAB_OFFSET.x, y: -DEFAULT_GRAB_OFFSET.y }

// Moves without being drawn anew.
function AtPointer({ grabbedAt, children }: { grabbedAt: Point; children: ReactNode }) {
  const box = useRef<HTMLDivElement>(null)
  useLayoutEffect(() => {
    const follow = ({ state } = useDragContext.getState()) => {
      if (state.phase === 'idle' || !box.current) return
      const { x, y } = state.pointer
      box.current.style.translate = `${x - grabbedAt.x}px ${y - grabbedAt.y}px`
    }
    follow()
    return useDragContext.subscribe(follow)
  }, [grabbedAt])
  return (
    <div ref={box} className="absolute">
      {children}
    </div>
  )
}

const CHIP = 'max-w-80 rounded-sm px-2 py-1 text-chrome-xs'

function Caption({ source }: { source: DragSource }) {
  const t = useT()
  const locale = useLocaleTag()
  const zoneId = useDragContext(({ state }) =>
    state.phase === 'dragging' ? state.hoveredZoneId : null,
  )
  const resolution = useDragContext(state => state.sidebarDropResolution)
  const place = useDragContext(({ state }) =>
    state.phase === 'dragging' ? captionPlace(state.pointer) : '',
  )
  const caption = buildDropCaption(source, zoneId, resolution, t, locale)
  if (!caption) return null
  return (
    <div className={cn('absolute w-max', place, CHIP, dragGhostClass(!caption.forbidden, true))}>
      {caption.text}
    </div>
  )
}

const CAPTION_ROOM: Point = { x: 320, y: 90 }

// Below the ghost, but never outside the window.
function captionPlace({ x, y }: Point): string {
  return cn(
    y > window.innerHeight - CAPTION_ROOM.y ? 'bottom-full mb-1' : 'top-full mt-1',
    x > window.innerWidth - CAPTION_ROOM.x ? 'right-0' : 'left-0',
  )
}
