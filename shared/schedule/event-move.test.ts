/*
 * Checks what becomes of an item, above all of a whole series, when one event is dragged, pulled
 * longer or given another date in its properties. The tables feed scheduleAfterMove or
 * scheduleAfterChange, then mostly lay the change over the item and expand or resolve the series
 * again, so that they compare the days a user sees. Dates are built from local texts, and
 * scheduleAfterChange gets a fixed now, because the current event depends on it. Two tests set the
 * TZ variable themselves, since their results belong to a certain zone.
 */
import { addDays, addHours } from 'date-fns'
import { expect, it, vi } from 'vitest'
import { localDateString, localTimeString } from './days'
import { pulledDurationMs, scheduleAfterChange, scheduleAfterMove } from './event-move'
import { resolveOccurrenceSchedule, scheduleWithoutSeries } from './occurrence-schedule'
import { occurrencesBetween, parseRecurrence } from './recurrence'
import { timedSlot, wholeDays } from './schedule'

const HALF_HOUR_MS = 30 * 60_000
const at = (text: string) => new Date(`2026-${text}`)
/**
 * Weekdays count as getDay does, from 0 for Sunday to 6 for Saturday.
 */
const weekly = (...byWeekday: number[]) => JSON.stringify({ freq: 'weekly', byWeekday })

// 2 March 2026 is a Monday.
it.each([
  ['a single event', null, '03-02T10:00', '03-04T14:30', '2026-03-04 14:30', undefined],
  ['what had no date', null, null, '03-04T14:30', '2026-03-04 14:30', undefined],
  ['a series to another time', weekly(1), '03-16T10:00', '03-16T12:00', '2026-03-02 12:00'],
  ['a series over a clock change', weekly(1), '04-06T10:00', '04-06T11:00', '2026-03-02 11:00'],
  [
    'a series to another day',
    weekly(1, 6),
    '03-16T10:00',
    '03-18T10:00',
    '2026-03-04 10:00',
    [1, 3],
  ],
  ['a series back', weekly(1), '03-16T10:00', '03-15T10:00', '2026-03-01 10:00', [0]],
  ['a daily series', 'daily', '03-16T10:00', '03-17T10:00', '2026-03-03 10:00'],
  [
    'a monthly series over the end of a month',
    'monthly',
    '04-02T10:00',
    '05-01T10:00',
    '2026-04-01 10:00',
  ],
])('moves %s', (_name, recurrence, from, to, start, days?: number[]) => {
  // The series starts on Monday, 2 March, so its new start shows how far it moved. Months are
  // counted back instead of days: from 2 April to 1 May leads to 1 April, where 29 days more would
  // lead to 31 March.
  const item = { id: 'x', recurrence, scheduled_at: at('03-02T10:00').toISOString() }
  const move = { from: from ? at(from) : null, to: at(to), allDay: false, durationMs: HALF_HOUR_MS }
  const change = scheduleAfterMove(item, move)
  // An all-day payload has only a due day. The check also narrows the type for the lines below.
  if (!('scheduled_at' in change.payload)) throw new Error('It has lost its time')
  const { scheduled_at, scheduled_end_at } = change.payload
  const startsAt = new Date(scheduled_at)
  expect(`${localDateString(startsAt)} ${localTimeString(startsAt)}`).toBe(start)
  expect(Date.parse(scheduled_end_at) - startsAt.getTime()).toBe(HALF_HOUR_MS)
  // When the rule stays as it was, the change names no recurrence, and the expected weekdays are
  // undefined.
  expect(parseRecurrence(change.recurrence)?.byWeekday).toEqual(days)
})

// The event falls on 28 February only because that month is short. Counting a month back from
// there would put the start on 28 January and lose the 31st, so a move within the same day has to
// keep the day of the anchor.
it.each([
  ['monthly', '2026-01-31', '2026-02-28'],
  ['{"freq":"yearly"}', '2024-02-29', '2026-02-28'],
])(
  'a %s series of the last day stays there when one event begins later',
  (recurrence, first, day) => {
    const item = { id: 'x', recurrence, scheduled_at: new Date(`${first}T10:00`).toISOString() }
    const [from, to] = [new Date(`${day}T10:00`), new Date(`${day}T11:30`)]
    const { payload } = scheduleAfterMove(item, {
      from,
      to,
      allDay: false,
      durationMs: HALF_HOUR_MS,
    })
    expect(payload).toMatchObject({ scheduled_at: new Date(`${first}T11:30`).toISOString() })
  },
)

