/*
 * Compares occurrencesBetween with the rrule library on random rules, and checks that a series
 * returns to its usual time after a clock change. For each zone a rule and an anchor are drawn,
 * both sides list the occurrences within 400 days, and the lists are compared as local times to
 * the minute. The zone is set through process.env.TZ, which the whole process shares, so each test
 * sets it before it makes any date.
 */
import rrule from 'rrule'
import { afterAll, describe, expect, it } from 'vitest'
import { randomOf } from '../editor/testing'
import { localDateString, localTimeString } from './days'
import { occurrencesBetween, type RecurrenceRule, serializeRecurrence } from './recurrence'

// The series of random rules against those of an independent calendar library, in zones whose
// clocks change at 2, at midnight, and never. That library knows no zones: its times stand for
// the ones on the wall.

const { RRule } = rrule
const FREQUENCIES = ['daily', 'weekly', 'monthly', 'yearly'] as const
const ICAL_FREQUENCY = {
  daily: RRule.DAILY,
  weekly: RRule.WEEKLY,
  monthly: RRule.MONTHLY,
  yearly: RRule.YEARLY,
}
const WEEKDAYS = [RRule.SU, RRule.MO, RRule.TU, RRule.WE, RRule.TH, RRule.FR, RRule.SA]

const zone = process.env.TZ
afterAll(() => {
  process.env.TZ = zone
})

describe.each(['Europe/Berlin', 'America/Havana', 'Europe/Moscow'])('in %s', name => {
  it('agrees on 300 random rules', () => {
    process.env.TZ = name
    // The number handed over is the length of the zone's name: 13 for Berlin and Moscow, 14 for
    // Havana.
    const random = randomOf(name.length)
    for (let run = 0; run < 300; run++) {
      const { rule, anchor } = randomSeries(random)
      const from = new Date(2024, 0, 1 + pick(random, 1500))
      // Built from calendar parts, so the window ends 400 days later by the calendar and not after
      // 400 times 24 hours.
      const to = new Date(from.getFullYear(), from.getMonth(), from.getDate() + 400)
      const ours = occurrencesBetween(rule, anchor, from, to).map(onTheWall)
      // Given to expect as its message, so that a failure names the rule and the anchor that
      // caused it.
      const text = `${serializeRecurrence(rule)} from ${onTheWall(anchor)}`
      expect(ours, text).toEqual(icalSeries(rule, anchor, from, to))
    }
  })

  // Berlin has no 02:30 on its night of change and Havana no 00:30. The anchor, 1 March 2026, is a
  // Sunday, so the weekly series meets the Sunday of the change as well.
  it.each([
    ['00:30', 'daily'],
    ['02:30', 'daily'],
    ['00:30', 'weekly'],
    ['02:30', 'weekly'],
  ] as const)('comes back to %s after the night that had none: %s', (time, freq) => {
    process.env.TZ = name
    const rule: RecurrenceRule = { freq, interval: 1, end: { type: 'count', count: 60 } }
    const anchor = new Date(`2026-03-01T${time}`)
    const april = occurrencesBetween(rule, anchor, new Date(2026, 3, 1), new Date(2026, 4, 1))
    // Keeps the next check from passing on too few dates. The weekly series has four in April: the
    // 5th, 12th, 19th and 26th.
    expect(april.length).toBeGreaterThan(3)
    expect(new Set(april.map(localTimeString))).toEqual(new Set([time]))
  })
})

function randomSeries(random: () => number): { rule: RecurrenceRule; anchor: Date } {
  const freq = FREQUENCIES[pick(random, 4)] ?? 'daily'
  // Late enough for the clock's changes not to fall on it.
  const anchor = new Date(2024, pick(random, 12), 1 + pick(random, 31), 9, 30)
  const ends: RecurrenceRule['end'][] = [
    { type: 'never' },
    { type: 'count', count: 1 + pick(random, 40) },
    {
      type: 'until',
      date: localDateString(new Date(2024, pick(random, 60), 1 + pick(random, 31))),
    },
  ]
  const rule: RecurrenceRule = {
    freq,
    interval: 1 + pick(random, 4),
    end: ends[pick(random, 3)] ?? { type: 'never' },
  }
  // The filter may leave an empty list; icalSeries then passes no weekdays, as if the field were
  // absent.
  if (freq === 'weekly' && random() < 0.7) {
    rule.byWeekday = [0, 1, 2, 3, 4, 5, 6].filter(() => random() < 0.4)
  }
  return { rule, anchor }
}

function icalSeries(rule: RecurrenceRule, anchor: Date, from: Date, to: Date): string[] {
  const { freq, interval, end, byWeekday } = rule
  // An anchor on the 31st offers the days 28 to 31, and bysetpos -1 takes the last that exists:
  // the 30th in April, the 28th or 29th in February.
  const day = anchor.getDate()
  // The last of these that a month has: the anchor's day, or the month's end.
  const monthDays = day > 28 ? { bymonthday: range(28, day), bysetpos: -1 } : { bymonthday: day }
  // The last day counts in full, so the limit is put at its end and not at its midnight.
  const until = end.type === 'until' ? asUtc(new Date(`${end.date}T23:59:59`)) : null
  const series = new RRule({
    freq: ICAL_FREQUENCY[freq],
    interval,
    dtstart: asUtc(anchor),
    wkst: RRule.MO,
    until,
    count: end.type === 'count' ? end.count : null,
    ...(byWeekday?.length && { byweekday: byWeekday.flatMap(each => WEEKDAYS[each] ?? []) }),
    ...(freq === 'monthly' && monthDays),
    ...(freq === 'yearly' && { bymonth: anchor.getMonth() + 1, ...monthDays }),
  })
  // With true, between includes both of its bounds. Taking a millisecond off the upper one leaves
  // out an occurrence at `to` itself.
  return series
    .between(asUtc(from), new Date(asUtc(to).getTime() - 1), true)
    .map(date => date.toISOString().slice(0, 16))
}

function onTheWall(date: Date): string {
  return `${localDateString(date)}T${localTimeString(date)}`
}

/**
 * Keeps the digits and changes the zone: 09:30 local becomes 09:30 UTC. Seconds are lost on the
 * way.
 */
function asUtc(date: Date): Date {
  return new Date(`${onTheWall(date)}Z`)
}

/**
 * Both bounds are included: 28 to 31 gives four numbers.
 */
function range(first: number, last: number): number[] {
  return Array.from({ length: last - first + 1 }, (_, index) => first + index)
}

function pick(random: () => number, below: number): number {
  return Math.floor(random() * below)
}
