import { addDays, isValid, parseISO, setHours, startOfDay } from 'date-fns'
import { MORNING_HOUR } from '../../shared/channels/notifications'
import { recurrenceOf } from '../../shared/schedule/occurrence-schedule'
import { occurrencesBetween } from '../../shared/schedule/recurrence'
import type { ItemRow } from '../items/rows'

export type Scheduled = Pick<ItemRow, 'due_date' | 'scheduled_at' | 'all_day' | 'recurrence'>

const HALF_DAY_MS = 12 * 60 * 60 * 1000

// The moments in [from, to) at which the item begins, one for each occurrence.
export function startsBetween(item: Scheduled, from: Date, to: Date): Date[] {
  const anchor = parseISO(item.scheduled_at || item.due_date || '')
  if (!isValid(anchor)) return []
  const rule = recurrenceOf({ ...item, all_day: !isTimed(item) })
  // The morning of a day can lie in the range when its midnight doesn't.
  const days = rule ? occurrencesBetween(rule, anchor, addDays(from, -1), addDays(to, 1)) : [anchor]
  return days
    .map(day => (isTimed(item) ? day : setHours(startOfDay(day), MORNING_HOUR)))
    .filter(start => start >= from && start < to)
}

// In another time zone the same day has its morning at another moment.
export function stillStartsAt(item: Scheduled, start: Date): boolean {
  const apartMs = isTimed(item) ? 0 : HALF_DAY_MS
  const [from, to] = [start.getTime() - apartMs, start.getTime() + apartMs + 1]
  return startsBetween(item, new Date(from), new Date(to)).length > 0
}

export function isTimed({ all_day, scheduled_at }: Scheduled): boolean {
  return all_day === 0 && Boolean(scheduled_at)
}
