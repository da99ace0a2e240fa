import { addMilliseconds } from 'date-fns'
import type { Item } from '../records'
import { localDateString } from './days'
import {
  findCurrentOccurrence,
  getRecurrenceAnchor,
  parseRecurrence,
  type RecurrenceRule,
} from './recurrence'
import {
  getTimedSlot,
  isAllDay,
  type ScheduleFields,
  type SchedulePatch,
  scheduleSnapshotOf,
  timedSlot,
  wholeDays,
} from './schedule'

// What a repeating item shows and is judged by: the schedule of its current occurrence.

export type RepeatingItem = ScheduleFields & Pick<Item, 'recurrence'>

export interface ResolvedOccurrenceSchedule {
  schedule: SchedulePatch
  rule: RecurrenceRule | null
  anchor: Date | null
  allDay: boolean
  // The item repeats and has an occurrence from today on. Else the schedule is its own.
  live: boolean
}

// Keyed by the record: a change of an item makes a new one.
const resolved = new WeakMap<RepeatingItem, { day: string; value: ResolvedOccurrenceSchedule }>()

export function resolveOccurrenceSchedule(
  item: RepeatingItem,
  now = new Date(),
): ResolvedOccurrenceSchedule {
  const day = localDateString(now)
  const known = resolved.get(item)
  if (known?.day === day) return known.value
  const value = computeOccurrenceSchedule(item, now)
  resolved.set(item, { day, value })
  return value
}

function computeOccurrenceSchedule(item: RepeatingItem, now: Date): ResolvedOccurrenceSchedule {
  const rule = parseRecurrence(item.recurrence)
  const anchor = rule && getRecurrenceAnchor(item.due_date, item.scheduled_at)
  const allDay = isAllDay(item)
  const occurrence = rule && anchor && findCurrentOccurrence(rule, anchor, now)
  if (!occurrence) return { schedule: scheduleSnapshotOf(item), rule, anchor, allDay, live: false }
  const schedule = applyOccurrenceToSchedule(anchor, occurrence, allDay, getTimedSlot(item))
  return { schedule, rule, anchor, allDay, live: true }
}

// An occurrence keeps the item's time of day and length; of whole days it has one.
export function applyOccurrenceToSchedule(
  anchor: Date,
  occurrence: Date,
  allDay: boolean,
  anchorSlot: { start: Date; end: Date } | null,
): SchedulePatch {
  if (allDay) return wholeDays(localDateString(occurrence))
  const start = new Date(occurrence)
  start.setHours(
    anchor.getHours(),
    anchor.getMinutes(),
    anchor.getSeconds(),
    anchor.getMilliseconds(),
  )
  const lengthMs = anchorSlot && anchorSlot.end.getTime() - anchorSlot.start.getTime()
  const end = lengthMs === null ? null : addMilliseconds(start, lengthMs).toISOString()
  return timedSlot(start.toISOString(), end)
}

// Events of a calendar that stand for one occurrence have its day behind the item's id.
export function occurrenceId(itemId: string, day: string): string {
  return `${itemId}@${day}`
}

export function resolveItemId(id: string): string {
  return id.replace(/(?<=.)@\d{4}-\d\d-\d\d$/s, '')
}
