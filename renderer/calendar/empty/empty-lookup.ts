import { addMonths } from 'date-fns'
import { useEffect, useState } from 'react'
import { getCalendarEventBounds } from '../../../shared/schedule/calendar-slots'
import { localDateString, parseDay } from '../../../shared/schedule/days'
import { readEvents } from '../calendar-events'
import type { CalendarScope } from '../calendar-scope'
import {
  type DayRange,
  findNearestVisibleEventDay,
  firstVisibleDayOfEvent,
} from '../model/visible-days'

// What an empty calendar can tell: where there are dates instead.
export type CalendarEmptyInfo =
  | { kind: 'range'; nearestDay: Date }
  // Other projects of the space, those with the most events first.
  | { kind: 'project'; routes: readonly { id: string; count: number }[] }
  | { kind: 'space' }

const HORIZON_MONTHS = 12
const MAX_ROUTES = 3

export async function findEmptyInfo(
  range: DayRange,
  { currentProjectId, projectIds, spaceProjectIds }: Omit<CalendarScope, 'key'>,
  hiddenDays: readonly number[],
  read = readEvents,
): Promise<CalendarEmptyInfo> {
  const end = parseDay(range.toExclusive) as Date // The grid's own writing.
  const horizon = localDateString(addMonths(end, HORIZON_MONTHS))
  const ahead = await read({ from: range.toExclusive, toExclusive: horizon }, projectIds)
  const nearestDay = findNearestVisibleEventDay(ahead.map(getCalendarEventBounds), hiddenDays)
  if (nearestDay) return { kind: 'range', nearestDay }
  if (currentProjectId === null) return { kind: 'space' }

  const counts = new Map<string, number>()
  const around = await read({ from: range.from, toExclusive: horizon }, spaceProjectIds)
  for (const event of around) {
    const { project_id: id } = event
    const isVisible = firstVisibleDayOfEvent(getCalendarEventBounds(event), hiddenDays) !== null
    if (id !== currentProjectId && isVisible) counts.set(id, (counts.get(id) ?? 0) + 1)
  }
  const routes = [...counts]
    .map(([id, count]) => ({ id, count }))
    .sort((a, b) => b.count - a.count)
    .slice(0, MAX_ROUTES)
  return routes.length > 0 ? { kind: 'project', routes } : { kind: 'space' }
}

// Null while it isn't known, or when there is something to see.
export function useEmptyInfo(
  isEmpty: boolean,
  range: DayRange | null,
  scope: CalendarScope,
  hiddenDays: readonly number[],
): CalendarEmptyInfo | null {
  const [found, setFound] = useState<{ key: string; info: CalendarEmptyInfo } | null>(null)
  const key = [range?.from, range?.toExclusive, scope.key, scope.spaceProjectIds, hiddenDays].join(
    '|',
  )
  // biome-ignore lint/correctness/useExhaustiveDependencies: the key stands for all of them
  useEffect(() => {
    if (!isEmpty || !range) return
    let isCurrent = true
    findEmptyInfo(range, scope, hiddenDays).then(
      info => {
        if (isCurrent) setFound({ key, info })
      },
      // An empty calendar without a word is still right.
      () => {},
    )
    return () => {
      isCurrent = false
    }
  }, [isEmpty, key])
  return isEmpty && found?.key === key ? found.info : null
}
