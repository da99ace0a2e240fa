import { type ReactNode, useLayoutEffect, useRef } from 'react'
import { createPortal } from 'react-dom'
import { cn, useLocaleTag, useT } from '../ui'
import { useDragContext } from './drag-engine'
import type { Point } from './drag-state'
import { type DragGhostProps, surfaceOf } from './drag-surface'
import { dragGhostClass } from './drop-styles'
import type { DragSource } from './zone-ids'
import './drag.css'

// The dragged thing at the pointer, and below it what a drop would do. Mounted once.
export function DragOverlay() {
  const source = useDragContext(({ state }) => (state.phase === 'dragging' ? state.source : null))
  // Above all else, and not there for the pointer: the engine asks what lies below it.
  return (
    source &&
    createPortal(
      <div aria-hidden className="pointer-events-none fixed inset-0 z-9999 overflow-hidden">
        <DraggedThing source={source} />
      </div>,
      document.body,
    )
  )
}

function DraggedThing({ source }: { source: DragSource }) {
  const held = useDragContext(state => state.held)
  const isRefused = useDragContext(
    ({ state }) =>
      state.phase === 'dragging' && state.hoveredZoneId !== null && !state.hoverAllowed,
  )
  const Ghost = surfaceOf(source)?.Ghost ?? NameGhost
  return (
    held && <Ghost {...held} source={source} className={dragGhostClass(!isRefused, isRefused)} />
  )
}

function NameGhost({ label, className }: DragGhostProps) {
  return (
    <AtPointer grabbedAt={BESIDE_POINTER}>
      <div className={cn(CHIP, className)}>{label}</div>
    </AtPointer>
  )
}

const BESIDE_POINTER: Point = { x: -12, y: -12 }

// Follows the pointer without being drawn anew, with the caption below. `grabbedAt` is where the
// pointer holds it, from its top left corner.
export function AtPointer({ grabbedAt, children }: { grabbedAt: Point; children: ReactNode }) {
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
      <Caption />
    </div>
  )
}

const CHIP = 'max-w-80 rounded-sm px-2 py-1 text-chrome-xs'

function Caption() {
  const t = useT()
  const locale = useLocaleTag()
  const offer = useDragContext(({ state }) => (state.phase === 'dragging' ? state.offer : null))
  const place = useDragContext(({ state }) =>
    state.phase === 'dragging' ? captionPlace(state.pointer) : '',
  )
  const text = offer?.caption?.(t, locale)
  if (!offer || !text) return null
  return (
    <div className={cn('absolute w-max', place, CHIP, dragGhostClass(offer.commit !== null, true))}>
      {text}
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
