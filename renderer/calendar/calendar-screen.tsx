import { type RefObject, useEffect, useMemo, useRef, useState } from 'react'
import { registerDragSurface } from '../dnd'
import { useItemsStore } from '../items'
import { useAtRefresh, useProjectsStore } from '../projects'
import { useAppStore } from '../shell'
import { cn, observeSize, useLocaleTag } from '../ui'
import { useSidebarSurfaceMode } from '../workspace'
import { closeCalendarEvents, loadEvents, timeZone, useCalendarEvents } from './calendar-events'
import { useCalendarHotkeys } from './calendar-hotkeys'
import { type CalendarScope, useCalendarScope } from './calendar-scope'
import { CalendarToolbar } from './calendar-toolbar'
import { closeCalendarView, useCalendarView } from './calendar-view'
import { useCalendarDrag } from './drag/calendar-drag'
import { type CalendarDropAdapter, calendarSurface } from './drag/calendar-surface'
import { DragChip } from './drag/drag-chip'
import { createCalendarDropAdapter } from './drag/drop-adapter'
import { CalendarDropHighlight } from './drag/drop-highlight'
import { dropTimeCard, scheduleDropped, useDropTimeCard } from './drag/drop-schedule'
import { CalendarDropTimeCard } from './drag/drop-time-card'
import { useEmptyInfo } from './empty/empty-lookup'
import { CalendarEmptyState } from './empty/empty-state'
import { EventDeleteQuestion } from './events/event-actions'
import { allowCopyingPress, endGestures, followCalendarKeys } from './events/event-gestures'
import { useEventFocus } from './events/use-event-focus'
import { CalendarGrid } from './grid/calendar-grid'
import { EventIcons } from './grid/event-icons'
import { continueFlash } from './grid/flash'
import { shownGrid } from './grid/grid-api'
import { useEventMenu } from './menu/event-menu'
import type { CalendarGridEvent } from './model/grid-event'
import { type DayRange, hasVisibleEvent, hiddenDaysOf, weekendClasses } from './model/visible-days'
import { CalendarQuickAdd, keepOpenedCard } from './quick-add/quick-add'
import { quickAddCommands, useQuickAdd } from './quick-add/quick-add-commands'
import { rescheduleUndo } from './schedule/reschedule-undo'
import { CalendarBoardTray, useTrayTasks } from './tray/board-tray'
import { TrayDropStrip } from './tray/tray-drop'
import './calendar.css'

// Three events side by side in a day of the week have no room for a word there.
const NARROW_BELOW_PX = 900

const NO_EVENTS: readonly CalendarGridEvent[] = []

