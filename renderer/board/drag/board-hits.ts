import {
  ATTR_DRAG_ID,
  ATTR_DROP_ZONE,
  BOARD_COLUMNS_LAYOUT_CLASS,
  BOARD_COLUMNS_ZONE_ID,
  type DragSource,
  type DropPlace,
  type Point,
  useDragContext,
} from '../../dnd'
import { columnZoneAround, getKanbanSourceSlotMetrics } from './board-geometry'

// Where a card or a column that hangs at the pointer would land.

// How much of a neighbour the dragged card covers before the two change places.
const KANBAN_SWAP_OVERLAP_THRESHOLD = 0.51

export function cardPlaceAt(
  source: DragSource,
  { x, y }: Point,
  draggedIds: ReadonlySet<string>,
  columnIds: readonly string[],
): DropPlace | null {
  const element = document.elementFromPoint(x, y)
  const direct = element?.closest<HTMLElement>(`[${ATTR_DROP_ZONE}]`)
  const isCardZone = (zone: Element | null | undefined) =>
    columnIds.includes(zone?.getAttribute(ATTR_DROP_ZONE) ?? '')
  const zone = isCardZone(direct) ? direct : element && columnZoneAround(element, x)
  if (!zone || !isCardZone(zone)) return null
  const hoveredZoneId = zone.getAttribute(ATTR_DROP_ZONE) ?? ''
  const isAloneAtHome = source.zoneId === hoveredZoneId && draggedIds.size === 1
  const insertIndex =
    (isAloneAtHome ? swapIndex(source, zone, y) : null) ?? indexAmongOthers(zone, y, draggedIds)
  return { hoveredZoneId, insertIndex, band: null }
}

// Counted on the places of the press, whatever has made way since: the same height always gives
// the same place. Null: nothing was measured, as in a list.
function swapIndex({ index: source, zoneId }: DragSource, zone: Element, y: number): number | null {
  const slots = getKanbanSourceSlotMetrics()
  const list = zone.querySelector('.kanban-card-list')
  const { held } = useDragContext.getState()
  if (slots?.zoneId !== zoneId || !list || !held) return null
  const top = y - held.grabOffset.y - list.getBoundingClientRect().top
  const bottom = top + held.size.height
  const { slotOffsets, slotSizes } = slots
  let index = source
  for (let below = source + 1; below < slotOffsets.length; below++) {
    const covered = bottom - (slotOffsets[below] ?? 0)
    if (covered <= KANBAN_SWAP_OVERLAP_THRESHOLD * (slotSizes[below] ?? 0)) break
    index = below
  }
  for (let above = source - 1; above >= 0 && index <= source; above--) {
    const size = slotSizes[above] ?? 0
    const covered = (slotOffsets[above] ?? 0) + size - top
    if (covered <= KANBAN_SWAP_OVERLAP_THRESHOLD * size) break
    index = above
  }
  return index
}

function indexAmongOthers(zone: Element, y: number, draggedIds: ReadonlySet<string>): number {
  const others = [...zone.querySelectorAll(`[${ATTR_DRAG_ID}]`)].filter(
    card => !draggedIds.has(card.getAttribute(ATTR_DRAG_ID) ?? ''),
  )
  return others.filter(card => {
    const { top, bottom } = card.getBoundingClientRect()
    return (top + bottom) / 2 < y
  }).length
}

// The dragged column has left the row; a gap as wide stands where it would go.
export function columnPlaceAt({ x, y }: Point): DropPlace | null {
  const row = document.elementFromPoint(x, y)?.closest(`.${BOARD_COLUMNS_LAYOUT_CLASS}`)
  if (!row) return null
  const passed = [...row.querySelectorAll('.kanban-column')].filter(column => {
    const { left, right } = column.getBoundingClientRect()
    return (left + right) / 2 < x
  })
  return { hoveredZoneId: BOARD_COLUMNS_ZONE_ID, insertIndex: passed.length, band: null }
}
