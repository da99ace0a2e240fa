/*
 * Turns a choice of today, tomorrow or next week into a schedule patch for an item. The choice
 * becomes a local date first, and the item is then shifted by whole calendar days, which keeps its
 * length in days.
 */
import { addDays, differenceInCalendarDays, startOfWeek } from 'date-fns'
import { localDateString, parseDay, safeParseISO } from './days'
import { isAllDay, type ScheduleFields, type SchedulePatch, timedSlot, wholeDays } from './schedule'

export type QuickScheduleSlot = 'today' | 'tomorrow' | 'next-week'

/**
 * Next week means its Monday: both Monday 2 March 2026 and Sunday 8 March give 9 March.
 */
function resolveSlotDate(slot: QuickScheduleSlot, now: Date): string {
  switch (slot) {
    case 'today':
      return localDateString(now)
    case 'tomorrow':
      return localDateString(addDays(now, 1))
    case 'next-week':
      return localDateString(addDays(startOfWeek(now, { weekStartsOn: 1 }), 7))
  }
}

// The item moves there with its time of day and its length.
export function buildQuickSchedulePatch(
  item: ScheduleFields,
  slot: QuickScheduleSlot,
  now = new Date(),
): SchedulePatch {
  const target = resolveSlotDate(slot, now)
  const targetDay = parseDay(target) as Date // Just written in this form.
  const start = isAllDay(item) ? null : safeParseISO(item.scheduled_at)
  if (start) {
    // Start and end shift by the same number of calendar days, so an event past midnight still
    // ends on the following day.
    const days = differenceInCalendarDays(targetDay, start)
    const end = safeParseISO(item.scheduled_end_at)
    return timedSlot(addDays(start, days).toISOString(), end && addDays(end, days).toISOString())
  }
  const firstDay = parseDay(item.due_date)
  const lastDay = parseDay(item.due_end_date)
  // Without two different readable days there is no length to keep. Otherwise 2 to 4 March moved
  // to the 9th shifts by 7 days and ends on the 11th.
  if (!firstDay || !lastDay || item.due_date === item.due_end_date) return wholeDays(target)
  const days = differenceInCalendarDays(targetDay, firstDay)
  return wholeDays(target, localDateString(addDays(lastDay, days)))
}
