/*
 * Narrows a list of tasks to those that pass the chosen filters. Labels and priority are tested
 * first, and a task's schedule is resolved only when a due filter is set and the task has got that
 * far. It is resolved once per task, so all chosen due keys judge the same occurrence at the same
 * `now`. The clock and the notion of done come from the caller.
 */
import { addDays, endOfDay, isSameDay, startOfWeek } from 'date-fns'
import type { Item } from '../../../shared/records'
import { localDateString, safeParseISO } from '../../../shared/schedule/days'
import {
  getEffectiveDueOfSchedule,
  isResolvedScheduleOverdue,
} from '../../../shared/schedule/due-state'
import {
  type ResolvedOccurrenceSchedule,
  resolveOccurrenceSchedule,
} from '../../../shared/schedule/occurrence-schedule'
import { expandRecurrence } from '../../../shared/schedule/recurrence'
import { itemHasAnyLabel } from '../../projects'

// What the user narrows a board to: a card has to pass each group, by any one of its values.

export const DUE_FILTER_KEYS = ['overdue', 'today', 'week', 'none'] as const
export type DueFilterKey = (typeof DUE_FILTER_KEYS)[number]

export interface BoardFilters {
  // Names.
  labels: readonly string[]
  priorities: readonly string[]
  due: readonly DueFilterKey[]
}

export const EMPTY_BOARD_FILTERS: BoardFilters = { labels: [], priorities: [], due: [] }

export function activeBoardFilterCount(filters: BoardFilters): number {
  // Counts groups, not values: two labels and one priority give 2.
  return Object.values(filters).filter(values => values.length > 0).length
}

export function applyBoardFilters(
  tasks: readonly Item[],
  { labels, priorities, due }: BoardFilters,
  { isDone, now }: { isDone(task: Item): boolean; now: Date },
): readonly Item[] {
  // With nothing chosen the very same array goes back, not a copy, so its reference stays stable
  // for callers that memoize on it.
  if (labels.length + priorities.length + due.length === 0) return tasks
  return tasks.filter(
    task =>
      itemHasAnyLabel(task, labels) &&
      (priorities.length === 0 || priorities.includes(task.priority)) &&
      (due.length === 0 || taskMatchesDueFilter(task, due, isDone(task), now)),
  )
}

function taskMatchesDueFilter(
  task: Item,
  keys: readonly DueFilterKey[],
  isDone: boolean,
  now: Date,
): boolean {
  const resolved = resolveOccurrenceSchedule(task, now)
  const due = safeParseISO(getEffectiveDueOfSchedule(resolved.schedule))
  // Functions, so that only the chosen keys are worked out and `some` stops at the first match.
  // The Record type demands an entry for each key in DUE_FILTER_KEYS.
  const matches: Record<DueFilterKey, () => boolean> = {
    none: () => due === null,
    overdue: () => isResolvedScheduleOverdue(resolved, isDone, now),
    today: () => due !== null && isSameDay(due, now),
    week: () => matchesWeekFilter(resolved, due, now),
  }
  return keys.some(key => matches[key]())
}

// From Monday to Sunday. Of a series any occurrence counts, not only the current one.
function matchesWeekFilter(
  { live, rule, anchor, allDay }: ResolvedOccurrenceSchedule,
  due: Date | null,
  now: Date,
): boolean {
  const monday = startOfWeek(now, { weekStartsOn: 1 })
  const nextMonday = addDays(monday, 7)
  if (live && rule && anchor) {
    const [from, to] = [localDateString(monday), localDateString(nextMonday)]
    return expandRecurrence(rule, anchor, from, to, allDay).length > 0
  }
  // On Thursday 5 March 2026 this spans Monday 2 March 00:00 to the last millisecond of Sunday 8
  // March. Days of this week that are already past count too.
  return due !== null && due >= monday && due <= endOfDay(addDays(monday, 6))
}
