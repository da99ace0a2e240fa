import { useEffect, useMemo, useRef } from 'react'
import { useItemsStore } from '../items'
import { useProjectsStore } from '../projects'
import { cn, useLocaleTag } from '../ui'
import { useSidebarSurfaceMode } from '../workspace'
import { closeCalendarEvents, loadEvents, useCalendarEvents } from './calendar-events'
import { useCalendarHotkeys } from './calendar-hotkeys'
import { type CalendarScope, useCalendarScope } from './calendar-scope'
import { useCalendarSettings, weekendClasses } from './calendar-settings'
import { CalendarToolbar } from './calendar-toolbar'
import { closeCalendarView, useCalendarView } from './calendar-view'
import { useEmptyInfo } from './empty/empty-lookup'
import { CalendarEmptyState } from './empty/empty-state'
import { CalendarGrid } from './grid/calendar-grid'
import { EventIcons } from './grid/event-icons'
import { continueFlash } from './grid/flash'
import type { CalendarGridEvent } from './model/grid-event'
import { type DayRange, hasVisibleEvent, hiddenDaysOf } from './model/visible-days'
import { CalendarQuickAdd } from './quick-add/quick-add'
import { quickAddCommands, useQuickAdd } from './quick-add/quick-add-commands'
import './calendar.css'

const NO_EVENTS: readonly CalendarGridEvent[] = []

export function CalendarScreen() {
  const container = useRef<HTMLDivElement>(null)
  // While a page covers it, the calendar waits as it is.
  const isActive = useSidebarSurfaceMode() === 'overlay'
  const scope = useCalendarScope()
  const settings = useCalendarSettings()
  const locale = useLocaleTag()
  const range = useCalendarView(state => state.range)
  const quickAdd = useQuickAdd(state => state.quickAdd)
  const hiddenDays = hiddenDaysOf(settings)
  const { events, isEmpty } = useShownEvents({ isActive, range, scope, hiddenDays })
  const emptyInfo = useEmptyInfo(isEmpty, range, scope, hiddenDays)
  useCalendarHotkeys(isActive && !quickAdd)

  // biome-ignore lint/correctness/useExhaustiveDependencies: what is open belongs to what was shown
  useEffect(() => quickAddCommands.cancel, [range, locale])
  useEffect(
    () => () => {
      closeCalendarEvents()
      closeCalendarView()
    },
    [],
  )

  return (
    <div className="flex h-full flex-col bg-surface">
      <CalendarToolbar />
      <div
        ref={container}
        className={cn('calendar relative min-h-0 flex-1 px-4 pb-4', weekendClasses(settings))}
      >
        <EventIcons />
        <CalendarGrid events={events} settings={settings} />
        {emptyInfo && !quickAdd && <CalendarEmptyState info={emptyInfo} />}
        {quickAdd && (
          <CalendarQuickAdd key={quickAdd.label} quickAdd={quickAdd} container={container} />
        )}
      </div>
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
  const items = useItemsStore(state => state.items)
  const projects = useProjectsStore(state => state.projects)
  const { events: loadedEvents, loaded } = useCalendarEvents()
  const isOfScope = loaded?.scopeKey === scope.key
  // Those of another project aren't shown for a moment, not even until the answer is there.
  const events = isOfScope ? loadedEvents : NO_EVENTS
  // biome-ignore lint/correctness/useExhaustiveDependencies: items and projects are what events show
  useEffect(() => {
    if (isActive && range) void loadEvents(range, scope)
  }, [isActive, range, scope, items, projects])
  // biome-ignore lint/correctness/useExhaustiveDependencies: the events that light up are drawn anew
  useEffect(continueFlash, [events])
  const isEmpty = useMemo(() => !hasVisibleEvent(events, hiddenDays), [events, hiddenDays])
  return { events, isEmpty: isEmpty && isOfScope && loaded.range === range }
}