/**
 * With an interval of two it matters which days share a week. Three days later, Monday and Friday
 * become Thursday and the Monday after it; with weeks from Monday these two would fall into
 * different weeks, so the rule's week has to begin on Thursday.
 */
const everyOtherWeek = JSON.stringify({ freq: 'weekly', interval: 2, byWeekday: [1, 5] })
// Each line: the series, its first day, the event that is moved, and all days until May.
it.each([
  [
    everyOtherWeek,
    '03-02',
    '03-20',
    '03-23',
    ['03-05', '03-09', '03-19', '03-23', '04-02', '04-06', '04-16', '04-20', '04-30'],
  ],
  [
    everyOtherWeek,
    '03-02',
    '03-06',
    '03-09',
    ['03-05', '03-09', '03-19', '03-23', '04-02', '04-06', '04-16', '04-20', '04-30'],
  ],
  [
    everyOtherWeek,
    '03-02',
    '03-16',
    '03-15',
    ['03-01', '03-05', '03-15', '03-19', '03-29', '04-02', '04-12', '04-16', '04-26', '04-30'],
  ],
  [
    everyOtherWeek,
    '03-02',
    '03-16',
    '03-23',
    ['03-09', '03-13', '03-23', '03-27', '04-06', '04-10', '04-20', '04-24'],
  ],
  ['monthly', '02-10', '03-10', '03-31', ['02-28', '03-31', '04-30']],
  ['{"freq":"monthly","monthDay":31}', '02-28', '03-31', '03-12', ['02-12', '03-12', '04-12']],
  ['{"freq":"monthly","monthDay":31}', '02-15', '03-15', '03-16', ['02-16', '03-16', '04-16']],
])(
  'a series moves as a whole: %s from %s, its event of %s to %s',
  (recurrence, first, from, to, days) => {
    const item = { id: 'x', recurrence, scheduled_at: at(`${first}T10:00`).toISOString() }
    const [start, end] = [at(`${from}T10:00`), at(`${to}T10:00`)]
    const move = { from: start, to: end, allDay: false, durationMs: HALF_HOUR_MS }
    // No recurrence in the change means that the old rule still holds, hence the default.
    const { payload, recurrence: moved = recurrence } = scheduleAfterMove(item, move)
    const rule = parseRecurrence(moved)
    if (!rule || !('scheduled_at' in payload)) throw new Error('It is no series any more')
    const anchor = new Date(payload.scheduled_at)
    // The search begins long before the anchor and covers several months, so a wrong start, a lost
    // monthDay and a slipped fortnight all show. From 10 March to 31 March, for example, the start
    // becomes 28 February, and only a monthDay of 31 brings back 31 March.
    const found = occurrencesBetween(rule, anchor, at('01-01T00:00'), at('05-01T00:00'))
    expect(found).toEqual(days.map(day => at(`${day}T10:00`)))
  },
)

// Undefined stands for the default, Monday. Monday and Friday moved by three days lie on both
// sides of a Monday, so there the week must begin on 4, Thursday.
it.each([
  ['Monday to Wednesday', [1], '03-02', '03-04', undefined],
  ['Tuesday and Thursday to the day after', [2, 4], '03-03', '03-04', undefined],
  ['Monday and Friday to Thursday and Monday', [1, 5], '03-02', '03-05', 4],
])('keeps weeks that begin on Monday while they can: %s', (_name, byWeekday, day, next, begins) => {
  const recurrence = JSON.stringify({ freq: 'weekly', interval: 2, byWeekday })
  const item = { id: 'x', recurrence, due_date: `2026-${day}` }
  const [from, to] = [at(`${day}T00:00`), at(`${next}T00:00`)]
  // The duration plays no part for whole days, whose payload holds just the due day.
  const moved = scheduleAfterMove(item, { from, to, allDay: true, durationMs: 0 }).recurrence
  expect(parseRecurrence(moved)?.weekStartsOn).toBe(begins)
})

