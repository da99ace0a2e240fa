import { create } from 'zustand'
import type { CalendarEvent } from '../../shared/items/lists'
import { resolveItemId } from '../../shared/schedule/occurrence-schedule'
import { keepUnchanged } from '../shell'
import { invoke, localizeIpcError, translateCached as t, useToastStore } from '../ui'
import type { CalendarScope } from './calendar-scope'
import { type CalendarGridEvent, gridEvents } from './model/grid-event'
import type { DayRange } from './model/visible-days'

// The events on the grid. The backend works them out for a range of days; here is only its last
// answer.

interface CalendarEvents {
  events: readonly CalendarGridEvent[]
  // What they were read for. Null: nothing was read yet.
  loaded: { range: DayRange; scopeKey: string } | null
}

const CLOSED: CalendarEvents = { events: [], loaded: null }

export const useCalendarEvents = create<CalendarEvents>(() => CLOSED)

interface Wanted {
  range: DayRange
  scope: CalendarScope
}

let wanted: Wanted | null = null
let newestLoad = 0
let rows: readonly CalendarEvent[] = []
let runningWrites = 0
// The grid moves an event where it was dropped, before it is stored there. From then on it shows
// something else than the last answer.
let isGridAhead = false
// The one in which the grid placed its events.
let shownZone = timeZone()

export function timeZone(): string {
  return new Intl.DateTimeFormat().resolvedOptions().timeZone
}

export function loadEvents(range: DayRange, scope: CalendarScope): Promise<void> {
  wanted = { range, scope }
  return reloadCalendarEvents()
}

// Tells of its failure. What is shown stays then.
async function reloadCalendarEvents(): Promise<void> {
  if (!wanted) return
  newestLoad += 1
  const own = newestLoad
  const { range, scope } = wanted
  try {
    const answer = await readEvents(range, scope.projectIds)
    // While something is written the answer may be older than what the grid shows. It is read
    // again then.
    if (own === newestLoad && runningWrites === 0) adopt(answer, { range, scope })
  } catch (error) {
    if (own !== newestLoad) return
    const message = localizeIpcError(error, t('calendar.eventsLoadFailed'))
    useToastStore.getState().push(message, 'error')
  }
}

export function readEvents(
  { from, toExclusive }: DayRange,
  projectIds: readonly string[],
): Promise<CalendarEvent[]> {
  return invoke('calendar:events', { from, to: toExclusive, projectIds: [...projectIds] })
}

// Around each write that moves events.
export async function whileEventsMove<Answer>(write: () => Promise<Answer>): Promise<Answer> {
  runningWrites += 1
  isGridAhead = true
  try {
    return await write()
  } finally {
    runningWrites -= 1
    if (runningWrites === 0) void reloadCalendarEvents()
  }
}

// What was dropped out of the grid is gone at once. It comes back with the next answer if it is
// still there. Not before the grid has put the event back to where the drag began.
export function hideEventsOf(itemId: string): void {
  queueMicrotask(() => {
    isGridAhead = true
    useCalendarEvents.setState(({ events }) => ({
      events: events.filter(({ id }) => resolveItemId(id) !== itemId),
    }))
  })
}

export function closeCalendarEvents(): void {
  wanted = null
  newestLoad += 1
  rows = []
  useCalendarEvents.setState(CLOSED)
}

// For the grid a new list is a whole new calendar: it gets one only when something changed.
function adopt(answer: CalendarEvent[], { range, scope }: Wanted): void {
  const next = keepUnchanged(rows, answer)
  const zone = timeZone()
  const isSame = next === rows && !isGridAhead && zone === shownZone
  rows = next
  shownZone = zone
  isGridAhead = false
  useCalendarEvents.setState({
    loaded: { range, scopeKey: scope.key },
    ...(!isSame && { events: gridEvents(next) }),
  })
}
