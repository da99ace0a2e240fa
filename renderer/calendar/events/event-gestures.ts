/*
 * Turns what the grid reports about drags, pulls, clicks and taps into changes of items. A dragged
 * event goes through start, stop and drop in that order: the stop offers the release to the tree
 * and then to the tray, and the drop puts the event back, copies it or moves it. The slot text,
 * the taken flag and the key tracker live in the module, shared by these handlers, so there is one
 * drag at a time. Moves and pulls go through rescheduleWithUndo, and the event returns to its
 * place when that yields no item.
 */
import type { CalendarOptions, EventApi, EventClickArg, EventDropArg } from '@fullcalendar/core'
import type {
  DateClickArg,
  DropArg,
  EventDragStartArg,
  EventDragStopArg,
  EventResizeDoneArg,
} from '@fullcalendar/interaction'
import { addDays, addMinutes } from 'date-fns'
import type { Item } from '../../../shared/records'
import {
  buildScheduleFieldsForCreate,
  eventDurationMs,
  getScheduleDurationMs,
} from '../../../shared/schedule/calendar-slots'
import { pulledDurationMs, scheduleAfterMove } from '../../../shared/schedule/event-move'
import { resolveItemId } from '../../../shared/schedule/occurrence-schedule'
import {
  formatDateTimePreview,
  formatTimedRangePreview,
} from '../../../shared/schedule/schedule-labels'
import { DEFAULT_LOCALE } from '../../../shared/settings/record'
import type { Point } from '../../dnd'
import { duplicateItem, itemById, resolveCalendarClickAction, useItemsStore } from '../../items'
import { useAppStore } from '../../shell'
import { readCachedLocale, translateCached as t, uiPlatform } from '../../ui'
import { setCalendarDrag } from '../drag/calendar-drag'
import { dropTask, dropTimeCard } from '../drag/drop-schedule'
import { beginTrayDrag, finishTrayDrag, stopTrayDrag } from '../drag/tray-drag'
import { beginTreeDrag, finishTreeDrag, stopTreeDrag, takeCancelledDrag } from '../drag/tree-drag'
import { resolveCalendarEventIdAtTarget } from '../grid/event-content'
import { sourceOf } from '../model/grid-event'
import { quickAddCommands } from '../quick-add/quick-add-commands'
import { rescheduleWithUndo } from '../schedule/reschedule'
import { doneColumnOf } from '../schedule/unschedule'
import { completeItem, requestEventDelete } from './event-actions'
import { createCalendarModifierTracker } from './modifier-keys'

// What the user does with the events of the grid, and with the tasks that he drags onto it.

const CALENDAR_SLOT_MINUTES = 30

/**
 * The text of the slot in which the drag began. Null means that nothing is dragged, and then a
 * change of keys shows no preview.
 */
let draggedSlot: string | null = null
// The drop was taken by the tree or the tray. The grid reports it a moment later as its own.
let isTaken = false

/**
 * Calls back whenever a key changes, so the preview turns into that of a copy, and back, while the
 * pointer rests.
 */
const keys = createCalendarModifierTracker(showDraggedSlot)

/**
 * Can be handed on without its object, as attach works on closures and not on this. The function
 * it returns also releases the held keys.
 */
export const followCalendarKeys = keys.attach

/**
 * Spread once into the constant options of the grid. The handlers therefore read the stores when
 * they run and hold nothing of a component.
 */
