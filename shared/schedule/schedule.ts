import { addMilliseconds, isValid, parseISO } from 'date-fns'
import type { Item } from '../records'

// When an item takes place: on whole days, or from one moment to another. Days are the user's
// own ("yyyy-MM-dd"), moments are stored as ISO texts.

export type ScheduleFields = Partial<
  Pick<Item, 'due_date' | 'due_end_date' | 'scheduled_at' | 'scheduled_end_at' | 'all_day'>
>

// Of what has a start but no end.
export const DEFAULT_DURATION_MS = 60 * 60 * 1000
// Of what gets its first time by a drop into the calendar.
export const TRAY_DROP_DURATION_MINUTES = 30

// Older items don't say it.
export function isAllDay({ all_day, scheduled_at }: ScheduleFields): boolean {
  return all_day ?? !scheduled_at
}

// Null when the stored end is missing, unreadable or not after the start.
export function getTimedSlot(item: ScheduleFields): { start: Date; end: Date } | null {
  const start = safeParseISO(item.scheduled_at)
  const end = safeParseISO(item.scheduled_end_at)
  return start && end && end > start ? { start, end } : null
}

export function safeParseISO(text: string | null | undefined): Date | null {
  const date = parseISO(text ?? '')
  return isValid(date) ? date : null
}

export function calendarSlotToDate(dateKey: string, time: string | null): Date {
  const [year = Number.NaN, month = 1, day = 1] = dateKey.split('-').map(Number)
  const [hours = 0, minutes = 0] = (time ?? '').split(':').map(Number)
  return new Date(year, month - 1, day, hours, minutes)
}

// What an item dropped there is rescheduled to. It keeps its length.
export function scheduleAtSlot(
  item: ScheduleFields,
  { dateKey, time }: { dateKey: string; time: string | null },
): { due: string } | { scheduled_at: string; scheduled_end_at: string } {
  if (time === null) return { due: dateKey }
  const start = calendarSlotToDate(dateKey, time)
  const end = addMilliseconds(start, durationMs(item))
  return { scheduled_at: start.toISOString(), scheduled_end_at: end.toISOString() }
}

function durationMs(item: ScheduleFields): number {
  const slot = getTimedSlot(item)
  if (slot) return slot.end.getTime() - slot.start.getTime()
  const isTimed = !isAllDay(item) && safeParseISO(item.scheduled_at) !== null
  return isTimed ? DEFAULT_DURATION_MS : TRAY_DROP_DURATION_MINUTES * 60 * 1000
}
