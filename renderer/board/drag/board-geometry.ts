import {
  ATTR_DRAG_ID,
  ATTR_DROP_ZONE,
  BOARD_COLUMNS_LAYOUT_CLASS,
  BOARD_COLUMNS_ZONE_ID,
  createEdgeAutoScroll,
  type DragSource,
  type DropZoneId,
  KANBAN_CARD_KIND,
} from '../../dnd'

// What a drag reads from the drawn board: a row of ".kanban-column", each with one zone for its
// cards, unless it is folded.

const CARD_ZONE = `[${ATTR_DROP_ZONE}]:not([${ATTR_DROP_ZONE}="${BOARD_COLUMNS_ZONE_ID}"])`

// On the board, but beside the cards: those of the column above or below, or of the next one that
// isn't folded.
export function columnZoneAround(element: Element, clientX: number): HTMLElement | null {
  const boardRow = element.closest(`.${BOARD_COLUMNS_LAYOUT_CLASS}`)
  let nearest: { zone: HTMLElement; distance: number } | null = null
  for (const zone of boardRow?.querySelectorAll<HTMLElement>(CARD_ZONE) ?? []) {
    const { left, right } = zone.getBoundingClientRect()
    const distance = Math.max(left - clientX, clientX - right, 0)
    if (!nearest || distance < nearest.distance) nearest = { zone, distance }
  }
  return nearest?.zone ?? null
}

const columnScroll = createEdgeAutoScroll({ edgePx: 48, maxSpeedPx: 12 })

// One for all columns of the board: the one under the pointer scrolls.
export function updateKanbanColumnAutoScroll(clientY: number, zoneEl: Element | null): void {
  columnScroll.update(zoneEl?.closest('.kanban-column-body') ?? null, clientY)
}

export const stopKanbanColumnAutoScroll = columnScroll.stop

// Measured at the press: cards that make way change nothing of it.

export interface KanbanCardDragMetrics {
  width: number
  height: number
  gap: number
}

export interface KanbanSlotMetrics {
  slotSizes: readonly number[]
  slotOffsets: readonly number[]
}

export interface KanbanSourceSlotMetrics extends KanbanSlotMetrics {
  zoneId: DropZoneId
}

let cardMetrics: KanbanCardDragMetrics | null = null
let sourceSlotMetrics: KanbanSourceSlotMetrics | null = null

// Null unless a card was pressed last.
export const getKanbanCardDragMetrics = () => cardMetrics
// Null also outside a list of cards.
export const getKanbanSourceSlotMetrics = () => sourceSlotMetrics

export function measurePressed({ kind, zoneId }: DragSource, pressed: Element): void {
  const card = kind === KANBAN_CARD_KIND ? pressed.closest(`[${ATTR_DRAG_ID}]`) : null
  const list = card?.closest<HTMLElement>('.kanban-card-list')
  const { width = 0, height = 0 } = card?.getBoundingClientRect() ?? {}
  cardMetrics = card && { width, height, gap: cardGapPx(list) }
  sourceSlotMetrics = list ? { zoneId, ...measureKanbanSlotMetrics(list) } : null
}

// How far the cards of a list lie apart when the browser doesn't say.
const CARD_GAP_PX = 8

function cardGapPx(cardList: Element | null | undefined): number {
  return (cardList && Number.parseFloat(getComputedStyle(cardList).rowGap)) || CARD_GAP_PX
}

function measureKanbanSlotMetrics(cardList: HTMLElement): KanbanSlotMetrics {
  const slots = [...cardList.children].filter(
    (child): child is HTMLElement =>
      child instanceof HTMLElement && child.classList.contains('kanban-card-slot'),
  )
  const gap = cardGapPx(cardList)
  const listTop = offsetTopInPage(cardList)
  return {
    slotSizes: slots.map((slot, index) => {
      const card = slot.querySelector<HTMLElement>('.kanban-card') ?? slot
      return card.offsetHeight + (index < slots.length - 1 ? gap : 0)
    }),
    slotOffsets: slots.map(slot => offsetTopInPage(slot) - listTop),
  }
}

function offsetTopInPage(element: HTMLElement): number {
  let top = 0
  for (let each: Element | null = element; each instanceof HTMLElement; each = each.offsetParent) {
    top += each.offsetTop
  }
  return top
}
