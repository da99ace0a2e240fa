/*
 * Checks recurrence rules from stored text to computed dates and readable labels. Most tests parse
 * a text first and pass the rule on, so parsing and normalising are exercised along the way. Dates
 * are built and compared in local time, as the rules themselves are, and the anchors lie around
 * early March 2026.
 */
import { formatISO } from 'date-fns'
import { expect, it } from 'vitest'
import {
  computeNextOccurrence,
  findCurrentOccurrence,
  occurrencesBetween,
  parseRecurrence,
  serializeRecurrence,
} from './recurrence'
import { formatRecurrenceLabel } from './recurrence-labels'

/**
 * Formats the local day. A UTC form could name the neighbouring date in some zones.
 */
const day = (date: Date) => formatISO(date, { representation: 'date' })

// Every 20 days from 1 January reaches 2 March after 60 days. Every second week from Wednesday 4
// March still includes Thursday the 5th, skips the week of the 9th and goes on with Monday the
// 16th.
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
  // The range reaches far beyond what is expected, so that a series which ends does so by its own
  // rule.
  const found =
    rule && occurrencesBetween(rule, new Date(`${anchor}T10:00`), from, new Date(2029, 0, 1))
  expect(found?.slice(0, expected.length).map(day)).toEqual(expected)
  // These series stop by themselves, so nothing may follow. The count of 3 includes 28 February,
  // before the range, and the series of 2016 stops at the ten-year limit, 3 March 2026 at 10:00,
  // which is itself excluded.
  if (/count|until|2016/.test(text + anchor)) expect(found).toHaveLength(expected.length)
})

// Some of these fail as JSON, while 'null' is valid JSON and is turned down for not being an
// object.
it.each([null, '', ' ', 'hourly', '{"freq":"hourly"}', '{', 'null'])('%j is no rule', text => {
  expect(parseRecurrence(text)).toBeNull()
})

it.each([
  [' weekly ', '{"freq":"weekly","interval":1,"end":{"type":"never"}}'],
  ['{"freq":"daily","interval":150}', '{"freq":"daily","interval":99,"end":{"type":"never"}}'],
  [
    '{"byWeekday":[3,1,3,9],"freq":"weekly","interval":0}',
    '{"freq":"weekly","interval":1,"end":{"type":"never"},"byWeekday":[1,3]}',
  ],
  ['{"freq":"monthly","byWeekday":[1]}', '{"freq":"monthly","interval":1,"end":{"type":"never"}}'],
])('%s is written as %s', (text, expected) => {
  // Compared as text, so the order of the members counts too. Intervals are held between 1 and 99;
  // weekday 9 and the second 3 are dropped.
  expect(serializeRecurrence(parseRecurrence(text))).toBe(expected)
})

const countOf = (count: number) => `{"freq":"daily","end":{"type":"count","count":${count}}}`

it.each([
  ['an occurrence of today whose time is over', 'daily', '2026-03-04', '2026-03-04'],
  ['the first one of a series to come', 'daily', '2026-04-01', '2026-04-01'],
  ['none of a series that ended', countOf(3), '2026-03-01', null],
  ['the next one of a rare series', '{"freq":"yearly"}', '2025-03-03', '2027-03-03'],
])('now due: %s', (_name, text, anchor, expected) => {
  const rule = parseRecurrence(text)
  // It is 15:00 on 4 March and the occurrences are at 09:00, so today's is over but still the
  // current one. The yearly one fell on 3 March, a day too early, hence 2027.
  const now = new Date(2026, 2, 4, 15)
  const found = rule && findCurrentOccurrence(rule, new Date(`${anchor}T09:00`), now)
  expect(found && day(found)).toBe(expected)
})

it.each([
  ['after the day of the first one', 'daily', '2026-03-05'],
  ['none, when there is only one', countOf(1), null],
])('next: %s', (_name, text, expected) => {
  const rule = parseRecurrence(text)
  // The anchor's own day never counts as next, so a series with a count of 1 has none.
  const next = rule && computeNextOccurrence(rule, new Date(2026, 2, 4, 9))
  expect(next && day(next)).toBe(expected)
})

// The last row has an end without a date, which leaves the label without a tail.
it.each([
  ['{"freq":"daily","interval":3}', 'Каждые 3 дня', 'Every 3 days'],
  [
    '{"freq":"weekly","interval":2,"end":{"type":"count","count":10}}',
    'Каждые 2 недели, 10 раз',
    'Every 2 weeks, 10 times',
  ],
  ['{"freq":"weekly","byWeekday":[1,4]}', 'Еженедельно: пн, чт', 'Weekly: Mo, Th'],
  [
    '{"freq":"monthly","end":{"type":"until","date":"2026-05-03"}}',
    'Ежемесячно до 3 мая 2026',
    'Monthly until 3 May 2026',
  ],
  ['{"freq":"yearly","end":{"type":"until","date":""}}', 'Ежегодно', 'Yearly'],
])('%s reads %s', (text, russian, english) => {
  const rule = parseRecurrence(text)
  expect([formatRecurrenceLabel(rule, 'ru'), formatRecurrenceLabel(rule, 'en')]).toEqual([
    russian,
    english,
  ])
})
