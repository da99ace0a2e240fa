import type { EventInput } from '@fullcalendar/core'
import type { CalendarEvent } from '../../../shared/items/lists'
import {
  type CalendarEventBounds,
  getCalendarEventBounds,
} from '../../../shared/schedule/calendar-slots'
import { crowdClasses } from './event-overlap'

// An event as the grid takes it. What it stands for comes along whole.
export interface CalendarGridEvent extends CalendarEventBounds {
  start: string
  id: string
  title: string
  durationEditable: boolean
  classNames: string[]
  extendedProps: { source: CalendarEvent }
}

export function gridEvents(rows: readonly CalendarEvent[]): CalendarGridEvent[] {
  const events = rows.flatMap(source => {
    const { start, allDay, ...end } = getCalendarEventBounds(source)
    if (!start) return []
    const { id, title, type } = source
    // What is no task has no end that could be pulled.
    const durationEditable = type === 'task' && !allDay
    return { id, title, start, ...end, allDay, durationEditable, extendedProps: { source } }
  })
  const classes = crowdClasses(events)
  return events.map((event, place) => ({ ...event, classNames: classes[place] ?? [] }))
}

// The grid knows its events' own fields as anything.
export function sourceOf(event: Pick<EventInput, 'extendedProps'>): CalendarEvent {
  return event.extendedProps?.source as CalendarEvent
}