export const GESTURES: CalendarOptions = {
  // With a mouse a press selects by itself; a finger would have to rest for a second.
  dateClick({ date: start, allDay, jsEvent, view }: DateClickArg) {
    if (!jsEvent.type.startsWith('touch')) return
    // The end is exclusive: a tap on the whole day of 2 March selects until 3 March, and one at
    // 09:00 selects until 09:30.
    const end = allDay ? addDays(start, 1) : addMinutes(start, CALENDAR_SLOT_MINUTES)
    // Selecting by code also fires the grid's select callback, so a tap begins a quick add just as
    // a mouse selection does.
    view.calendar.select({ start, end, allDay })
  },

  eventDragStart({ event }: EventDragStartArg) {
    begin()
    // A drag that ends outside the grid brings no drop to clear the flag. Left over, it would
    // revert the next move.
    isTaken = false
    const { on_board, recurrence } = sourceOf(event)
    const itemId = resolveItemId(event.id)
    // The stored item goes before the event's own data, which serves when the store lacks the
    // item. A stored item without recurrence counts as not recurring, whatever the event says.
    const item = itemOf(itemId)
    beginTreeDrag({
      itemId,
      onBoard: item?.on_board ?? on_board,
      recurring: Boolean(item ? item.recurrence : recurrence),
    })
    beginTrayDrag(itemId)
    draggedSlot = event.start && formatDateTimePreview(event.start, event.allDay, locale())
    showDraggedSlot()
  },

  // Comes before the drop.
  eventDragStop({ event, jsEvent }: EventDragStopArg) {
    // Cleared first, so that a key pressed or let go from here on doesn't bring the preview back.
    draggedSlot = null
    setCalendarDrag({ preview: null })
    // Without a pointer: Escape has closed the list of a full day, in which the drag began.
    isTaken = !jsEvent
    // There is no point to look under, so both drags just end. The flag stays true, and a drop
    // that still follows is reverted.
    if (isTaken) return endGestures()
    const point = pointOf(jsEvent)
    // The tree is asked first. The tray gets the point only if the tree declines, so one release
    // can't land in both.
    isTaken = finishTreeDrag(point)
    if (isTaken) stopTrayDrag()
    else isTaken = finishTrayDrag(resolveItemId(event.id), point)
  },

  eventDrop(drop: EventDropArg) {
    const wasTaken = isTaken || takeCancelledDrag()
    isTaken = false
    if (wasTaken || !drop.event.start) drop.revert()
    else if (keys.isCopyHeldFromPointer(drop.jsEvent)) void copyEvent(drop)
    else void moveEvent(drop)
  },

  eventResizeStart({ event }) {
    begin()
    const { start, end } = event
    setCalendarDrag({ preview: start && end && formatTimedRangePreview(start, end, locale()) })
  },
  eventResizeStop: () => setCalendarDrag({ preview: null }),
  eventResize: (change: EventResizeDoneArg) => void pullEvent(change),

  eventClick({ event, jsEvent }: EventClickArg) {
    quickAddCommands.cancel()
    const itemId = resolveItemId(event.id)
    const source = sourceOf(event)
    const facts = {
      onBoard: source.on_board,
      done: source.status === doneColumnOf(source.project_id),
    }
    // Shift comes with the click itself, Delete from the tracker.
    const held = { shiftKey: jsEvent.shiftKey, deleteHeld: keys.isDeleteHeld }
    switch (resolveCalendarClickAction(held, facts)) {
      case 'delete':
        // Deleting gets the event itself, while the other two actions get the id of the item that
        // the occurrence belongs to.
        return requestEventDelete(source)
      case 'complete':
        return void completeItem(itemId)
      case 'open':
        return useAppStore.getState().openItem(itemId)
    }
  },

  // A task from beside the grid.
  drop({ draggedEl, date, allDay }: DropArg) {
    const itemId = draggedEl.getAttribute('data-zelkora-item-id')
    if (takeCancelledDrag() || !itemId) return
    void dropTask(itemId, date, allDay)
  },
}

// The grid takes every press with Ctrl for a right click, as it is on a Mac: elsewhere nothing would be
// dragged by it, and so nothing copied. The drop tells by itself whether the key is held.
export function allowCopyingPress(press: MouseEvent): void {
  if (!press.ctrlKey || uiPlatform() === 'darwin') return
  // A press beside the events keeps its Ctrl.
  if (resolveCalendarEventIdAtTarget(press.target)) {
    // An own property hides the getter that the press inherits. The grid must see the press after
    // this. The later drop carries an event of its own, whose ctrlKey is untouched.
    Object.defineProperty(press, 'ctrlKey', { value: false })
  }
}

