import { ATTR_DROP_ZONE, BOARD_COLUMNS_LAYOUT_CLASS, BOARD_COLUMNS_ZONE_ID } from './zone-ids'

// What the engine reads from the drawn board: a row of ".kanban-column", each with one zone
// for its cards, unless it is folded.

const CARD_ZONE = `[${ATTR_DROP_ZONE}]:not([${ATTR_DROP_ZONE}="${BOARD_COLUMNS_ZONE_ID}"])`

export interface KanbanSlotMetrics {
  slotSizes: readonly number[]
  slotOffsets: readonly number[]
}

// On the board, but beside the cards: their zone in the column above or below.
export function columnZoneAround(element: Element, clientX: number): HTMLElement | null {
  const boardRow = element.closest(`.${BOARD_COLUMNS_LAYOUT_CLASS}`)
  for (const column of boardRow?.querySelectorAll('.kanban-column') ?? []) {
    const { left, right } = column.getBoundingClientRect()
    const zone = left <= clientX && clientX <= right && column.querySelector<HTMLElement>(CARD_ZONE)
    if (zone) return zone
  }
  return null
}

// How far the cards of a list lie apart when the browser doesn't say.
const CARD_GAP_PX = 8

export function cardGapPx(cardList: Element | null): number {
  return (cardList && Number.parseFloat(getComputedStyle(cardList).rowGap)) || CARD_GAP_PX
}

// The places of a column's cards, by layout: cards that make way don't change them.
export function measureKanbanSlotMetrics(cardList: HTMLElement): KanbanSlotMetrics {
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
