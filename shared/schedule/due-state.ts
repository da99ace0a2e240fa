import { differenceInDays, startOfDay } from 'date-fns'
import { safeParseISO } from './days'
import {
  type RepeatingItem,
  type ResolvedOccurrenceSchedule,
  resolveOccurrenceSchedule,
} from './occurrence-schedule'
import { getEffectiveScheduleEnd, type ScheduleFields } from './schedule'
import { fromItem } from './schedule-range'

// The moment by which a schedule is due: the end of its slot, or its last day.
export function getEffectiveDueOfSchedule(schedule: ScheduleFields): string | null {
  return isTimed(schedule)
    ? (getEffectiveScheduleEnd(schedule) ?? schedule.scheduled_at ?? null)
    : schedule.due_end_date || schedule.due_date || null
}

export function getScheduleDate(item: ScheduleFields): string {
  return fromItem(item).startDate
}

// A day is past when the next one begins.
function isSchedulePast(schedule: ScheduleFields, now = new Date()): boolean {
  const due = safeParseISO(getEffectiveDueOfSchedule(schedule))
  return due !== null && due < (isTimed(schedule) ? now : startOfDay(now))
}

// What is done is never late, and neither is what comes again.
export function isResolvedScheduleOverdue(
  { live, schedule }: ResolvedOccurrenceSchedule,
  isLastColumn: boolean,
  now = new Date(),
): boolean {
  return !isLastColumn && !live && isSchedulePast(schedule, now)
}

export function isTaskOverdue(
  item: RepeatingItem,
  isLastColumn: boolean,
  now = new Date(),
): boolean {
  return isResolvedScheduleOverdue(resolveOccurrenceSchedule(item, now), isLastColumn, now)
}

// Full days: of tomorrow's midnight, seen from this afternoon, there are none.
export function safeDaysUntil(value: string | null | undefined, from = new Date()): number | null {
  const moment = safeParseISO(value)
  // Without the zero's sign, which shows when it is written.
  return moment && (differenceInDays(moment, from) || 0)
}

export function isTimed({ scheduled_at, all_day }: ScheduleFields): boolean {
  return Boolean(scheduled_at) && all_day !== true
}
