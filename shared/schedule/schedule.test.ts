import { expect, it } from 'vitest'
import { scheduleAtSlot } from './schedule'

const iso = (time: string) => new Date(`2026-03-${time}`).toISOString()
const slot = (start: string, end: string) => ({
  scheduled_at: iso(start),
  scheduled_end_at: iso(end),
})

it.each([
  ['a page without a date lasts half an hour', {}, '10:00', slot('05T10:00', '05T10:30')],
  [
    'an event keeps its length',
    slot('01T09:00', '01T11:15'),
    '23:00',
    slot('05T23:00', '06T01:15'),
  ],
  [
    'one without an end lasts an hour',
    { scheduled_at: iso('01T09:00') },
    '10:00',
    slot('05T10:00', '05T11:00'),
  ],
  [
    'an end before the start counts as none',
    slot('01T09:00', '01T08:00'),
    '10:00',
    slot('05T10:00', '05T11:00'),
  ],
  [
    'whole days become half an hour',
    { due_date: '2026-03-01', all_day: true },
    '10:00',
    slot('05T10:00', '05T10:30'),
  ],
  ['a day cell gives the whole day', slot('01T09:00', '01T11:00'), null, { due: '2026-03-05' }],
])('dropped into the calendar, %s', (_name, item, time, expected) => {
  expect(scheduleAtSlot(item, { dateKey: '2026-03-05', time })).toEqual(expected)
})
