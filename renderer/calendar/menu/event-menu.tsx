/*
 * Opens a menu for the event under a right click and runs what is chosen in it. The press is
 * traced to an event id and from there to the loaded event, whose facts decide the rows. A chosen
 * action is first looked up among the calendar's own, and otherwise goes to the board's action
 * with the item behind the event.
 */
import { type MouseEvent, useState } from 'react'
import type { CalendarEvent } from '../../../shared/items/lists'
import { resolveItemId } from '../../../shared/schedule/occurrence-schedule'
import { ItemMenu, runBoardItemAction } from '../../board'
import {
  buildCalendarTreeMoveTargets,
  buildItemActionMenu,
  currentPlaces,
  hasEnabledMoveTargets,
  type ItemActionFacts,
} from '../../items'
import { useAppStore } from '../../shell'
import { useT } from '../../ui'
import { useCalendarEvents } from '../calendar-events'
import { completeItem, requestEventDelete, withItem } from '../events/event-actions'
import { resolveCalendarEventIdAtTarget } from '../grid/event-content'
import { quickAddCommands } from '../quick-add/quick-add-commands'
import {
  doneColumnOf,
  moveToBoard,
  resolveLeaveAction,
  runUnschedule,
} from '../schedule/unschedule'

/**
 * Holds the event itself and not its id, so an open menu keeps its subject when the list of events
 * is replaced.
 */
interface OpenMenu {
  anchor: { x: number; y: number }
  event: CalendarEvent
}

// The menu of the event under the pointer.
export function useEventMenu() {
  const t = useT()
  const [menu, setMenu] = useState<OpenMenu | null>(null)

  function onContextMenu(press: MouseEvent) {
    const id = resolveCalendarEventIdAtTarget(press.target)
    // Beside an event the browser's own menu stays.
    if (!id) return
    // Comes before the lookup: an event still drawn but gone from the store opens neither menu.
    press.preventDefault()
    quickAddCommands.cancel()
    const found = useCalendarEvents.getState().events.find(each => each.id === id)
    if (!found) return
    const anchor = { x: press.clientX, y: press.clientY }
    setMenu({ anchor, event: found.extendedProps.source })
  }

  const element = menu && (
    <ItemMenu
      anchor={menu.anchor}
      rows={buildItemActionMenu('calendarMenu', factsOf(menu.event), t)}
      onAction={id => runEventAction(id, menu.event)}
      onClose={() => setMenu(null)}
    />
  )
  return { onContextMenu, element }
}

/**
 * Worked out anew whenever the open menu renders. The done column depends on the event's project,
 * so the same status can be done in one project and not in another.
 */
function factsOf(event: CalendarEvent): ItemActionFacts {
  return {
    selectionCount: 1,
    onBoard: event.on_board,
    done: event.status === doneColumnOf(event.project_id),
    recurring: Boolean(event.recurrence),
    hasSchedule: true,
    canOpenFullscreen: true,
    canArchive: true,
    moveToBoardClearsDate: true,
    canMoveToBoard: resolveLeaveAction(resolveItemId(event.id)) === 'to-board',
    // A copy would show what a lock hides.
    canDuplicate: !event.locked,
    canMoveToTree: hasEnabledMoveTargets(
      buildCalendarTreeMoveTargets({
        ...currentPlaces(),
        currentProjectId: event.project_id,
        onBoard: event.on_board,
      }),
    ),
  }
}

function runEventAction(id: string, event: CalendarEvent): void {
  const itemId = resolveItemId(event.id)
  const { openItem } = useAppStore.getState()
  // Partial, so that an id without an entry reads as undefined and falls through to the board.
  // Both ways of clearing the date end in runUnschedule.
  const own: Partial<Record<string, () => unknown>> = {
    open: () => openItem(itemId),
    'open-fullscreen': () => openItem(itemId, { fullscreen: true }),
    complete: () => completeItem(itemId),
    'to-board': () => moveToBoard(itemId),
    'due-clear': () => runUnschedule(itemId),
    'unschedule-series': () => runUnschedule(itemId),
    delete: () => requestEventDelete(event),
  }
  const run = own[id]
  if (run) void run()
  else void withItem(itemId, item => runBoardItemAction(id, [item], { clearsSelection: false }))
}
