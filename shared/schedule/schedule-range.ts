/*
 * Converts between the stored schedule fields and the draft that an editor holds as strings.
 * fromItem opens a draft, normalizeRange puts its end in order, and resolveNormalized gives a
 * patch or names what blocks it; toItemPatch and schedulePatchBlocker run the last two in that
 * order. The marks endInferred and endUnread travel with the draft, so that an end shown only for
 * convenience isn't written as though it had been entered. The other functions make a default
 * draft, switch between whole days and times, and shift days.
 */
import { addDays, addHours, addMilliseconds, differenceInCalendarDays, startOfHour } from 'date-fns'
import {
  buildMoment,
  compareDays,
  localDateString,
  localTimeString,
  parseDay,
  safeParseISO,
} from './days'
import {
  buildClearSchedulePatch,
  DEFAULT_DURATION_MS,
  getTimedSlot,
  hasSchedule,
  isAllDay,
  type ScheduleFields,
  type SchedulePatch,
  timedSlot,
  wholeDays,
} from './schedule'

// A schedule as its editor shows it: days and times a field each, any of them empty or half typed.

export interface ScheduleRange {
  // Empty: no schedule.
  startDate: string
  // The last day, or that of the end.
  endDate: string
  allDay: boolean
  startTime: string
  endTime: string
  // The item has no end: the one shown is an hour after the start, and none is written.
  endInferred?: true
  // The item's end makes no sense here. It is written back as it was until another is entered.
  endUnread?: string
}

/**
 * Exactly one of the two is null. An empty start date is no blocker: it yields the patch that
 * clears the schedule.
 */
export interface ResolvedRange {
  // What is missing for it to be written.
  blocker: 'date' | 'time' | null
  patch: SchedulePatch | null
}

const NO_TIMES = { startTime: '', endTime: '' }

export function fromItem(item: ScheduleFields): ScheduleRange {
  const nothing = { startDate: '', endDate: '', ...NO_TIMES }
  if (!hasSchedule(item)) return { ...nothing, allDay: true }
  if (isAllDay(item)) {
    const startDate = item.due_date ?? ''
    return { startDate, endDate: item.due_end_date || startDate, allDay: true, ...NO_TIMES }
  }
  const start = safeParseISO(item.scheduled_at)
  if (!start) return { ...nothing, allDay: false }
  const slot = getTimedSlot(item)
  const range: ScheduleRange = {
    startDate: localDateString(start),
    startTime: localTimeString(start),
    ...endAt(slot?.end ?? addMilliseconds(start, DEFAULT_DURATION_MS)),
    allDay: false,
  }
  // Without a slot the draft shows the start plus an hour; whether the item has any stored end
  // text decides which mark it gets.
  if (slot) return range
  return item.scheduled_end_at
    ? { ...range, endUnread: item.scheduled_end_at }
    : { ...range, endInferred: true }
}

// A derived end follows its start, and no end lies before it.
export function normalizeRange(range: ScheduleRange): ScheduleRange {
  if (!range.startDate) return range
  const start = buildMoment(range.startDate, range.startTime)
  let next = range
  // This comes before the days are compared, because the derived end may fall on the next day:
  // 23:30 on the 5th gives 00:30 on the 6th.
  if (start && isEndDerived(range)) {
    next = { ...next, ...endAt(addMilliseconds(start, DEFAULT_DURATION_MS)) }
  }
  const order = compareDays(next.endDate, next.startDate)
  // Days that can't be compared are treated like an end that lies too early: the last day becomes
  // the first.
  if (order === null || order < 0) next = { ...next, endDate: next.startDate }
  const end = buildMoment(next.endDate, next.endTime)
  // The end day is settled by now, so only the times can still be out of order. An equal time
  // counts too: 10:00 to 10:00 becomes 10:00 to 11:00.
  if (!next.allDay && start && end && end <= start) {
    next = { ...next, ...endAt(addMilliseconds(start, DEFAULT_DURATION_MS)) }
  }
  return next
}

/**
 * Expects a draft that went through normalizeRange. It doesn't compare start and end itself, so an
 * end before its start would be written as it stands.
 */
