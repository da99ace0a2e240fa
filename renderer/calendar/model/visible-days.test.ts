/*
 * Pins down which day the calendar lands on when some weekdays are hidden, with fixed local dates
 * and no grid. The hidden weekdays are passed in as numbers from 0 for Sunday, and a null answer
 * means that nothing of the event can be seen.
 */
import { expect, it } from 'vitest'
import { localDateString } from '../../../shared/schedule/days'
import {
  findNearestVisibleEventDay,
  firstVisibleDayFrom,
  firstVisibleDayOfEvent,
  hiddenDaysOf,
  scrollTimeForWorkDay,
} from './visible-days'

// 7 and 8 March 2026 are a weekend.
const WEEKEND = [0, 6]

// Ends are exclusive. The pair at 62 and 61 days holds the cap: up to 9 May the last day is 8 May,
// 62 days after 7 March, so the first day is returned although all weekdays are hidden.
it.each([
  ['a whole Saturday', '2026-03-07', '2026-03-08', WEEKEND, null],
  ['Friday to Monday', '2026-03-06', '2026-03-10', WEEKEND, '2026-03-06'],
  ['Saturday to Monday', '2026-03-07', '2026-03-10', WEEKEND, '2026-03-09'],
  ['from Saturday up to midnight', '2026-03-07T23:00', '2026-03-09T00:00', WEEKEND, null],
  ['a Saturday when all is shown', '2026-03-07', '2026-03-08', [], '2026-03-07'],
  ['62 days after the first', '2026-03-07', '2026-05-09', [0, 1, 2, 3, 4, 5, 6], '2026-03-07'],
  ['61 days after the first', '2026-03-07', '2026-05-08', [0, 1, 2, 3, 4, 5, 6], null],
  ['a start that nobody can read', 'завтра', undefined, [], null],
])('finds the first day on which one sees an event: %s', (_name, start, end, hidden, expected) => {
  const day = firstVisibleDayOfEvent({ start, ...(end && { end }) }, hidden)
  expect(day && localDateString(day)).toBe(expected)
})

it('passes over what lies on hidden days only', () => {
  const events = [
    { start: '2026-03-07', end: '2026-03-08' },
    { start: '2026-03-12', end: '2026-03-13' },
    { start: '2026-03-10T10:00:00', end: '2026-03-10T11:00:00' },
  ]
  // The earliest day wins, not the first in the list, and its hour is dropped.
  expect(findNearestVisibleEventDay(events, WEEKEND)).toEqual(new Date(2026, 2, 10))
  expect(findNearestVisibleEventDay(events.slice(0, 1), WEEKEND)).toBeNull()
  expect(firstVisibleDayFrom(new Date(2026, 2, 7, 15), WEEKEND)).toEqual(new Date(2026, 2, 9))
})

it('begins at the hour of the day, and always shows some day', () => {
  expect(scrollTimeForWorkDay('08:00', new Date(2025, 0, 31, 7))).toBe('08:00:00')
  expect(scrollTimeForWorkDay('08:00', new Date(2025, 0, 31, 14, 37))).toBe('14:37:00')
  const work = { workDayStart: '08:00', workDayEnd: '20:00', weekendMode: 'hide' as const }
  expect(hiddenDaysOf({ ...work, weekendDays: [5, 6] })).toEqual([5, 6])
  // Seven different hidden weekdays would leave an empty week, so none is hidden.
  expect(hiddenDaysOf({ ...work, weekendDays: [0, 1, 2, 3, 4, 5, 6] })).toEqual([])
})
