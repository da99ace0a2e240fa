/*
 * Takes an event off the calendar when it is dropped on the tray or the strip that stands in for
 * it. beginTrayDrag puts the possible action into the shared drag state, pointer moves keep isOver
 * and isNear up to date there, and finishTrayDrag clears the state and acts. stopTrayDrag ends the
 * drag without acting.
 */
import { resolveTrayDropAction } from '../../../shared/schedule/calendar-slots'
import type { Point } from '../../dnd'
import { itemById, useItemsStore } from '../../items'
import { hideEventsOf } from '../calendar-events'
import {
  doneColumnOf,
  moveToBoard,
  resolveLeaveAction,
  runUnschedule,
} from '../schedule/unschedule'
import { setCalendarDrag, type TrayDrag, useCalendarDrag } from './calendar-drag'
import { boxContains } from './drop-adapter'

// An event that is dropped beside the grid leaves the calendar: onto the tray, or, when nothing
// lies there, onto the grid's lower edge.

export const TRAY_DROP_STRIP_PX = 28
const TRAY_DROP_APPROACH_PX = 96

let listening: AbortController | null = null

export function beginTrayDrag(itemId: string): void {
  const item = itemById(useItemsStore.getState().items, itemId)
  // Asks what would happen if the item didn't repeat: isSeries is true only for a repeating item
  // that could leave without its rule.
  const withoutRule = item && { ...item, recurrence: null }
  const tray: TrayDrag = {
    action: resolveLeaveAction(itemId),
    isSeries: Boolean(
      item?.recurrence && resolveTrayDropAction(withoutRule, doneColumnOf(item.project_id)),
    ),
    isOver: false,
    isNear: false,
  }
  setCalendarDrag({ tray })
  listening?.abort()
  listening = new AbortController()
  document.addEventListener('pointermove', follow, { signal: listening.signal })
}

// True: the event leaves the grid.
export function finishTrayDrag(itemId: string, point: Point): boolean {
  // Has to be read before stopTrayDrag, which sets it to null.
  const { tray } = useCalendarDrag.getState()
  stopTrayDrag()
  if (!tray?.action || !isOverTray(point)) return false
  // The item may have changed since the drag began.
  const action = resolveLeaveAction(itemId)
  // Hidden at once, without waiting for the write that follows.
  if (action) hideEventsOf(itemId)
  if (action === 'unschedule') void runUnschedule(itemId)
  if (action === 'to-board') void moveToBoard(itemId)
  return true
}

export function stopTrayDrag(): void {
  listening?.abort()
  listening = null
  setCalendarDrag({ tray: null })
}

function follow({ clientX: x, clientY: y }: PointerEvent): void {
  const { tray } = useCalendarDrag.getState()
  if (!tray) return
  const isOver = isOverTray({ x, y })
  const grid = document.querySelector('.calendar')?.getBoundingClientRect()
  // Only the height counts here: with the grid's bottom at 800, everything from 704 down is near,
  // also beside the grid.
  const isNear = isOver || (grid !== undefined && y >= grid.bottom - TRAY_DROP_APPROACH_PX)
  // The pointer moves far more often than these two change, and each write would reach the state's
  // subscribers.
  if (isOver !== tray.isOver || isNear !== tray.isNear) {
    setCalendarDrag({ tray: { ...tray, isOver, isNear } })
  }
}

function isOverTray({ x, y }: Point): boolean {
  const tray = document.querySelector('.calendar-tray')
  if (tray) return boxContains(tray.getBoundingClientRect(), x, y)
  const grid = document.querySelector('.calendar')?.getBoundingClientRect()
  if (!grid) return false
  const { left, right, bottom } = grid
  // With the bottom at 800 the strip begins at 772 and is as wide as the grid.
  return boxContains({ left, right, bottom, top: bottom - TRAY_DROP_STRIP_PX }, x, y)
}
