/*
 * Checks how proposed dates become a schedule when the local zone lies behind UTC. Each case gives
 * proposedSchedule the same timed item and compares the whole answer.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { timedSlot, wholeDays } from '../../../shared/schedule/schedule'
import { proposedSchedule } from './schedule'

afterEach(() => vi.unstubAllEnvs())

const call = timedSlot('2026-03-10T01:00:00.000Z', null)

// In New York the call is on the 9th.
it.each([
  ['a day with a midnight in UTC', { due_date: '2026-03-09T00:00:00Z' }, wholeDays('2026-03-09')],
  [
    'several of them',
    { due_date: '2026-03-09T00:00:00Z', due_end_date: '2026-03-11T00:00:00Z' },
    wholeDays('2026-03-09', '2026-03-11'),
  ],
  ['the whole day of a moment', { all_day: true }, wholeDays('2026-03-09')],
  ['a time without a zone', { scheduled_at: '2026-03-09T21:00' }, call],
])('takes %s as the user means it', (_name, dates, expected) => {
  // New York is four hours behind UTC on this date, so 21:00 on the 9th is 01:00Z on the 10th, the
  // start of `call`.
  vi.stubEnv('TZ', 'America/New_York')
  expect(proposedSchedule(dates, call)).toEqual(expected)
})
