import { addDays, format, set, subMilliseconds } from 'date-fns'
import { ARCHIVED_STATUS } from '../board/columns'
import { type Item, isPage } from '../records'
import type { Locale } from '../settings/record'
import {
  addClockMs,
  clockMsBetween,
  getDateLocale,
  localDateString,
  localTimeString,
  parseDay,
  safeParseISO,
} from './days'
import {
  DEFAULT_DURATION_MS,
  getEffectiveScheduleEnd,
  getTimedSlot,
  hasSchedule,
  isAllDay,
  type ScheduleFields,
  type SchedulePatch,
  timedSlot,
  wholeDays,
} from './schedule'
import { shiftDayByDelta } from './schedule-range'

// Between schedules and the cells of a calendar's grid. The grid counts days up to the one that
// is no longer part of an event; schedules name the last one that is.

// Of what gets its first time by a drop into the calendar.
export const TRAY_DROP_DURATION_MINUTES = 30

export interface CalendarEventBounds {
  start: string | null
  end?: string
  allDay: boolean
}

export type CalendarReschedulePayload =
  { id: string; due: string } | { id: string; scheduled_at: string; scheduled_end_at: string }

export function getCalendarEventBounds(item: ScheduleFields): CalendarEventBounds {
  const allDay = !hasSchedule(item) || isAllDay(item)
  const start = (allDay ? item.due_date : item.scheduled_at) || null
  if (!start) return { start, allDay }
  const lastDay = allDay ? parseDay(item.due_end_date || item.due_date) : null
  // From noon: where clocks change at midnight, a day later is not always the next day.
  const end = allDay
    ? lastDay && localDateString(addDays(set(lastDay, { hours: 12 }), 1))
    : getEffectiveScheduleEnd(item)
  return end ? { start, end, allDay } : { start, allDay }
}

export function getScheduleDurationMs(item: ScheduleFields): number {
  const slot = getTimedSlot(item)
  return slot ? clockMsBetween(slot.start, slot.end) : DEFAULT_DURATION_MS
}

export function eventDurationMs(
  start: Date | null,
  end: Date | null,
  allDay: boolean,
  fallbackMs: number,
): number {
  return !allDay && start && end && end > start ? clockMsBetween(start, end) : fallbackMs
}

// The schedule of what is yet to be created.
export type NewSchedule =
  | { due_date: string; due_end_date?: string; all_day: true }
  | { scheduled_at: string; scheduled_end_at: string; all_day: false }

// A selection ends with the first cell that isn't part of it.
export function buildScheduleFromSelection(start: Date, end: Date, allDay: boolean): NewSchedule {
  if (!allDay) return timedFields(start, end)
  const lastDay = addDays(end, -1)
  const day = buildAllDayScheduleFromDayClick(start)
  return lastDay > start ? { ...day, due_end_date: localDateString(lastDay) } : day
}

export function buildAllDayScheduleFromDayClick(date: Date): { due_date: string; all_day: true } {
  return { due_date: localDateString(date), all_day: true }
}

export function buildScheduleFieldsForCreate(
  newStart: Date,
  allDay: boolean,
  durationMs: number,
): NewSchedule {
  return allDay
    ? buildAllDayScheduleFromDayClick(newStart)
    : timedFields(newStart, addClockMs(newStart, durationMs))
}

export function buildReschedulePayload(
  id: string,
  newStart: Date,
  allDay: boolean,
  durationMs: number,
): CalendarReschedulePayload {
  if (allDay) return { id, due: localDateString(newStart) }
  return {
    id,
    scheduled_at: newStart.toISOString(),
    scheduled_end_at: addClockMs(newStart, durationMs).toISOString(),
  }
}

type NewPlace = { due: string } | { scheduled_at: string; scheduled_end_at: string }

// What lasts several days keeps them.
export function scheduleAtNewPlace(item: ScheduleFields, place: NewPlace): SchedulePatch {
  if (!('due' in place)) return timedSlot(place.scheduled_at, place.scheduled_end_at)
  const { due_date, due_end_date } = item
  const isSpan = isAllDay(item) && due_date && due_end_date && due_end_date > due_date
  return wholeDays(place.due, isSpan ? shiftDayByDelta(due_end_date, due_date, place.due) : null)
}

const DAY_MINUTES = 24 * 60

interface GridEvent {
  start?: string | null
  end?: string | null
  allDay: boolean
}

