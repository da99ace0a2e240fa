import { addDays, max } from 'date-fns'
import type { CalendarEvent } from '../../shared/items/lists'
import { localDateString, parseDay, safeParseISO } from '../../shared/schedule/days'
import {
  applyOccurrenceToSchedule,
  occurrenceId,
  recurrenceOf,
} from '../../shared/schedule/occurrence-schedule'
import { expandRecurrence, getRecurrenceAnchor } from '../../shared/schedule/recurrence'
import {
  getEffectiveScheduleEnd,
  getTimedSlot,
  isAllDay,
  type ScheduleFields,
} from '../../shared/schedule/schedule'
import { compareUnits } from '../../shared/text/compare-units'
import type { Basis } from '../basis'

type EventRow = Omit<CalendarEvent, 'all_day' | 'on_board' | 'locked'> & {
  all_day: number
  on_board: number
  locked: number
}

// What takes place from one day up to another, which is no longer part of it: an event for each
// occurrence, in the order of their starts.
export function calendarEvents(
  { store }: Pick<Basis, 'store'>,
  { from, to, projectIds }: { from: string; to: string; projectIds: string[] },
): CalendarEvent[] {
  const start = parseDay(from)
  const end = parseDay(to)
  if (!start || !end || start >= end || projectIds.length === 0) return []
  return store
    .all<EventRow>(SCHEDULED, { projects: JSON.stringify(projectIds) })
    .flatMap(row => occurrencesOf(toEvent(row), from, to))
    .map(event => ({ event, span: spanOf(event) }))
    .filter(({ span }) => span && span.start < end && span.end > start)
    .sort(
      (a, b) =>
        Number(a.span?.start) - Number(b.span?.start) || compareUnits(a.event.id, b.event.id),
    )
    .map(({ event }) => event)
}

// The condition is that of the index.
const SCHEDULED = `
  SELECT items.id, items.title, items.type, items.due_date, items.due_end_date,
    items.scheduled_at, items.scheduled_end_at, items.all_day, items.status,
    coalesce(items.priority, 'medium') AS priority, items.project_id, items.on_board,
    items.recurrence, items.locked, projects.name AS project_name, projects.color AS project_color
  FROM items JOIN projects ON projects.id = items.project_id
  WHERE items.project_id IN (SELECT value FROM json_each(:projects)) AND items.deleted_at IS NULL
    AND (items.due_date IS NOT NULL OR items.scheduled_at IS NOT NULL)`

function toEvent(row: EventRow): CalendarEvent {
  return {
    ...row,
    all_day: row.all_day === 1,
    on_board: row.on_board === 1,
    locked: row.locked === 1,
  }
}

function occurrencesOf(event: CalendarEvent, from: string, to: string): CalendarEvent[] {
  const rule = recurrenceOf(event)
  if (!rule) return [event]
  const anchor = getRecurrenceAnchor(event.due_date, event.scheduled_at)
  if (!anchor) return []
  const allDay = isAllDay(event)
  const slot = getTimedSlot(event)
  return expandRecurrence(rule, anchor, firstDay(from, slot), to, allDay).map(
    ({ date, dateKey }) => ({
      ...event,
      ...applyOccurrenceToSchedule(anchor, date, allDay, slot),
      id: occurrenceId(event.id, dateKey),
    }),
  )
}

// What began before the first day can reach into it.
function firstDay(from: string, slot: { start: Date; end: Date } | null): string {
  const lengthMs = slot ? slot.end.getTime() - slot.start.getTime() : 0
  const first = safeParseISO(from) as Date // Read before.
  return localDateString(addDays(first, -Math.ceil(lengthMs / DAY_MS) - 1))
}

const DAY_MS = 24 * 60 * 60 * 1000

// Null: its start can't be read, and no calendar could show it.
function spanOf(event: ScheduleFields): { start: Date; end: Date } | null {
  if (isAllDay(event)) {
    const start = safeParseISO(event.due_date)
    const last = safeParseISO(event.due_end_date) ?? start
    return start && last && { start, end: addDays(max([start, last]), 1) }
  }
  const start = safeParseISO(event.scheduled_at)
  const end = safeParseISO(getEffectiveScheduleEnd(event))
  // A moment takes time too: else it would be lost on the border of two ranges.
  return start && { start, end: end && end > start ? end : new Date(start.getTime() + 1) }
}