export function resolveNormalized(range: ScheduleRange): ResolvedRange {
  if (!range.startDate) return { blocker: null, patch: buildClearSchedulePatch() }
  if (!parseDay(range.startDate)) return { blocker: 'date', patch: null }
  if (range.allDay) {
    // A single day is written with no last day, not with the same day twice.
    const lastDay = isSingleDayAllDay(range) ? null : range.endDate
    return { blocker: null, patch: wholeDays(range.startDate, lastDay) }
  }
  const start = buildMoment(range.startDate, range.startTime)
  const end = buildMoment(range.endDate, range.endTime)
  if (!start || !end) return { blocker: 'time', patch: null }
  // The end on display is written only when it was entered. An inferred one goes back as null and
  // an unread one as its old text, so opening and saving a draft changes nothing.
  const storedEnd = range.endInferred ? null : (range.endUnread ?? end.toISOString())
  return { blocker: null, patch: timedSlot(start.toISOString(), storedEnd) }
}

export function toItemPatch(range: ScheduleRange): SchedulePatch | null {
  return resolveNormalized(normalizeRange(range)).patch
}

export function schedulePatchBlocker(range: ScheduleRange): ResolvedRange['blocker'] {
  return resolveNormalized(normalizeRange(range)).blocker
}

// Whether the draft says exactly what is stored.
export function rangeEqualsItem(range: ScheduleRange, item: ScheduleFields): boolean {
  // Settled first, because the clearing patch says all_day is true and would differ from an item
  // that has no all_day at all.
  if (!range.startDate && !hasSchedule(item)) return true
  const patch = toItemPatch(range)
  if (!patch) return false
  const stored = fromItem(item)
  // For endUnread only its presence is compared here; its text reaches the patch as
  // scheduled_end_at and is compared below.
  const isSameOrigin =
    range.endInferred === stored.endInferred &&
    (range.endUnread === undefined) === (stored.endUnread === undefined)
  return (
    isSameOrigin &&
    patch.due_date === (item.due_date ?? null) &&
    patch.due_end_date === (item.due_end_date ?? null) &&
    patch.scheduled_at === (item.scheduled_at ?? null) &&
    patch.scheduled_end_at === (item.scheduled_end_at ?? null) &&
    patch.all_day === (item.all_day ?? null)
  )
}

/**
 * Whoever puts an entered end into a draft has to drop both marks, or normalizeRange replaces that
 * end with the start plus an hour.
 */
export function isEndDerived({ endInferred, endUnread }: ScheduleRange): boolean {
  return endInferred === true || endUnread !== undefined
}

export function isSingleDayAllDay({ startDate, endDate }: ScheduleRange): boolean {
  return compareDays(startDate, endDate) === 0
}

/**
 * Both dates are the start's day, even when the hour passes midnight. At 22:10 this gives 23:00 to
 * 00:00 on one day, and normalizeRange then moves the end to the next.
 */
export function createDefaultRange(now = new Date()): ScheduleRange {
  const start = ceilToHour(now)
  const startDate = localDateString(start)
  return {
    startDate,
    endDate: startDate,
    allDay: false,
    startTime: localTimeString(start),
    endTime: localTimeString(addMilliseconds(start, DEFAULT_DURATION_MS)),
  }
}

/**
 * Keeps the days of the draft and takes only the times from the default, so a span of several days
 * stays one.
 */
export function allDayToTimed(range: ScheduleRange, now = new Date()): ScheduleRange {
  const usual = createDefaultRange(now)
  const startDate = range.startDate || usual.startDate
  return { ...usual, startDate, endDate: range.endDate || startDate }
}

export function timedToAllDay(range: ScheduleRange): ScheduleRange {
  const startDate = range.startDate || localDateString(new Date())
  // A derived end is no day that anyone chose. A start at 23:30 has its end on the next day, which
  // would otherwise make two whole days of it.
  const endDate = isEndDerived(range) ? startDate : range.endDate || startDate
  return { startDate, endDate, allDay: true, ...NO_TIMES }
}

// Moves a day by as much as another one was moved.
export function shiftDayByDelta(day: string, from: string, to: string): string | null {
  const [moved, first, second] = [parseDay(day), parseDay(from), parseDay(to)]
  if (!moved || !first || !second) return null
  // Counted in calendar days, so a clock change between the two doesn't matter: the 5th, moved as
  // the 3rd was to the 10th, becomes the 12th.
  return localDateString(addDays(moved, differenceInCalendarDays(second, first)))
}

/**
 * A moment exactly on the hour stays: 14:00 gives 14:00, 14:01 gives 15:00.
 */
function ceilToHour(moment: Date): Date {
  const hour = startOfHour(moment)
  return hour.getTime() === moment.getTime() ? moment : addHours(hour, 1)
}

function endAt(end: Date): { endDate: string; endTime: string } {
  return { endDate: localDateString(end), endTime: localTimeString(end) }
}