// The hours that the grid shows: the working day, and whatever lies outside of it.
export function resolveSlotMinTime(
  workDayStart: string,
  events: readonly GridEvent[],
  slotMinutes = 30,
): string {
  const starts = events.flatMap(event =>
    // What goes on past midnight does so from the beginning of the next day.
    momentsOf(event, event.start).map(start =>
      goesOn(start, event.end) ? 0 : minutesOfDay(start),
    ),
  )
  const first = Math.min(timeToMinutes(workDayStart), ...starts)
  return minutesToHHmm(Math.floor(first / slotMinutes) * slotMinutes)
}

export function resolveSlotMaxTime(
  workDayEnd: string,
  events: readonly GridEvent[],
  slotMinutes = 30,
): string {
  const ends = events.flatMap(event =>
    momentsOf(event, event.end).map(end => endMinutes(safeParseISO(event.start), end)),
  )
  const last = Math.max(timeToMinutes(workDayEnd), ...ends)
  return minutesToHHmm(Math.ceil(last / slotMinutes) * slotMinutes)
}

function timeToMinutes(hhmm: string): number {
  const [hours = 0, minutes = 0] = hhmm.split(':').map(Number)
  return hours * 60 + minutes
}

// The day's end is 24:00.
function minutesToHHmm(totalMinutes: number): string {
  const minutes = Math.min(DAY_MINUTES, Math.max(0, totalMinutes))
  const two = (n: number) => String(n).padStart(2, '0')
  return `${two(Math.floor(minutes / 60))}:${two(minutes % 60)}`
}

// The grid takes times with seconds.
export function toGridSlotTime(hhmm: string): string {
  return hhmm.length === 5 ? `${hhmm}:00` : hhmm
}

// What lies beside the calendar, waiting for a date.
export function filterUnscheduledBoardTasks<Row extends ScheduleFields & BoardPlace>(
  items: readonly Row[],
  currentProjectId: string | null,
  isDone: (item: Row) => boolean,
): Row[] {
  return items.filter(
    item =>
      item.on_board &&
      item.status !== ARCHIVED_STATUS &&
      !hasSchedule(item) &&
      (!currentProjectId || item.project_id === currentProjectId) &&
      !isDone(item),
  )
}

type BoardPlace = Pick<Item, 'on_board' | 'status' | 'project_id'>

// What an event becomes that is dropped there. Null: it can't be.
export function resolveTrayDropAction(
  item: Pick<Item, 'type' | 'recurrence' | 'status' | 'on_board'> | null | undefined,
  doneColumnId: string,
): 'unschedule' | 'to-board' | null {
  if (!item || !isPage(item) || item.recurrence) return null
  if (item.status === ARCHIVED_STATUS || item.status === doneColumnId) return null
  return item.on_board ? 'unschedule' : 'to-board'
}

export function formatCalendarSlotLabel(
  dateKey: string,
  time: string | null,
  locale: Locale,
): string {
  const date = calendarSlotToDate(dateKey, time)
  const day = format(date, 'd MMMM', { locale: getDateLocale(locale) })
  return time ? `${day}, ${localTimeString(date)}` : day
}

export function calendarSlotToDate(dateKey: string, time: string | null): Date {
  const [year = Number.NaN, month = 1, day = 1] = dateKey.split('-').map(Number)
  const [hours = 0, minutes = 0] = (time ?? '').split(':').map(Number)
  return new Date(year, month - 1, day, hours, minutes)
}

function timedFields(start: Date, end: Date): NewSchedule {
  return {
    scheduled_at: start.toISOString(),
    scheduled_end_at: end.toISOString(),
    all_day: false,
  }
}

function momentsOf({ allDay }: GridEvent, text: string | null | undefined): Date[] {
  const moment = allDay ? null : safeParseISO(text)
  return moment ? [moment] : []
}

function goesOn(start: Date, endText: string | null | undefined): boolean {
  const end = safeParseISO(endText)
  return end !== null && localDateString(subMilliseconds(end, 1)) > localDateString(start)
}

// What goes on past midnight fills the rest of its first day.
function endMinutes(start: Date | null, end: Date): number {
  if (start && localDateString(start) < localDateString(end)) return DAY_MINUTES
  return minutesOfDay(end) + (end.getSeconds() === 0 ? 0 : 1)
}

function minutesOfDay(moment: Date): number {
  return moment.getHours() * 60 + moment.getMinutes()
}
