import { differenceInCalendarDays, startOfDay, subDays } from 'date-fns'
import type { Item } from '../records'
import { scheduleAtNewPlace } from './calendar-slots'
import { addClockMs, clockMsBetween, localDateString, parseDay, safeParseISO } from './days'
import {
  endAfterMove,
  findCurrentOccurrence,
  getFirstOccurrence,
  getRecurrenceAnchor,
  occurrencesBetween,
  parseRecurrence,
  type RecurrenceRule,
  serializeRecurrence,
  weekdayLater,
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

// Its rule, with the weekdays on which it falls where the user is.
export function recurrenceOf(item: RepeatingItem): RecurrenceRule | null {
  const rule = parseRecurrence(item.recurrence)
  if (!rule?.zone || !rule.byWeekday) return rule
  const { zone, ...inOwnDays } = rule
  const start = isAllDay(item) ? null : safeParseISO(item.scheduled_at)
  const dayThere = start && parseDay(dayIn(zone, start))
  const days = dayThere ? differenceInCalendarDays(start, dayThere) : 0
  if (days === 0) return inOwnDays
  return {
    ...inOwnDays,
    byWeekday: rule.byWeekday.map(day => weekdayLater(day, days)),
    weekStartsOn: weekdayLater(rule.weekStartsOn ?? 1, days),
  }
}

// The text of a rule as the user sees it.
export function recurrenceText(rule: RecurrenceRule | null): string | null {
  return serializeRecurrence(rule && { ...rule, zone: ownZone() })
}

// Whoever gives the item another date writes the rule anew: where it was made, the new moment can
// belong to another weekday.
export function isRuleFromElsewhere({ recurrence }: RepeatingItem): boolean {
  const zone = parseRecurrence(recurrence)?.zone
  return zone !== undefined && zone !== ownZone()
}

function ownZone(): string {
  return new Intl.DateTimeFormat().resolvedOptions().timeZone
}

const dayFormats = new Map<string, Intl.DateTimeFormat | null>()

// Null: this machine doesn't know the zone.
export function dayIn(timeZone: string, moment: Date): string | null {
  let format = dayFormats.get(timeZone)
  if (format === undefined) {
    try {
      // These write a day as it is stored.
      format = new Intl.DateTimeFormat('sv-SE', { timeZone })
    } catch {
      format = null
    }
    dayFormats.set(timeZone, format)
  }
  return format?.format(moment) ?? null
}

// What an item becomes that gets another date. One that repeats moves with its whole series.
export function scheduleWithSeries(
  item: RepeatingItem,
  schedule: SchedulePatch,
): SchedulePatch & Pick<Partial<Item>, 'recurrence'> {
  const rule = recurrenceOf(item)
  if (!rule) return schedule
  const aligned = alignToSeries(schedule, rule)
  const moved = endNotBefore(aligned, item, rule)
  return moved === rule && !isRuleFromElsewhere(item)
    ? aligned
    : { ...aligned, recurrence: recurrenceText(moved) }
}

// A last day before the first one would leave nothing of the series. It lasts as long as before then.
function endNotBefore(
  schedule: SchedulePatch,
  former: ScheduleFields,
  rule: RecurrenceRule,
): RecurrenceRule {
  const last = rule.end.type === 'until' ? parseDay(rule.end.date) : null
  const start = getRecurrenceAnchor(schedule.due_date, schedule.scheduled_at)
  if (!last || !start || last >= startOfDay(start)) return rule
  const before = getRecurrenceAnchor(former.due_date, former.scheduled_at) ?? start
  return { ...rule, end: endAfterMove(rule, before, rule, start) }
}

// A series begins on a day on which it falls: from this one on.
function alignToSeries(schedule: SchedulePatch, rule: RecurrenceRule): SchedulePatch {
  const anchor = getRecurrenceAnchor(schedule.due_date, schedule.scheduled_at)
  const first = anchor && getFirstOccurrence(rule, anchor)
  if (!first || first.getTime() === anchor.getTime()) return schedule
  const { all_day } = schedule
  const begun = applyOccurrenceToSchedule(anchor, first, all_day, getTimedSlot(schedule))
  return withOwnDays(schedule, begun)
}

export interface ResolvedOccurrenceSchedule {
  schedule: SchedulePatch
  rule: RecurrenceRule | null
  anchor: Date | null
  allDay: boolean
  // The item repeats and has an occurrence that goes on, or one from today on. Else the schedule is its own.
  live: boolean
}

interface OccurrencesOfDay {
  day: string
  // What began before this day and may still go on.
  begun: ResolvedOccurrenceSchedule | null
  current: ResolvedOccurrenceSchedule
}

// Keyed by the record: a change of an item makes a new one.
const resolved = new WeakMap<RepeatingItem, OccurrencesOfDay>()

export function resolveOccurrenceSchedule(
  item: RepeatingItem,
  now = new Date(),
): ResolvedOccurrenceSchedule {
  const day = localDateString(now)
  let known = resolved.get(item)
  if (known?.day !== day) {
    known = { day, ...computeOccurrenceSchedules(item, now) }
    resolved.set(item, known)
  }
  const end = safeParseISO(known.begun?.schedule.scheduled_end_at)
  return known.begun && end && now < end ? known.begun : known.current
}

function computeOccurrenceSchedules(item: RepeatingItem, now: Date): Omit<OccurrencesOfDay, 'day'> {
  const rule = recurrenceOf(item)
  const anchor = rule && getRecurrenceAnchor(item.due_date, item.scheduled_at)
  const allDay = isAllDay(item)
  const own = { schedule: scheduleSnapshotOf(item), rule, anchor, allDay, live: false }
  if (!rule || !anchor) return { begun: null, current: own }
  const slot = allDay ? null : getTimedSlot(item)
  const resolve = (occurrence: Date | null | undefined) =>
    occurrence
      ? {
          ...own,
          schedule: applyOccurrenceToSchedule(anchor, occurrence, allDay, slot),
          live: true,
        }
      : null
  const today = startOfDay(now)
  const nights = slot ? differenceInCalendarDays(slot.end, slot.start) : 0
  const begun = nights > 0 ? occurrencesBetween(rule, anchor, subDays(today, nights), today) : []
  return {
    begun: resolve(begun.at(-1)),
    current: resolve(findCurrentOccurrence(rule, anchor, now)) ?? own,
  }
}

// What is left of it when it repeats no more: the event that it shows, with all days of its own. Of
// whole days that is the next one already while the first one is still under way: then that stays.
export function scheduleWithoutSeries(item: RepeatingItem, now = new Date()): SchedulePatch {
  const own = scheduleSnapshotOf(item)
  const isUnderWay = own.all_day && (own.due_end_date ?? '') >= localDateString(now)
  return isUnderWay ? own : withOwnDays(item, resolveOccurrenceSchedule(item, now).schedule)
}

// An event of whole days shows only the first of them.
export function withOwnDays(item: ScheduleFields, event: SchedulePatch): SchedulePatch {
  const { all_day, due_date } = event
  return all_day && due_date ? scheduleAtNewPlace(item, { due: due_date }) : event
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
  const lengthMs = anchorSlot && clockMsBetween(anchorSlot.start, anchorSlot.end)
  const end = lengthMs === null ? null : addClockMs(start, lengthMs).toISOString()
  return timedSlot(start.toISOString(), end)
}

// Events of a calendar that stand for one occurrence have its day behind the item's id.
export function occurrenceId(itemId: string, day: string): string {
  return `${itemId}@${day}`
}

export function resolveItemId(id: string): string {
  return id.replace(/(?<=.)@\d{4}-\d\d-\d\d$/s, '')
}
