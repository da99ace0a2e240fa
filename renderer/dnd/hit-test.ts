import type { DropPlace, Point } from './drag-state'
import {
  ATTR_DROP_BLOCK,
  ATTR_DROP_INDEX,
  ATTR_DROP_ROW,
  ATTR_DROP_ZONE,
  type DropZoneId,
  type RowBand,
} from './zone-ids'

// Which of the places that are marked in the page lies under the pointer, and where in its list a
// drop would land. Read from the page at each move: rows open and cards make way during a drag. A
// tree may have many thousand rows, so only those near the pointer are measured.

export interface DropZoneHit {
  zoneEl: HTMLElement
  // Null for a list.
  band: RowBand | null
}

const ITEM = `[${ATTR_DROP_INDEX}]`
const LIST_ZONE = `[${ATTR_DROP_ZONE}]:not([${ATTR_DROP_ROW}])`

// For the `hitTest` of a surface.
export function markedPlaceAt({ x, y }: Point): DropPlace | null {
  const hit = findDropZoneAtPoint(x, y)
  return hit && placeInZone(hit.zoneEl, y, hit.band)
}

export function placeInZone(zoneEl: HTMLElement, clientY: number, band: RowBand | null = null) {
  const insertIndex = getInsertIndexInZone(zoneEl, clientY)
  return { hoveredZoneId: getZoneId(zoneEl), insertIndex, band }
}

// The nearest zone around what the pointer is on. What covers a zone keeps the drop from it.
export function findDropZoneAtPoint(clientX: number, clientY: number): DropZoneHit | null {
  const element = document.elementFromPoint(clientX, clientY)
  const zoneEl = element?.closest<HTMLElement>(`[${ATTR_DROP_ZONE}]`)
  if (!zoneEl) return null
  const isRow = zoneEl.hasAttribute(ATTR_DROP_ROW)
  return { zoneEl, band: isRow ? getRowBand(zoneEl, clientY) : null }
}

export function getZoneId(zoneEl: Element): DropZoneId {
  return zoneEl.getAttribute(ATTR_DROP_ZONE) ?? ''
}

const EDGE_RATIO = 0.2
const EDGE_MIN_PX = 4
const EDGE_MAX_PX = 6

export function getRowBand(rowEl: Element, clientY: number): RowBand {
  const { top, height } = rowEl.getBoundingClientRect()
  const edge = Math.min(EDGE_MAX_PX, Math.max(EDGE_MIN_PX, EDGE_RATIO * height))
  if (clientY - top <= edge) return 'before'
  return clientY - top >= height - edge ? 'after' : 'inside'
}

// Counts all items that the list shows, the dragged one included. Lists within its items
// have their own.
export function getInsertIndexInZone(zoneEl: HTMLElement, clientY: number): number {
  const item = lastItemFrom(zoneEl, clientY)
  if (!item) return 0
  const { top, bottom } = boxOf(item, zoneEl)
  return indexOf(item) + (clientY >= (top + bottom) / 2 ? 1 : 0)
}

// Where the line for that index goes, in the window. Null: an empty list.
export function getListInsertLineTop(zoneEl: HTMLElement, index: number): number | null {
  const above = itemAt(zoneEl, index - 1)
  const below = itemAt(zoneEl, index)
  if (above && below) return (boxOf(above, zoneEl).bottom + boxOf(below, zoneEl).top) / 2
  if (below) return boxOf(below, zoneEl).top
  return above && boxOf(above, zoneEl).bottom
}

// The last of the list's own items that begins at this height or above it.
function lastItemFrom(zoneEl: HTMLElement, clientY: number): HTMLElement | null {
  const items = zoneEl.querySelectorAll<HTMLElement>(ITEM)
  let last = findLast(items, item => item.getBoundingClientRect().top <= clientY)
  while (last) {
    const innerList = outermostListAround(last, zoneEl)
    if (!innerList) return last
    // On to the items before the list that it belongs to.
    last = findLast(items, item => isBefore(item, innerList))
  }
  return null
}

// In the order of the page the items that pass come first.
function findLast<Value>(items: ArrayLike<Value>, passes: (item: Value) => boolean): Value | null {
  let [low, high] = [0, items.length]
  while (low < high) {
    const middle = (low + high) >>> 1
    if (passes(items[middle]!)) low = middle + 1
    else high = middle
  }
  return items[low - 1] ?? null
}

// An item that holds the list counts as well.
function isBefore(item: Node, list: Node): boolean {
  return (item.compareDocumentPosition(list) & Node.DOCUMENT_POSITION_FOLLOWING) !== 0
}

function itemAt(zoneEl: HTMLElement, index: number): HTMLElement | null {
  const candidates = zoneEl.querySelectorAll<HTMLElement>(`[${ATTR_DROP_INDEX}="${index}"]`)
  return [...candidates].find(item => !outermostListAround(item, zoneEl)) ?? null
}

// Of the lists inside the zone that hold the item.
function outermostListAround(item: HTMLElement, zoneEl: HTMLElement): HTMLElement | null {
  let outermost: HTMLElement | null = null
  let list = listAround(item)
  while (list && list !== zoneEl) {
    outermost = list
    list = listAround(list)
  }
  return outermost
}

function listAround(element: HTMLElement): HTMLElement | null {
  return element.parentElement?.closest<HTMLElement>(LIST_ZONE) ?? null
}

// With what is unfolded below a row.
function boxOf(item: HTMLElement, zoneEl: HTMLElement): DOMRect {
  const block = item.closest(`[${ATTR_DROP_BLOCK}]`)
  const isInside = block && block !== zoneEl && zoneEl.contains(block)
  return (isInside ? block : item).getBoundingClientRect()
}

function indexOf(item: Element): number {
  return Number(item.getAttribute(ATTR_DROP_INDEX))
}
