import { addDays, startOfDay } from 'date-fns'
import { localDateString } from '../../../shared/schedule/days'
import { DEFAULT_DURATION_MS } from '../../../shared/schedule/schedule'

// Events that overlap, and days on which there is much, are drawn with a clearer edge. Where each
// event stands beside the others is the grid's own work.

export interface TimedSpan {
  start: string | null
  end?: string
  allDay: boolean
}

// What the crowd around an event is like, as classes of its element. In the order of the events.
export function crowdClasses(events: readonly TimedSpan[]): string[][] {
  const classes: string[][] = events.map(() => [])
  for (const day of byDay(events)) {
    for (const cluster of clustersOf(day)) {
      if (cluster.length > 1) for (const { place } of cluster) classes[place]?.push(OVERLAP)
    }
    if (day.length >= DENSE_DAY) for (const { place } of day) classes[place]?.push(DENSE)
  }
  return classes
}

const OVERLAP = 'fc-event-overlap'
const DENSE = 'fc-event-day-dense'
const DENSE_DAY = 3

// The longest that has room for one line only.
const COMPACT_MAX_MS = 45 * 60 * 1000

// A night stands on two days, with a part of its length on each.
export function isCompact(
  start: Date | null,
  end: Date | null,
  { isStart, isEnd } = { isStart: true, isEnd: true },
): boolean {
  if (!isStart && !isEnd) return false
  const from = isStart ? start : end && startOfDay(end)
  const to = isEnd ? end : start && startOfDay(addDays(start, 1))
  const lengthMs = from && to ? to.getTime() - from.getTime() : 0
  return lengthMs <= COMPACT_MAX_MS
}

interface Interval {
  place: number
  startMs: number
  endMs: number
}

function byDay(events: readonly TimedSpan[]): Iterable<Interval[]> {
  const days = new Map<string, Interval[]>()
  events.forEach(({ start, end, allDay }, place) => {
    const startMs = allDay ? Number.NaN : Date.parse(start ?? '')
    if (Number.isNaN(startMs)) return
    const endMs = Date.parse(end ?? '') || startMs + DEFAULT_DURATION_MS
    const interval = { place, startMs, endMs: Math.max(endMs, startMs + 1) }
    const key = localDateString(new Date(startMs))
    const day = days.get(key)
    if (day) day.push(interval)
    else days.set(key, [interval])
  })
  return days.values()
}

// Groups of appointments that hang together, also through a third one.
function clustersOf(day: readonly Interval[]): Interval[][] {
  const clusters: Interval[][] = []
  let endMs = Number.NEGATIVE_INFINITY
  for (const interval of [...day].sort((a, b) => a.startMs - b.startMs)) {
    if (interval.startMs < endMs) clusters.at(-1)?.push(interval)
    else clusters.push([interval])
    endMs = Math.max(endMs, interval.endMs)
  }
  return clusters
}
