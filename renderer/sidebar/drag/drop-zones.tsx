import { type CSSProperties, type ReactNode, useLayoutEffect, useRef } from 'react'
import {
  ATTR_DROP_BLOCK,
  ATTR_DROP_ZONE,
  type DropZoneId,
  getListInsertLineTop,
  KANBAN_CARD_KIND,
  rowDropInsideClass,
  type SidebarDragKind,
  useDragContext,
} from '../../dnd'
import { cn, useT } from '../../ui'
import { useSidebarStore } from '../sidebar-store'
import type { SidebarDropFeedback } from '../sidebar-types'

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
    <ul {...{ [ATTR_DROP_ZONE]: zoneId }} className={cn('relative', className)} style={style}>
      {children}
      <SidebarZoneFeedback as="li" zoneId={zoneId} />
    </ul>
  )
}

// Over a row that takes a drop into it, with all that is unfolded below.
export function RowDropFeedback({ zoneId }: { zoneId: DropZoneId }) {
  const isFilled = useSidebarDropFeedback(zoneId).kind === 'fill'
  const isCardOver = useIsCardOver(zoneId)
  if (!isFilled && !isCardOver) return null
  return <div aria-hidden className={rowDropInsideClass(true)} />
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
  const isCardOver = useIsCardOver(zoneId)
  const kind = isCardOver ? 'fill' : feedback.kind
  if (kind === 'none') return null
  return (
    <Element aria-hidden className="sidebar-drop" data-kind={kind}>
      {kind === 'plate' && t('dnd.dropHere')}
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

function useSidebarDropFeedback(zoneId: DropZoneId): SidebarDropFeedback {
  return useDragContext(({ sidebarDropResolution }) => {
    const feedback = sidebarDropResolution?.feedback ?? NO_FEEDBACK
    return feedback.kind !== 'none' && feedback.zoneId === zoneId ? feedback : NO_FEEDBACK
  })
}

const NO_FEEDBACK: SidebarDropFeedback = { kind: 'none' }

// One from the board that may come back into the tree.
function useIsCardOver(zoneId: DropZoneId): boolean {
  return useDragContext(
    ({ state }) =>
      state.phase === 'dragging' &&
      state.source.kind === KANBAN_CARD_KIND &&
      state.hoveredZoneId === zoneId &&
      state.hoverAllowed,
  )
}
