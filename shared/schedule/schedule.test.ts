/*
 * Checks the schedule functions with tables of cases: drafts that must come back unchanged, ends
 * that must be put right, quick moves, overdue items, day counts, occurrences of a series, labels
 * and event ids. Small helpers build most items from a day and a time in March 2026, read in the
 * zone of the run. Where a result depends on the present moment, the test passes that moment in,
 * so the system clock has no say.
 */
import { expect, it } from 'vitest'
import { isTaskOverdue, safeDaysUntil } from './due-state'
import { resolveItemId, resolveOccurrenceSchedule } from './occurrence-schedule'
import { buildQuickSchedulePatch, type QuickScheduleSlot } from './quick-schedule'
import {
  buildClearSchedulePatch,
  type ScheduleFields,
  schedulePatchIsNoop,
  timedSlot,
  wholeDays,
} from './schedule'
import { formatScheduleExactLabel, formatScheduleRangeLabel } from './schedule-labels'
import {
  createDefaultRange,
  fromItem,
  normalizeRange,
  rangeEqualsItem,
  resolveNormalized,
  toItemPatch,
} from './schedule-range'

// Local times of March 2026: the 5th is a Thursday.
const at = (time: string) => new Date(`2026-03-${time}`)
/**
 * The texts need a time part: a date and time without an offset is read as local, while a date
 * alone would be read as UTC.
 */
const iso = (time: string) => at(time).toISOString()
const slot = (start: string, end: string | null) => timedSlot(iso(start), end && iso(end))
const days = (first: string, last?: string) =>
  wholeDays(`2026-03-${first}`, last ? `2026-03-${last}` : null)

// Every item here has all five fields, because toEqual compares the whole patch. The last two come
// back only through endUnread: the draft shows 11:00 as their end while the stored text is kept
// beside it.
it.each<[name: string, item: ScheduleFields]>([
  ['nothing', buildClearSchedulePatch()],
  ['a day', days('05')],
  ['several days', days('05', '07')],
  ['a slot', slot('05T10:00', '05T11:30')],
  ['a slot over midnight', slot('05T23:30', '06T01:00')],
  ['a start alone', slot('05T23:30', null)],
  ['an end before its start', slot('05T10:00', '05T09:00')],
  ['an end that nobody can read', { ...slot('05T10:00', null), scheduled_end_at: 'soon' }],
])('the editor writes back %s as it was', (_name, item) => {
  const range = fromItem(item)
  expect(toItemPatch(range)).toEqual(item)
  expect(rangeEqualsItem(range, item)).toBe(true)
})

const timed = { startDate: '2026-03-05', endDate: '2026-03-05', allDay: false }

// The columns are a name, the draft, the expected patch or blocker, and the end as normalizeRange
// leaves it, or null where that isn't checked. A whole-day draft has no time, hence the trailing
// space in its expected end.
it.each([
  [
    'a derived end follows its start',
    { ...timed, startTime: '23:30', endTime: '11:00', endInferred: true as const },
    slot('05T23:30', null),
    '2026-03-06 00:30',
  ],
  [
    'an end before the start is an hour after it',
    { ...timed, startTime: '10:00', endTime: '09:00' },
    slot('05T10:00', '05T11:00'),
    '2026-03-05 11:00',
  ],
  [
    'a last day before the first is that one',
    { ...timed, endDate: '2026-03-01', allDay: true, startTime: '', endTime: '' },
    days('05'),
    '2026-03-05 ',
  ],
  ['a time that is missing', { ...timed, startTime: '', endTime: '11:00' }, 'time', null],
  [
    'a day that does not exist',
    { ...timed, startDate: '2026-02-30', startTime: '10:00', endTime: '11:00' },
    'date',
    null,
  ],
])('%s', (_name, draft, expected, end) => {
  const range = normalizeRange(draft)
  const { patch, blocker } = resolveNormalized(range)
  // Only one of the two is set, so a single column can hold either expectation.
  expect(patch ?? blocker).toEqual(expected)
  if (end !== null) expect(`${range.endDate} ${range.endTime}`).toBe(end)
})

// The second case crosses midnight. The default draft has 00:00 on the 5th, and the normalizing
// inside toItemPatch brings it to the 6th.
it('offers the next full hour', () => {
  expect(createDefaultRange(at('05T14:00:00'))).toMatchObject({ startTime: '14:00' })
  expect(toItemPatch(createDefaultRange(at('05T22:10')))).toEqual(slot('05T23:00', '06T00:00'))
})

