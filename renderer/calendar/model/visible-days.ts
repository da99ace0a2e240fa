import { addDays, differenceInCalendarDays, startOfDay } from 'date-fns'
import type { CalendarEventBounds } from '../../../shared/schedule/calendar-slots'
import { localTimeString, safeParseISO } from '../../../shared/schedule/days'
import type { CalendarSettings } from '../../../shared/settings/record'

// Which days the calendar shows, and which events can be seen on them.

export interface DayRange {
  from: string
  toExclusive: string
}

const NO_HIDDEN_DAYS: number[] = []

// The same list as long as the settings are the same: with a new one the grid begins anew. A week
// has at least one day.
export function hiddenDaysOf({ weekendMode, weekendDays }: CalendarSettings): number[] {
  const isHidden = weekendMode === 'hide' && new Set(weekendDays).size < 7
  return isHidden ? weekendDays : NO_HIDDEN_DAYS
}

export function weekendClasses({ weekendMode, weekendDays }: CalendarSettings): string[] {
  if (weekendMode !== 'highlight') return []
  return ['zelkora-cal-weekends-highlight', ...weekendDays.map(day => `zelkora-we-${day}`)]
}

// An event that is longer has a day that is shown, whichever are hidden.
const SPAN_CAP_DAYS = 62

export function firstVisibleDayOfEvent(
  { start, end }: Pick<CalendarEventBounds, 'start' | 'end'>,
  hiddenDays: readonly number[],
): Date | null {
  const startsAt = safeParseISO(start)
  if (!startsAt) return null
  const first = startOfDay(startsAt)
  if (hiddenDays.length === 0) return first
  const days = Math.max(0, differenceInCalendarDays(lastDayBefore(end) ?? first, first))
  for (let day = 0; day <= Math.min(days, SPAN_CAP_DAYS); day++) {
    const date = addDays(first, day)
    if (!hiddenDays.includes(date.getDay())) return date
  }
  return days >= SPAN_CAP_DAYS ? first : null
}

export function firstVisibleDayFrom(day: Date, hiddenDays: readonly number[]): Date {
  const first = startOfDay(day)
  const week = Array.from({ length: 7 }, (_, days) => addDays(first, days))
  return week.find(date => !hiddenDays.includes(date.getDay())) ?? first
}

export function hasVisibleEvent(
  events: readonly Pick<CalendarEventBounds, 'start' | 'end'>[],
  hiddenDays: readonly number[],
): boolean {
  return events.some(event => firstVisibleDayOfEvent(event, hiddenDays) !== null)
}

export function findNearestVisibleEventDay(
  events: readonly Pick<CalendarEventBounds, 'start' | 'end'>[],
  hiddenDays: readonly number[],
): Date | null {
  let nearest: Date | null = null
  for (const event of events) {
    const day = firstVisibleDayOfEvent(event, hiddenDays)
    if (day && (!nearest || day < nearest)) nearest = day
  }
  return nearest
}

// Where the day is, or where the work begins.
export function scrollTimeForWorkDay(workDayStart: string, now: Date): string {
  const time = localTimeString(now)
  return `${time >= workDayStart ? time : workDayStart}:00`
}

// An end at midnight belongs to the day before.
function lastDayBefore(end: string | undefined): Date | null {
  const endsAt = safeParseISO(end)
  if (!endsAt) return null
  const day = startOfDay(endsAt)
  return day.getTime() === endsAt.getTime() ? addDays(day, -1) : day
}
