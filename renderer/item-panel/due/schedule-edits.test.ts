/*
 * Checks what one entered value does to a draft: where the end goes when the start moves, when an
 * entered end is replaced, and how days and slots turn into each other. The drafts are built by
 * days and slot, pass through one of the setters, and are compared as the short text that shown
 * makes of them.
 */
import { expect, it } from 'vitest'
import { timedSlot, wholeDays } from '../../../shared/schedule/schedule'
import { fromItem, type ScheduleRange, toItemPatch } from '../../../shared/schedule/schedule-range'
import { setAllDay, setEndTime, setStartDate, setStartTime } from './schedule-edits'

// Local times of March 2026.
const iso = (time: string) => new Date(`2026-03-${time}`).toISOString()
const days = (first: string, last?: string) =>
  fromItem(wholeDays(`2026-03-${first}`, last ? `2026-03-${last}` : null))
/**
 * A null end passes through the && and gives a slot whose end is derived.
 */
const slot = (start: string, end: string | null) => fromItem(timedSlot(iso(start), end && iso(end)))
const now = new Date(2026, 2, 5, 14, 20)
const day = (text: string) => `2026-03-${text}`

/**
 * Keeps the day number of a date: 2026-03-05 with 10:00 becomes "05 10:00". Whole days have an
 * empty time, and trim removes the space left before it.
 */
function shown(range: ScheduleRange | null): string {
  if (!range) return 'none'
  const at = (date: string, time: string) => `${date.slice(-2)} ${time}`.trim()
  return `${at(range.startDate, range.startTime)} – ${at(range.endDate, range.endTime)}`
}

it.each([
  ['one day', days('05'), '08', '08 – 08'],
  ['several days, inside of them', days('05', '07'), '06', '06 – 07'],
  ['several days, before them', days('05', '07'), '02', '02 – 07'],
  ['several days, behind them', days('05', '07'), '09', '09 – 09'],
  ['a slot over midnight', slot('05T23:00', '06T01:00'), '08', '08 23:00 – 09 01:00'],
  ['nothing', null, '08', '08 – 08'],
])('another first day moves %s', (_name, draft, to, expected) => {
  expect(shown(setStartDate(draft, day(to)).range)).toBe(expected)
})

it('keeps an end that was entered while it lies after the start, and says when it did not', () => {
  const entered = slot('05T10:00', '05T11:00')
  expect(setStartTime(entered, '10:30', now)).toMatchObject({ endClamped: false })
  // 11:30 lies behind the entered end of 11:00, so the end becomes one hour after the new start.
  const late = setStartTime(entered, '11:30', now)
  expect([shown(late.range), late.endClamped]).toEqual(['05 11:30 – 05 12:30', true])
  const early = setEndTime(entered, '09:00', now)
  expect([shown(early.range), early.endClamped]).toEqual(['05 10:00 – 05 11:00', true])
})

// In the first case 06:30 is earlier than 21:00 on the 5th, but on the 6th it comes 9.5 hours
// after the start, within the 18 of a night. The last slot is longer than a day, so its end keeps
// its date.
it.each([
  ['an evening', slot('05T21:00', '05T22:00'), '06:30', '05 21:00 – 06 06:30'],
  ['a night', slot('05T21:00', '06T06:30'), '23:00', '05 21:00 – 05 23:00'],
  ['a night and a day', slot('05T08:00', '06T07:30'), '08:00', '05 08:00 – 06 08:00'],
  ['several days', slot('05T08:00', '07T20:00'), '21:00', '05 08:00 – 07 21:00'],
])('ends %s on the day that is meant', (_name, draft, time, expected) => {
  expect(shown(setEndTime(draft, time, now).range)).toBe(expected)
})

it('moves a derived end along, and stores none', () => {
  const { range, endClamped } = setStartTime(slot('05T10:00', null), '14:00', now)
  expect([shown(range), endClamped]).toEqual(['05 14:00 – 05 15:00', false])
  expect(range && toItemPatch(range)?.scheduled_end_at).toBeNull()
})

it('turns days into a slot and back', () => {
  const timed = setAllDay(days('05', '07'), false, now).range
  // With now at 14:20 the slot begins at the next full hour, and the end keeps its own day.
  expect(shown(timed)).toBe('05 15:00 – 07 16:00')
  expect(shown(setAllDay(timed, true, now).range)).toBe('05 – 07')
})