// On Thursday, 19 March. Each line: the series of 2 March or another day, the day chosen for its current
// event, and all days until 5 April.
it.each<[recurrence: string, day: string, days: string[], first?: string]>([
  [weekly(1), '03-24', ['03-03', '03-10', '03-17', '03-24', '03-31']],
  [weekly(1), '03-20', ['03-06', '03-13', '03-20', '03-27', '04-03']],
  ['{"freq":"weekly","end":{"type":"count","count":4}}', '03-20', ['03-06', '03-13', '03-20']],
  ['monthly', '03-30', ['02-28', '03-30'], '01-31'],
  [weekly(1), '03-30', ['03-30']],
  [weekly(1), '04-01', ['04-01']],
  [
    weekly(1, 2, 3, 4),
    '03-23',
    ['03-23', '03-24', '03-25', '03-26', '03-30', '03-31', '04-01', '04-02'],
  ],
  ['daily', '04-02', ['04-02', '04-03', '04-04']],
  ['{"freq":"daily","end":{"type":"count","count":19}}', '04-02', ['04-02', '04-03']],
  ['monthly', '04-04', ['03-04', '04-04']],
])(
  'its properties show the day that was chosen: %s, %s',
  (recurrence, day, days, first = '03-02') => {
    const now = at('03-19T12:00')
    const slot = (start: Date) => timedSlot(start.toISOString(), addHours(start, 2).toISOString())
    const item = { id: 'x', recurrence, ...slot(at(`${first}T10:00`)) }
    // The change is a patch: what it doesn't name, such as a rule that stays, comes from the item.
    const moved = { ...item, ...scheduleAfterChange(item, slot(at(`${day}T21:00`)), now) }
    const { anchor, rule, schedule } = resolveOccurrenceSchedule(moved, now)
    // Whichever way the series was changed, moved along or begun anew, the current event must be
    // exactly the slot that was chosen.
    expect(schedule).toEqual(slot(at(`${day}T21:00`)))
    const found =
      rule && anchor && occurrencesBetween(rule, anchor, at('01-01T00:00'), at('04-05T00:00'))
    // Four weekly lessons from 2 March, with that of the 23rd moved to the 20th, would begin on 27
    // February. That day lies before the old start, so it is dropped and the count falls to three.
    // The daily series of 19 has had 17 events before 19 March, so two are left from 2 April.
    expect(found).toEqual(days.map(each => at(`${each}T21:00`)))
  },
)

// The day chosen for the next journey, and the days of that one alone. The first one was from 2 March on.
it.each([
  ['03-19', 'weekly', null, '2026-03-23', '2026-03-27'],
  ['03-19', 'weekly', '03-25', '2026-03-25', '2026-03-29'],
  ['03-19', 'weekly', '03-20', '2026-03-20', '2026-03-24'],
  ['03-19', weekly(1), '03-30', '2026-03-30', '2026-04-03'],
  ['03-19', 'monthly', '03-31', '2026-03-31', '2026-04-04'],
  ['03-19', weekly(1), '04-01', '2026-04-01', '2026-04-05'],
  // All others moved as far, and the one before it would still be under way.
  ['03-08', weekly(1), '03-11', '2026-03-11', '2026-03-15'],
  ['03-10', weekly(1), '03-15', '2026-03-15', '2026-03-19'],
  // It is still under way.
  ['03-06', 'weekly', null, '2026-03-02', '2026-03-06'],
])(
  'on %s, a journey of five days has them all when it repeats no more: %s, %s',
  (today, recurrence, day, first, last) => {
    const now = at(`${today}T12:00`)
    const item = { id: 'x', recurrence, ...wholeDays('2026-03-02', '2026-03-06') }
    // The chosen schedule names one day only; the other four must come from the item's own length.
    // Without a chosen day the item goes unchanged into scheduleWithoutSeries.
    const change = day ? scheduleAfterChange(item, wholeDays(`2026-${day}`), now) : {}
    expect(scheduleWithoutSeries({ ...item, ...change }, now)).toEqual(wholeDays(first, last))
  },
)

