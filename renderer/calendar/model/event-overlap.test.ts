/*
 * Checks which classes crowded events get and when an event has room for one line only. The
 * classes depend on overlaps and on how many timed events a day has, the single line on the length
 * of the part shown.
 */
import { expect, it } from 'vitest'
import { crowdClasses, isCompact } from './event-overlap'

/**
 * Without a zone the text is read as local time, so the midnight cases hold wherever the tests
 * run.
 */
const at = (time: string, day = '02') => `2026-03-${day}T${time}`
const timed = (start: string, end?: string) => ({
  start: at(start),
  ...(end && { end: at(end) }),
  allDay: false,
})

// Touching at 10:00 is no overlap. In the second case 09:30–10:30 meets both others, which don't
// meet each other, and three timed events make the day dense.
it.each([
  ['one after the other', [timed('09:00', '10:00'), timed('10:00', '11:00')], ['', '']],
  [
    'joined by a third',
    [timed('09:00', '10:00'), timed('10:15', '11:00'), timed('09:30', '10:30')],
    ['overlap day-dense', 'overlap day-dense', 'overlap day-dense'],
  ],
  ['without an end, an hour', [timed('09:00'), timed('09:59', '11:00')], ['overlap', 'overlap']],
  [
    'on two days',
    [
      { start: at('23:30'), end: at('00:30', '03'), allDay: false },
      { start: at('00:00', '03'), end: at('01:00', '03'), allDay: false },
    ],
    ['', ''],
  ],
  [
    'whole days and starts that nobody can read',
    [
      { start: '2026-03-02', end: '2026-03-03', allDay: true },
      { start: 'завтра', allDay: false },
      ...['09:00', '11:00', '13:00'].map(start => timed(start)),
    ],
    ['', '', 'day-dense', 'day-dense', 'day-dense'],
  ],
])('marks events %s', (_name, events, expected) => {
  const marks = crowdClasses(events).map(classes => classes.join(' ').replaceAll('fc-event-', ''))
  expect(marks).toEqual(expected)
})

// The limit is 45 minutes, inclusive; a length of zero fits too.
it.each([
  ['09:45', true],
  ['09:46', false],
  ['09:00', true],
])('has one line for an event from 09:00 to %s: %s', (end, expected) => {
  expect(isCompact(new Date(at('09:00')), new Date(at(end)))).toBe(expected)
  expect(isCompact(new Date(at('09:00')), null)).toBe(true)
})

it('has one line where a night begins, or ends, within half an hour of midnight', () => {
  // Midnight cuts 22:30–00:30 into 90 and 30 minutes, so only the second part is compact.
  const night = [new Date(at('22:30')), new Date(at('00:30', '03'))] as const
  expect(isCompact(...night, { isStart: true, isEnd: false })).toBe(false)
  expect(isCompact(...night, { isStart: false, isEnd: true })).toBe(true)
  const journey = [new Date(at('23:30')), new Date(at('00:30', '04'))] as const
  expect(isCompact(...journey, { isStart: true, isEnd: false })).toBe(true)
  // A middle part fills its whole day.
  expect(isCompact(...journey, { isStart: false, isEnd: false })).toBe(false)
})