// The fourth column is the day on which the move is made, at noon. Times and lengths survive a
// move: the 3rd to the 5th becomes the 10th to the 12th. The 8th is a Sunday, so next week begins
// on the 9th, but seen from Monday the 9th it begins on the 16th.
it.each<[string, ScheduleFields, QuickScheduleSlot, string, ScheduleFields]>([
  ['a slot', slot('03T09:00', '03T10:30'), 'tomorrow', '03', slot('04T09:00', '04T10:30')],
  ['a start alone', slot('03T09:00', null), 'today', '10', slot('10T09:00', null)],
  ['several days', days('03', '05'), 'today', '10', days('10', '12')],
  ['nothing, on a Sunday', {}, 'next-week', '08', days('09')],
  ['nothing, on a Monday', {}, 'next-week', '09', days('16')],
])('moves %s to another day', (_name, item, to, today, expected) => {
  expect(buildQuickSchedulePatch(item, to, at(`${today}T12:00`))).toEqual(expected)
})

// 13:00 at +03:00 is 10:00 UTC, the same instant in other words; 13:00Z is three hours later and
// so a real change.
it('knows a moment that is written in another way', () => {
  const patch = timedSlot('2026-03-05T10:00:00.000Z', null)
  expect(schedulePatchIsNoop(patch, timedSlot('2026-03-05T13:00+03:00', null))).toBe(true)
  expect(schedulePatchIsNoop(patch, timedSlot('2026-03-05T13:00Z', null))).toBe(false)
})

// A start alone lasts an hour, and its last moment still counts: 10:00 is in time for a start at
// 09:00, 10:01 is not. The daily series of three from the 1st ends on the 3rd, so on the 5th it is
// overdue, while the endless one is not.
it.each<[string, ScheduleFields & { recurrence?: string }, string, boolean]>([
  ['a day until its midnight', days('05'), '05T23:59', false],
  ['a day after it', days('05'), '06T00:00', true],
  ['an hour after its start', slot('05T09:00', null), '05T10:00', false],
  ['later than that', slot('05T09:00', null), '05T10:01', true],
  ['a series that goes on', { ...days('01'), recurrence: 'daily' }, '05T12:00', false],
  [
    'a series that ended',
    { ...days('01'), recurrence: '{"freq":"daily","end":{"type":"count","count":3}}' },
    '05T12:00',
    true,
  ],
])('overdue or not: %s', (_name, item, now, expected) => {
  expect(isTaskOverdue(item, false, at(now))).toBe(expected)
  // With true as the second argument none of the rows is overdue, whatever its schedule.
  expect(isTaskOverdue(item, true, at(now))).toBe(false)
})

// The results fit whole spans of 24 hours, cut toward zero, from 15:00 to the midnight that begins
// the day: 9 hours to the 6th give 0 and 33 hours to the 7th give 1, while 15 and 39 hours back
// give 0 and -1.
it.each([
  ['04', -1],
  ['05', 0],
  ['06', 0],
  ['07', 1],
])('in the afternoon of the 5th, the %sth is %i days away', (day, expected) => {
  expect(safeDaysUntil(`2026-03-${day}`, at('05T15:00'))).toBe(expected)
})

// The series starts on Monday the 2nd, and that occurrence is over by the 5th, so the next one is
// expected on the 9th, with the same 45 minutes.
it('shows an occurrence at the time and with the length of its series', () => {
  const item = { ...slot('02T09:00', '02T09:45'), recurrence: 'weekly' }
  const { schedule, live } = resolveOccurrenceSchedule(item, at('05T12:00'))
  expect({ schedule, live }).toEqual({ schedule: slot('09T09:00', '09T09:45'), live: true })
})

// No locale is passed, so these are the texts of the default one. The unreadable start shows the
// two fallbacks: a dash in the short label, nothing in the exact one.
it.each<[ScheduleFields, string, string]>([
  [slot('05T09:00', '05T10:30'), '5 мар., 09:00–10:30', '5 марта 2026, 09:00–10:30'],
  [slot('05T09:00', null), '5 мар., 09:00–10:00', '5 марта 2026, 09:00–10:00'],
  [
    slot('05T23:00', '06T01:00'),
    '5 мар., 23:00 – 6 мар., 01:00',
    '5 марта 2026, 23:00 – 6 марта 2026, 01:00',
  ],
  [slot('05T09:00', '05T09:00'), '5 мар., 09:00', '5 марта 2026, 09:00'],
  [timedSlot('soon', null), '—', ''],
  [days('05', '07'), '5 мар. – 7 мар.', '5 марта 2026 – 7 марта 2026'],
  [days('05', '05'), '5 мар.', '5 марта 2026'],
  [{}, '', ''],
])('%j reads %s', (item, short, exact) => {
  expect([formatScheduleRangeLabel(item), formatScheduleExactLabel(item)]).toEqual([short, exact])
})

// The last @ separates the item from the day. The id stays whole when no day follows it or nothing
// stands before it.
it.each([
  ['t_1@2026-03-05', 't_1'],
  ['a@b@2026-03-05', 'a@b'],
  ['t_1@today', 't_1@today'],
  ['@2026-03-05', '@2026-03-05'],
])('%s is an event of %s', (id, expected) => expect(resolveItemId(id)).toBe(expected))
