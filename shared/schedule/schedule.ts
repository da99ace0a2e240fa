import { addMilliseconds } from 'date-fns'
import type { Item } from '../records'
import { safeParseISO } from './days'

// When an item takes place: on whole days, the last one included, or from one moment to another.

export type ScheduleFields = Partial<
  Pick<Item, 'due_date' | 'due_end_date' | 'scheduled_at' | 'scheduled_end_at' | 'all_day'>
>

// All five fields, as they are written.
export interface SchedulePatch {
  due_date: string | null
  due_end_date: string | null
  scheduled_at: string | null
  scheduled_end_at: string | null
  all_day: boolean
}

// Of what has a start but no end.
export const DEFAULT_DURATION_MS = 60 * 60 * 1000

export function hasSchedule({ due_date, scheduled_at }: ScheduleFields): boolean {
  return Boolean(due_date || scheduled_at)
}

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

// The last day, or the moment of the end. A stored end is given as it stands, also when it can't
// be read.
export function getEffectiveScheduleEnd(item: ScheduleFields): string | null {
  if (!hasSchedule(item)) return null
  if (isAllDay(item)) return item.due_end_date || item.due_date || null
  if (item.scheduled_end_at) return item.scheduled_end_at
  const start = safeParseISO(item.scheduled_at)
  return start && addMilliseconds(start, DEFAULT_DURATION_MS).toISOString()
}

export function scheduleSnapshotOf(item: ScheduleFields): SchedulePatch {
  return {
    due_date: item.due_date ?? null,
    due_end_date: item.due_end_date ?? null,
    scheduled_at: item.scheduled_at ?? null,
    scheduled_end_at: item.scheduled_end_at ?? null,
    all_day: isAllDay(item),
  }
}

export function wholeDays(firstDay: string | null, lastDay: string | null = null): SchedulePatch {
  return {
    due_date: firstDay,
    due_end_date: lastDay,
    scheduled_at: null,
    scheduled_end_at: null,
    all_day: true,
  }
}

export function timedSlot(start: string, end: string | null): SchedulePatch {
  return {
    due_date: null,
    due_end_date: null,
    scheduled_at: start,
    scheduled_end_at: end,
    all_day: false,
  }
}

export function buildClearSchedulePatch(): SchedulePatch {
  return wholeDays(null)
}

// Whether writing the patch would change nothing. Moments can be written in several ways.
export function schedulePatchIsNoop(patch: SchedulePatch, item: ScheduleFields): boolean {
  const stored = scheduleSnapshotOf(item)
  return (
    patch.due_date === stored.due_date &&
    patch.due_end_date === stored.due_end_date &&
    patch.all_day === stored.all_day &&
    sameInstant(patch.scheduled_at, stored.scheduled_at) &&
    sameInstant(patch.scheduled_end_at, stored.scheduled_end_at)
  )
}

function sameInstant(a: string | null | undefined, b: string | null | undefined): boolean {
  if ((a || null) === (b || null)) return true
  const first = safeParseISO(a)
  return first !== null && first.getTime() === safeParseISO(b)?.getTime()
}
