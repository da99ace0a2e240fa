/*
 * Checks how a repeating item resolves to the occurrence it shows, and what becomes of its rule
 * when it gets another date. The first test switches the process between time zones, so the order
 * of its steps matters: the item is written in one zone and then read in another. The others stay
 * in a single zone and cover an event that runs past midnight, the alignment of a new date to the
 * series, and the move of its last day.
 */
import { addDays } from 'date-fns'
import { afterEach, expect, it } from 'vitest'
import {
  recurrenceOf,
  recurrenceText,
  resolveOccurrenceSchedule,
  scheduleWithSeries,
} from './occurrence-schedule'
import { parseRecurrence, type RecurrenceRule, serializeRecurrence } from './recurrence'
import { type SchedulePatch, timedSlot, wholeDays } from './schedule'

const ownZone = process.env.TZ
afterEach(() => {
  process.env.TZ = ownZone
})

const weekly = (byWeekday: number[], interval = 1): RecurrenceRule => ({
  freq: 'weekly',
  interval,
  end: { type: 'never' },
  byWeekday,
})

// 2 March 2026 is a Monday.
it.each([
  ['Pacific/Auckland', '08:00', 'Europe/Moscow', [1, 2, 3], 1, [0, 1, 2]],
  ['Pacific/Auckland', '08:00', 'Europe/Moscow', [1, 4], 2, [0, 3]],
  ['Pacific/Honolulu', '18:00', 'Europe/Moscow', [0, 1], 3, [1, 2]],
  ['Europe/Moscow', '10:00', 'Europe/Berlin', [1], 1, [1]],
])(
  'a meeting made in %s at %s is the same one in %s',
  (there, time, here, days, interval, seen) => {
    // Node applies this to local dates from here on. The item must be built before the next
    // switch, since recurrenceText stores the zone that is current when it runs.
    process.env.TZ = there
    const start = new Date(`2026-03-02T${time}`)
    const item = {
      ...timedSlot(start.toISOString(), null),
      recurrence: recurrenceText(weekly(days, interval)),
    }
    // Asks on 24 days in a row which event is shown. That is enough for three events even at an
    // interval of 3: Sunday and Monday from 2 March fall on 2, 8 and 23 March, and the days asked
    // reach 25 March.
    const eventsSeenFrom = (zone: string) => {
      process.env.TZ = zone
      return Array.from({ length: 24 }, (_, day) => {
        // Resolved schedules are cached by object and local day, with no regard to the zone. A new
        // object is always computed anew.
        const seen = { ...item }
        return resolveOccurrenceSchedule(seen, addDays(start, day)).schedule.scheduled_at
      })
    }
    // Several days show the same coming event. The set drops the repeats and keeps the order in
    // which they appeared.
    const made = new Set(eventsSeenFrom(there))
    expect(made.size).toBeGreaterThan(2)
    // The last one depends on where the last day ends.
    expect([...new Set(eventsSeenFrom(here))].slice(0, 3)).toEqual([...made].slice(0, 3))
    // The zone is still `here` from the last call. Monday 08:00 in Auckland is Sunday 22:00 in
    // Moscow, one day back, so 1, 2, 3 become 0, 1, 2.
    expect(recurrenceOf(item)?.byWeekday).toEqual(seen)
    // Whole days have no moment that could fall on another date elsewhere, so their weekdays stay
    // as written.
    expect(
      recurrenceOf({ ...wholeDays('2026-03-02'), recurrence: item.recurrence })?.byWeekday,
    ).toEqual(days)
    // Changed here, it is as the user sees it.
    expect(parseRecurrence(recurrenceText(recurrenceOf(item)))).toMatchObject({ zone: here })
  },
)

it('shows a night until it ends, and then the next one', () => {
  const iso = (time: string) => new Date(`2026-${time}`).toISOString()
  // The last day limits the start of an occurrence: the night of 9 March counts, though it ends on
  // the 10th.
  const rule = { ...weekly([1]), end: { type: 'until', date: '2026-03-09' } } as const
  const [first, second] = [iso('03-02T21:00'), iso('03-09T21:00')]
  const item = { ...timedSlot(first, iso('03-03T06:30')), recurrence: recurrenceText(rule) }
  const times = ['03-03T06:29', '03-03T06:30', '03-10T06:29', '03-10T06:30']
  // Both times of a day share one cached result, so the switch at 06:30 comes from comparing the
  // end on every call. After the last night the item falls back to its own schedule and is no
  // longer live.
  const shown = times.map(time => resolveOccurrenceSchedule(item, new Date(iso(time))))
  expect(shown.map(({ schedule }) => schedule.scheduled_at)).toEqual([first, second, second, first])
  expect(shown.map(({ live }) => live)).toEqual([true, true, true, false])
})

it('begins a series on a day on which it falls', () => {
  const friday = { ...wholeDays('2026-02-27'), recurrence: recurrenceText(weekly([5])) }
  const moved = (schedule: SchedulePatch) => scheduleWithSeries(friday, schedule)
  // 5 March is a Thursday, so the series begins on Friday the 6th. The result has no recurrence,
  // because the rule itself stays as it is.
  expect(moved(wholeDays('2026-03-05'))).toEqual(wholeDays('2026-03-06'))
  expect(moved(wholeDays('2026-03-06'))).toEqual(wholeDays('2026-03-06'))
  const [start, end] = [new Date('2026-03-05T10:00'), new Date('2026-03-05T10:20')]
  expect(moved(timedSlot(start.toISOString(), end.toISOString()))).toEqual(
    timedSlot(addDays(start, 1).toISOString(), addDays(end, 1).toISOString()),
  )
})

it.each([
  ['daily', '2026-03-04', '2026-03-04', '2026-03-04'],
  ['daily', '2026-03-04', '2026-03-05', '2026-03-07'],
  ['daily', '2026-03-04', '2026-02-01', '2026-03-04'],
  // Four months differ in length.
  ['monthly', '2026-06-02', '2026-06-30', '2026-09-30'],
] as const)('a %s series from 2 March to %s, begun on %s, ends on %s', (freq, end, day, last) => {
  // The end changes only if it lies before the new start. Daily from 2 to 4 March is three
  // occurrences, so a start on the 5th ends on the 7th. From 2 March to 30 June is 120 days, which
  // takes 2 June to 30 September and keeps four occurrences.
  const until = (date: string) => ({ type: 'until', date }) as const
  const recurrence = serializeRecurrence({ freq, end: until(end) })
  const moved = scheduleWithSeries({ ...wholeDays('2026-03-02'), recurrence }, wholeDays(day))
  // A patch without a recurrence leaves the stored rule in force.
  expect(parseRecurrence(moved.recurrence ?? recurrence)?.end).toEqual(until(last))
})
