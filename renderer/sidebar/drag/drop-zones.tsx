import { type CSSProperties, type ReactNode, useLayoutEffect, useRef } from 'react'
import { create } from 'zustand'
import {
  ATTR_DROP_BLOCK,
  ATTR_DROP_ZONE,
  type DropZoneId,
  getListInsertLineTop,
  rowDropInsideClass,
  type SidebarDragKind,
  useDragContext,
} from '../../dnd'
import { cn, useT } from '../../ui'
import { useSidebarStore } from '../sidebar-store'
import type { SidebarDropFeedback } from '../sidebar-types'
import { NO_FEEDBACK } from './drop-feedback'

interface SidebarDropZoneProps {
  zoneId: DropZoneId
  className?: string
  style?: CSSProperties
  children?: ReactNode
}

// Lists of the tree that take a drop between their rows, and show where.

export function SidebarDropZoneDiv({ zoneId, className, children }: SidebarDropZoneProps) {
  return (
    <div {...{ [ATTR_DROP_ZONE]: zoneId }} className={cn('relative', className)}>
      {children}
      <SidebarZoneFeedback as="div" zoneId={zoneId} />
    </div>
  )
}

export function SidebarDropZoneList(props: SidebarDropZoneProps) {
  const { zoneId, className, style, children } = props
  return (
    <ul
      role="none"
      {...{ [ATTR_DROP_ZONE]: zoneId }}
      className={cn('relative', className)}
      style={style}
    >
      {children}
      <SidebarZoneFeedback as="li" zoneId={zoneId} />
    </ul>
  )
}

// Over a row that takes a drop into it, with all that is unfolded below.
export function RowDropFeedback({ zoneId }: { zoneId: DropZoneId }) {
  const isFilled = useSidebarDropFeedback(zoneId).kind === 'fill'
  return isFilled && <div aria-hidden className={rowDropInsideClass(true)} />
}

// The row that is dragged stays where it is until the drop.
export function useDragSourceRowDimming(kind: SidebarDragKind, id: string) {
  const isDragged = useSidebarStore(
    ({ dragSource }) => dragSource?.kind === kind && dragSource.id === id,
  )
  return isDragged ? DRAGGED : undefined
}

const DRAGGED = { 'data-dragged': '' }

function SidebarZoneFeedback({ as: Element, zoneId }: { as: 'div' | 'li'; zoneId: DropZoneId }) {
  const t = useT()
  const feedback = useSidebarDropFeedback(zoneId)
  if (feedback.kind === 'none') return null
  return (
    <Element aria-hidden className="sidebar-drop" data-kind={feedback.kind}>
      {feedback.kind === 'plate' && t('dnd.dropHere')}
      {feedback.kind === 'line' && <InsertLine index={feedback.index} />}
    </Element>
  )
}

// Measured at every move of the pointer: rows may have opened meanwhile.
function InsertLine({ index }: { index: number }) {
  const { state } = useDragContext()
  const line = useRef<HTMLDivElement>(null)
  useLayoutEffect(() => {
    const zone = line.current?.closest<HTMLElement>(`[${ATTR_DROP_ZONE}]`)
    if (!line.current || !zone || state.phase === 'idle') return
    const zoneTop = zone.getBoundingClientRect().top
    const { hoveredZoneId, band } = state
    if (hoveredZoneId === zone.getAttribute(ATTR_DROP_ZONE)) {
      place(line.current, (getListInsertLineTop(zone, index) ?? zoneTop) - zoneTop)
      return
    }
    // The pointer is on a row of the list.
    const block = zone.querySelector(`[${ATTR_DROP_BLOCK}="${CSS.escape(hoveredZoneId ?? '')}"]`)
    const box = block?.getBoundingClientRect()
    place(line.current, box ? (band === 'before' ? box.top : box.bottom) - zoneTop : null)
  })
  return <div ref={line} className="sidebar-drop-line" />
}

function place(line: HTMLElement, top: number | null): void {
  line.hidden = top === null
  line.style.top = `${top ?? 0}px`
}

// Changes only when another place would take the drop: thousands of rows ask for it.
const useShownFeedback = create(() => ({ feedback: NO_FEEDBACK }))

export function showDropFeedback(feedback: SidebarDropFeedback): void {
  if (feedback !== useShownFeedback.getState().feedback) useShownFeedback.setState({ feedback })
}

function useSidebarDropFeedback(zoneId: DropZoneId): SidebarDropFeedback {
  return useShownFeedback(({ feedback }) =>
    feedback.kind !== 'none' && feedback.zoneId === zoneId ? feedback : NO_FEEDBACK,
  )
}