/**
 * Leaves isTaken alone: eventDragStop sets it just before and needs it until the drop.
 */
export function endGestures(): void {
  stopTreeDrag()
  stopTrayDrag()
  setCalendarDrag({ preview: null })
  draggedSlot = null
}

/**
 * Both a drag and a pull first close what is open over the grid.
 */
function begin(): void {
  quickAddCommands.cancel()
  dropTimeCard.close()
}

async function moveEvent({ event, oldEvent, revert }: EventDropArg): Promise<void> {
  const { start, allDay } = event
  if (!start) return
  // Without a former start the undo text names the event by its title.
  const from = oldEvent.start
  const label = (moment: Date, isWholeDay: boolean) =>
    formatDateTimePreview(moment, isWholeDay, locale())
  const item = await rescheduleWithUndo({
    itemId: resolveItemId(event.id),
    // Worked out from the item that rescheduleWithUndo hands in, not from one read earlier. The
    // length is taken from the event as it was before the drop.
    change: now =>
      scheduleAfterMove(now, { from, to: start, allDay, durationMs: lengthOf(oldEvent, now) }),
    from: from ? label(from, oldEvent.allDay) : event.title,
    to: label(start, allDay),
  })
  if (!item) revert()
}

async function copyEvent({ event, oldEvent, revert }: EventDropArg): Promise<void> {
  const { start, allDay } = event
  // The original goes back at once, even if the copy can't be made. The new item takes the dropped
  // slot, which was read above.
  revert()
  const itemId = resolveItemId(event.id)
  if (!start) return
  const durationMs = lengthOf(oldEvent, itemOf(itemId))
  await duplicateItem(itemId, buildScheduleFieldsForCreate(start, allDay, durationMs))
}

async function pullEvent({ event, oldEvent, revert }: EventResizeDoneArg): Promise<void> {
  setCalendarDrag({ preview: null })
  const { start, end } = event
  if (!start || !end) return revert()
  const durationMs = pulledDurationMs(start, end, CALENDAR_SLOT_MINUTES)
  const label = (from: Date | null, to: Date | null) =>
    from && to ? formatTimedRangePreview(from, to, locale()) : event.title
  const item = await rescheduleWithUndo({
    itemId: resolveItemId(event.id),
    // Either edge can be pulled, so the start may change too. For 10:00–11:00 pulled up to 09:30,
    // from is 10:00, to is 09:30, and the length is worked out from 09:30–11:00.
    change: now =>
      scheduleAfterMove(now, { from: oldEvent.start, to: start, allDay: false, durationMs }),
    from: label(oldEvent.start, oldEvent.end),
    to: label(start, end),
  })
  if (!item) revert()
}

function lengthOf({ start, end, allDay }: EventApi, item: Item | undefined): number {
  // Without an item the stored length is taken as one slot: 30 × 60,000 = 1,800,000 ms.
  const storedMs = item ? getScheduleDurationMs(item) : CALENDAR_SLOT_MINUTES * 60_000
  return eventDurationMs(start, end, allDay, storedMs)
}

// A finger's event has no place itself.
function pointOf(event: MouseEvent | TouchEvent): Point {
  // When a finger lifts, it is no longer among the touches, but still among the changed ones.
  const { clientX: x, clientY: y } = 'changedTouches' in event ? event.changedTouches[0]! : event
  return { x, y }
}

function showDraggedSlot(): void {
  // The tracker calls this for Delete too, and also when no drag is under way.
  if (draggedSlot === null) return
  const preview = keys.isCopyHeld
    ? t('calendar.copyPreview', { preview: draggedSlot })
    : draggedSlot
  setCalendarDrag({ preview })
}

function itemOf(itemId: string): Item | undefined {
  return itemById(useItemsStore.getState().items, itemId)
}

function locale() {
  return readCachedLocale() ?? DEFAULT_LOCALE
}
