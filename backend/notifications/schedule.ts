import { addDays, isValid, parseISO, setHours, startOfDay } from 'date-fns'
import { occurrencesBetween, parseRecurrence } from '../../shared/schedule/recurrence'
import type { ItemRow } from '../items/rows'

export type Scheduled = Pick<ItemRow, 'due_date' | 'scheduled_at' | 'all_day' | 'recurrence'>

// What lasts all day is spoken of in the morning.
const MORNING_HOUR = 9

// The moments in [from, to) at which the item begins, one for each occurrence.
export function startsBetween(item: Scheduled, from: Date, to: Date): Date[] {
  const isTimed = item.all_day === 0 && Boolean(item.scheduled_at)
  const anchor = parseISO(item.scheduled_at || item.due_date || '')
  if (!isValid(anchor)) return []
  const rule = parseRecurrence(item.recurrence)
  // The morning of a day can lie in the range when its midnight doesn't.
  const days = rule ? occurrencesBetween(rule, anchor, addDays(from, -1), addDays(to, 1)) : [anchor]
  return days
    .map(day => (isTimed ? day : setHours(startOfDay(day), MORNING_HOUR)))
    .filter(start => start >= from && start < to)
}
