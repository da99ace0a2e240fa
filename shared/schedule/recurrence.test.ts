import { formatISO } from 'date-fns'
import { expect, it } from 'vitest'
import { occurrencesBetween, parseRecurrence } from './recurrence'

const day = (date: Date) => formatISO(date, { representation: 'date' })

it.each([
  ['daily', '2026-01-01', ['2026-03-01', '2026-03-02', '2026-03-03']],
  ['{"freq":"daily","interval":20}', '2026-01-01', ['2026-03-02', '2026-03-22']],
  [
    '{"freq":"weekly","interval":2,"byWeekday":[4,1]}',
    '2026-03-04',
    ['2026-03-05', '2026-03-16', '2026-03-19'],
  ],
  // The 31st comes back after a short month.
  ['monthly', '2025-12-31', ['2026-03-31', '2026-04-30', '2026-05-31']],
  ['{"freq":"yearly"}', '2024-02-29', ['2027-02-28', '2028-02-29']],
  ['{"freq":"daily","end":{"type":"count","count":3}}', '2026-02-28', ['2026-03-01', '2026-03-02']],
  [
    '{"freq":"daily","end":{"type":"until","date":"2026-03-02"}}',
    '2026-02-20',
    ['2026-03-01', '2026-03-02'],
  ],
  ['{"freq":"daily"}', '2016-03-03', ['2026-03-01', '2026-03-02']],
])('%s from %s', (text, anchor, expected) => {
  const rule = parseRecurrence(text)
  const from = new Date(2026, 2, 1)
  const found =
    rule && occurrencesBetween(rule, new Date(`${anchor}T10:00`), from, new Date(2029, 0, 1))
  expect(found?.slice(0, expected.length).map(day)).toEqual(expected)
  if (/count|until|2016/.test(text + anchor)) expect(found).toHaveLength(expected.length)
})

it.each([null, '', ' ', 'hourly', '{"freq":"hourly"}', '{', 'null'])('%j is no rule', text => {
  expect(parseRecurrence(text)).toBeNull()
})
