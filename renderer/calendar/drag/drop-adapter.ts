/*
 * Translates between points in the window and slots of the grid by measuring the drawn cells.
 * hitTest turns a point into a zone id and slotBox turns such an id back into a rectangle; both
 * cut a cell down to the part that can be seen. The adapter also holds one auto-scroll for as long
 * as it lives, so it must be disposed of when the grid goes.
 */
import {
  buildCalendarSlotZoneId,
  createEdgeAutoScroll,
  type DropZoneId,
  parseCalendarSlotZoneId,
} from '../../dnd'
import { isInSightAt } from '../../ui'
import type { CalendarDropAdapter } from './calendar-surface'

// Finds the slots of the grid by where its cells lie. Nothing is remembered: the grid scrolls and
// changes its size while something is dragged over it.

export interface Box {
  left: number
  right: number
  top: number
  bottom: number
}

const SLOTS = '.fc-timegrid-slots'
const COLUMNS = '.fc-timegrid-col[data-date]'
const LANES = '.fc-timegrid-slot-lane[data-time]'
const DAYS = '.fc-daygrid-day[data-date]'

export function createCalendarDropAdapter(container: Element): CalendarDropAdapter {
  const scroll = createEdgeAutoScroll({ edgePx: 32, maxSpeedPx: 14, speed: 'constant' })
  const all = (selector: string) => container.querySelectorAll(selector)

  function hitTest(x: number, y: number): DropZoneId | null {
    if (!isInSightAt(container, x, y)) return null
    const slots = container.querySelector(SLOTS)
    const band = slots && visibleBox(slots, container)
    // Outside the band of hours, or in a month that has none, only whole days can be hit, and
    // their zone has no time.
    if (!band || !boxContains(band, x, y)) {
      const dateKey = findByRect(all(DAYS), x, y, container)?.getAttribute('data-date')
      return dateKey ? buildCalendarSlotZoneId({ dateKey, time: null }) : null
    }
    // A column ends with the grid, a lane goes through all of them: each says one half.
    const column = findByRect(all(COLUMNS), x, band.top + 1, container)
    // The lane is looked up at the middle of the band, so that only y decides, as only x did for
    // the column.
    const lane = findByRect(all(LANES), (band.left + band.right) / 2, y, container)
    const dateKey = column?.getAttribute('data-date')
    const time = slotTimeFromAttr(lane?.getAttribute('data-time'))
    return dateKey && time ? buildCalendarSlotZoneId({ dateKey, time }) : null
  }

  function slotBox(zoneId: DropZoneId): Box | null {
    const slot = parseCalendarSlotZoneId(zoneId)
    if (!slot) return null
    const { dateKey, time } = slot
    if (!time) {
      const day = container.querySelector(`.fc-daygrid-day[data-date="${dateKey}"]`)
      return day && visibleBox(day, container)
    }
    const column = container.querySelector(`.fc-timegrid-col[data-date="${dateKey}"]`)
    // The id says 10:00 where the attribute may go on with seconds, hence the match by its
    // beginning.
    const lane = container.querySelector(`.fc-timegrid-slot-lane[data-time^="${time}"]`)
    const across = column && visibleBox(column, container)
    const down = lane && visibleBox(lane, container)
    return (
      across &&
      down && { left: across.left, right: across.right, top: down.top, bottom: down.bottom }
    )
  }

  return {
    hitTest,
    slotBox,
    updateAutoScroll(x, y, rerun) {
      const scroller = [...all('.fc-scroller')].find(
        each => each.scrollHeight > each.clientHeight && isInSightAt(each, x, y),
      )
      scroll.update(scroller ?? null, y, rerun)
    },
    stopAutoScroll: scroll.stop,
    dispose: scroll.stop,
  }
}

function slotTimeFromAttr(value: string | null | undefined): string | null {
  // '09:30:00' becomes '09:30'. A missing attribute gives null, and then hitTest finds no slot.
  return /^\d\d:\d\d/.exec(value ?? '')?.[0] ?? null
}

// The edges count as inside.
export function boxContains(box: Box | null, x: number, y: number): boolean {
  return box !== null && box.left <= x && x <= box.right && box.top <= y && y <= box.bottom
}

function findByRect(
  elements: Iterable<Element>,
  x: number,
  y: number,
  container: Element,
): Element | undefined {
  // Neighbours share an edge; a point right on it goes to the first of them in the document.
  return [...elements].find(element => boxContains(visibleBox(element, container), x, y))
}

// What can be seen of it: the grid scrolls inside the container.
function visibleBox(element: Element, container: Element): Box | null {
  // The search starts at the parent, so an element that is itself a scroller isn't taken for its
  // own frame.
  const scroller = element.parentElement?.closest('.fc-scroller')
  const frames = [container, ...(scroller ? [scroller] : [])]
  const { left, right, top, bottom } = element.getBoundingClientRect()
  const box = { left, right, top, bottom }
  for (const frame of frames) {
    const edge = frame.getBoundingClientRect()
    // Only the overlap is left: a cell from 80 to 120 in a frame from 100 to 400 keeps 100 to 120.
    box.left = Math.max(box.left, edge.left)
    box.right = Math.min(box.right, edge.right)
    box.top = Math.max(box.top, edge.top)
    box.bottom = Math.min(box.bottom, edge.bottom)
  }
  // A cell wholly outside a frame ends up with edges that meet or cross, which counts as out of
  // sight.
  return box.left < box.right && box.top < box.bottom ? box : null
}