it('names the weekdays anew when an event of a series from another time zone is moved', () => {
  const zone = process.env.TZ
  process.env.TZ = 'Europe/Moscow'
  const recurrence = JSON.stringify({ freq: 'weekly', byWeekday: [1], zone: 'Pacific/Auckland' })
  // There it is Monday, 8 o'clock, and after the move still Sunday.
  const item = { id: 'x', recurrence, scheduled_at: '2026-03-01T19:00:00.000Z' }
  // These are parsed after TZ is set, so they are Moscow times. Both lie on the same Sunday, so
  // the move itself leaves the weekdays alone; the rule is written anew only because it comes from
  // another zone.
  const [from, to] = [at('03-08T22:00'), at('03-08T11:00')]
  const move = { from, to, allDay: false, durationMs: HALF_HOUR_MS }
  const rule = parseRecurrence(scheduleAfterMove(item, move).recurrence)
  process.env.TZ = zone
  expect(rule).toMatchObject({ byWeekday: [0], zone: 'Europe/Moscow' })
})

it('a night ends at its hour where the clocks change, also when another one begins later', () => {
  vi.stubEnv('TZ', 'Europe/Berlin')
  const night = (day: string, start = '21:00', end = '06:30') => {
    // Adding a day keeps the hour on the clock, so the night ends at 06:30 also when it is an hour
    // shorter or longer in real time.
    const next = addDays(at(`${day}T${end}`), 1)
    return timedSlot(at(`${day}T${start}`).toISOString(), next.toISOString())
  }
  const shownOf = (first: string, day: string) =>
    resolveOccurrenceSchedule({ recurrence: weekly(6), ...night(first) }, at(`${day}T12:00`))
  // Berlin's clocks go forward in the night after 28 March. That night has nine and a half hours
  // by the clock but eight and a half real ones, so copying real milliseconds would end it at
  // 07:30.
  expect(shownOf('03-21', '03-28').schedule).toEqual(night('03-28'))
  // The other way round: a series that begins with the short night must not make the later ones
  // end at 05:30.
  expect(shownOf('03-28', '04-04').schedule).toEqual(night('04-04'))
  const item = { id: 'x', recurrence: weekly(6), ...night('03-28') }
  const later = night('04-04', '22:00', '07:30')
  const change = scheduleAfterChange(item, later, at('04-04T12:00'))
  // The day stays the same, so just the hours change: the series still begins on 28 March, and the
  // change carries no recurrence.
  expect(change).toEqual(night('03-28', '22:00', '07:30'))
  vi.unstubAllEnvs()
})

it('makes whole days of a series, and never pulls an event shorter than a slot', () => {
  const item = { id: 'x', recurrence: 'daily', scheduled_at: at('03-02T10:00').toISOString() }
  const move = { from: at('03-05T10:00'), to: at('03-06T00:00'), allDay: true, durationMs: 0 }
  // One day later for the event is one day later for the start, from 2 to 3 March. A daily rule
  // names no weekdays, so none is returned.
  expect(scheduleAfterMove(item, move)).toEqual({ payload: { id: 'x', due: '2026-03-03' } })
  // Ten minutes are raised to the slot of thirty; the full hour below is longer than a slot and
  // stays.
  expect(pulledDurationMs(at('03-02T10:00'), at('03-02T10:10'), 30)).toBe(HALF_HOUR_MS)
  expect(pulledDurationMs(at('03-02T10:00'), at('03-02T11:00'), 30)).toBe(2 * HALF_HOUR_MS)
})

it('keeps every day of a series that has a last one', () => {
  const recurrence = JSON.stringify({ freq: 'daily', end: { type: 'until', date: '2026-03-04' } })
  const item = { id: 'x', recurrence, due_date: '2026-03-02' }
  const move = { from: at('03-04T00:00'), to: at('03-09T00:00'), allDay: true, durationMs: 0 }
  const change = scheduleAfterMove(item, move)
  expect(change.payload).toEqual({ id: 'x', due: '2026-03-07' })
  // The events of 2, 3 and 4 March become 7, 8 and 9 March. If the last day stayed on the 4th, it
  // would lie before the new start and nothing would be left.
  expect(parseRecurrence(change.recurrence)?.end).toEqual({ type: 'until', date: '2026-03-09' })
})