export function CalendarScreen() {
  const container = useRef<HTMLDivElement>(null)
  // While a page covers it, the calendar waits as it is.
  const isActive = useSidebarSurfaceMode() === 'overlay'
  const scope = useCalendarScope()
  const settings = useAppStore(state => state.calendarSettings)
  const locale = useLocaleTag()
  const range = useCalendarView(state => state.range)
  const quickAdd = useQuickAdd(state => state.quickAdd)
  const hiddenDays = hiddenDaysOf(settings)
  const { events, isEmpty } = useShownEvents({ isActive, range, scope, hiddenDays })
  const emptyInfo = useEmptyInfo(isEmpty, range, scope, hiddenDays)
  const trayTasks = useTrayTasks(scope)
  const timeCard = useDropTimeCard(state => state.card)
  const isDragging = useCalendarDrag(state => state.preview !== null)
  const dropAdapter = useDropAdapter(container)
  const menu = useEventMenu()
  const focusKeeping = useEventFocus(events)
  useCalendarHotkeys(isActive && !quickAdd && !isDragging)
  useEffect(() => (isActive ? followCalendarKeys() : undefined), [isActive])
  // The grid only hears of the window's size. Tray and sidebar change its own as well.
  const [isNarrow, setNarrow] = useState(false)
  useEffect(() => {
    const element = container.current!
    return observeSize([element], () => {
      setNarrow(element.clientWidth < NARROW_BELOW_PX)
      shownGrid()?.updateSize()
    })
  }, [])

  // biome-ignore lint/correctness/useExhaustiveDependencies: what is open belongs to what was shown
  useEffect(() => () => dropTimeCard.close(), [range, locale])
  // A new task names its day itself: whoever types it can look at another week meanwhile. It doesn't
  // stay behind a page, nor in another project or language.
  // biome-ignore lint/correctness/useExhaustiveDependencies: it belongs to what was shown
  useEffect(() => () => quickAddCommands.cancel(), [isActive, locale, scope.key])
  useEffect(
    () => () => {
      endGestures()
      rescheduleUndo.close()
      closeCalendarEvents()
      closeCalendarView()
    },
    [],
  )

  return (
    <div className="flex h-full flex-col bg-surface">
      <CalendarToolbar />
      {/* biome-ignore lint/a11y/noStaticElementInteractions: events open by their own keys */}
      <div
        ref={container}
        onContextMenu={menu.onContextMenu}
        onMouseDownCapture={press => {
          allowCopyingPress(press.nativeEvent)
          if (quickAdd) keepOpenedCard(press.nativeEvent)
        }}
        {...focusKeeping}
        className={cn('calendar relative min-h-0 flex-1 px-4 pb-4', weekendClasses(settings))}
      >
        <EventIcons />
        <CalendarGrid isNarrow={isNarrow} events={events} settings={settings} />
        {emptyInfo && (
          // Hidden, not removed: the button gets the keyboard back.
          <div hidden={quickAdd !== null}>
            <CalendarEmptyState info={emptyInfo} />
          </div>
        )}
        {quickAdd && (
          <CalendarQuickAdd key={quickAdd.label} quickAdd={quickAdd} container={container} />
        )}
        {timeCard && (
          <CalendarDropTimeCard key={timeCard.itemId} card={timeCard} container={container} />
        )}
        <CalendarDropHighlight container={container} adapter={dropAdapter} />
        <DragChip />
        {trayTasks.length === 0 && <TrayDropStrip />}
      </div>
      <CalendarBoardTray tasks={trayTasks} scope={scope} />
      {menu.element}
      <EventDeleteQuestion />
    </div>
  )
}

interface Shown {
  isActive: boolean
  range: DayRange | null
  scope: CalendarScope
  hiddenDays: readonly number[]
}

// Reads the events whenever they may have changed. Behind a page nothing is read: each letter that
// is saved there changes an item.
function useShownEvents({ isActive, range, scope, hiddenDays }: Shown) {
  const items = useItemsStore(state => (isActive ? state.items : null))
  const projects = useProjectsStore(state => state.projects)
  const zone = useAtRefresh(timeZone)
  const { events: loadedEvents, loaded } = useCalendarEvents()
  const isOfScope = loaded?.scopeKey === scope.key
  // The tasks of another project aren't shown for a moment, not even until the answer is there.
  const events = isOfScope ? loadedEvents : NO_EVENTS
  // biome-ignore lint/correctness/useExhaustiveDependencies: items and projects are what events show, at the hours of the zone
  useEffect(() => {
    if (isActive && range) void loadEvents(range, scope)
  }, [isActive, range, scope, items, projects, zone])
  // biome-ignore lint/correctness/useExhaustiveDependencies: the events that light up are drawn anew
  useEffect(() => {
    continueFlash()
    // The hours share the height that the events of whole days leave them.
    const grid = shownGrid()
    if (grid?.view.type === 'dayGridMonth') return
    const frame = requestAnimationFrame(() => grid?.updateSize())
    return () => cancelAnimationFrame(frame)
  }, [events])
  const isEmpty = useMemo(() => !hasVisibleEvent(events, hiddenDays), [events, hiddenDays])
  return { events, isEmpty: isEmpty && isOfScope && loaded.range === range }
}

// Pages of the tree can be dropped onto the grid.
function useDropAdapter(container: RefObject<HTMLElement | null>): CalendarDropAdapter | null {
  const [adapter, setAdapter] = useState<CalendarDropAdapter | null>(null)
  useEffect(() => {
    if (!container.current) return
    const created = createCalendarDropAdapter(container.current)
    const unregister = registerDragSurface(calendarSurface(created, scheduleDropped))
    setAdapter(created)
    return () => {
      unregister()
      created.dispose()
    }
  }, [container])
  return adapter
}
