// @vitest-environment jsdom
import { afterAll, afterEach, beforeEach, expect, it } from 'vitest'
import { startTestBackend, type TestBackend } from '../../../backend/testing'
import { randomOf } from '../../../shared/editor/testing'
import type { Item } from '../../../shared/records'
import { buildMoment, localDateString, localTimeString } from '../../../shared/schedule/days'
import { scheduleAfterMove } from '../../../shared/schedule/event-move'
import { itemOperations } from '../../items'
import { connectWorkspacePorts, useAppStore } from '../../shell'
import { connectPage } from '../../shell/testing'
import { useToastStore } from '../../ui'
import { rescheduleWithUndo } from './reschedule'
import { rescheduleUndo } from './reschedule-undo'

// Random series whose events are moved, pulled longer, made whole days and taken back. What the
// calendar shows then is compared with a plain list of days, which knows neither rules nor zones.

const RUNS = 80
/**
 * Each run makes four steps and compares after the creation and after each step, so three zones
 * with 80 runs each give 240 histories and 1200 comparisons.
 */
const MOVES = 4

// Days and months are counted from 1970 on.
interface Series {
  isByMonth: boolean
  /**
   * In ascending order; the first one is where the series starts. A series without an end is
   * listed just far enough to fill the compared window.
   */
  days: number[]
  // Null: whole days.
  time: string | null
  /**
   * Counts for timed events; for whole days it is carried along but not compared.
   */
  minutes: number
}

let backend: TestBackend
const zone = process.env.TZ
beforeEach(() => {
  backend = startTestBackend()
  connectPage((channel, payload) => backend.request(channel, payload))
  connectWorkspacePorts({ flushItemPanelSave: async () => {} })
  useAppStore.setState({ currentProjectId: null })
})
// The toast store and the undo outlive a test, so both are emptied before their backend closes.
// Otherwise the next zone would start with an undo for an item it doesn't have.
afterEach(async () => {
  rescheduleUndo.close()
  useToastStore.setState({ toasts: [] })
  await backend.close()
})
afterAll(() => {
  process.env.TZ = zone
})

// The first runs lie far apart, so no zone repeats the numbers of another: 1 to 80, 1001 to 1080,
// 2001 to 2080.
it.each([
  ['Europe/Berlin', 1],
  ['America/New_York', 1001],
  ['Europe/Moscow', 2001],
])('shows each series on its days, in %s from run %i on', async (name, firstRun) => {
  // Node takes up a new TZ as soon as it is assigned, so this must come before any date of the run
  // is built.
  process.env.TZ = name
  for (let run = firstRun; run < firstRun + RUNS; run++) await playHistory(run)
})

/**
 * Every choice is drawn from the run's number, and the order of the draws is part of it: one more
 * `pick` call changes all that follows in the run. `story` collects the steps and becomes the
 * message of a failed comparison.
 */
async function playHistory(run: number): Promise<void> {
  const random = randomOf(run)
  const pick = (below: number) => Math.floor(random() * below)
  const story = [`run ${run}`]
  const { rule, series: first } = randomSeries(pick)
  const { id } = create(first, rule)
  story.push(`${JSON.stringify(rule)} from ${textOf(first.days[0] ?? 0)} ${first.time}`)
  await itemOperations.fetchItems()
  let series = first
  let before: Series | null = null
  expect(shown(id, series), story.join('\n')).toEqual(wanted(series))

  for (let step = 0; step < MOVES; step++) {
    // One step can be taken back, the latest move. After that `before` is null, so the next step
    // has to be a move.
    if (before && pick(4) === 0) {
      await rescheduleUndo.run()
      series = before
      before = null
      story.push('taken back')
    } else {
      // One of the first twelve events is dragged, not just the first, so moves from the middle of
      // a series are tried too.
      const from = series.days[pick(Math.min(12, series.days.length))] ?? 0
      // The last choice goes anywhere from 200 days back to 199 ahead. All choices are worked out
      // before one is taken, so `pick(400)` draws a number each time.
      const to = from + ([0, 1, -1, 7, 30, -31, pick(400) - 200][pick(7)] ?? 0)
      const time = [series.time, null, timeOf(pick)][pick(3)] ?? null
      // A timed event that stays timed keeps its length or gains half an hour, 90 to 120 for
      // instance. One that changes between whole day and time gets 60 minutes.
      const minutes = series.time && time ? series.minutes + 30 * pick(2) : 60
      before = series
      series = { ...series, days: movedDays(series, from, to), time, minutes }
      story.push(`${textOf(from)} ${before.time} to ${textOf(to)} ${time}`)
      const change = {
        from: momentOf(from, before.time),
        to: momentOf(to, time),
        allDay: time === null,
        durationMs: minutes * 60_000,
      }
      await rescheduleWithUndo({
        itemId: id,
        change: now => scheduleAfterMove(now, change),
        from: '',
        to: '',
      })
    }
    expect(shown(id, series), story.join('\n')).toEqual(wanted(series))
  }
  // The runs of a zone share one backend, so each removes its series.
  backend.invoke('items:delete', { id })
}

/**
 * Builds the rule and, by plain counting, the days it should give. The two must agree on
 * everything, since `wanted` knows just the days.
 */
function randomSeries(pick: (below: number) => number) {
  const freq = (['daily', 'weekly', 'monthly', 'monthly', 'yearly'] as const)[pick(5)] ?? 'daily'
  const interval = 1 + pick(3)
  // `Date.UTC` carries days that a month lacks into the next one: 31 April becomes 1 May.
  const first = Date.UTC(2024 + pick(3), pick(12), [1, 15, 28, 29, 30, 31][pick(6)]) / DAY_MS
  const weekday = weekdayOf(first)
  const byWeekday = [...new Set([weekday, [weekday, pick(7)][pick(2)] ?? 0])].sort()
  // Weeks count from Monday. Sunday is weekday 0, and (0 + 6) % 7 goes back six days; Monday is 1
  // and goes back none.
  const monday = first - ((weekday + 6) % 7)
  const isByMonth = freq === 'monthly' || freq === 'yearly'
  const months = interval * (freq === 'yearly' ? 12 : 1)
  const all = Array.from({ length: 800 }, (_, place) => first + place)
  const days = {
    daily: () => all.filter(day => (day - first) % interval === 0),
    // Every second week on Monday and Wednesday, begun on a Wednesday: that week's Monday lies
    // before `first` and is left out, and the next event comes 12 days later.
    weekly: () =>
      all.filter(
        day =>
          Math.floor((day - monday) / 7) % interval === 0 && byWeekday.includes(weekdayOf(day)),
      ),
    // Each month is counted from `first`, not from the event before it. So 31 January gives 29
    // February in 2024 and then 31 March again.
    monthly: () =>
      Array.from({ length: 30 }, (_, n) => inMonth(monthOf(first) + n * months, first)),
    yearly: () => Array.from({ length: 3 }, (_, n) => inMonth(monthOf(first) + n * months, first)),
  }[freq]()
  const count = 1 + pick(Math.min(8, days.length))
  // The end falls on an event or on the day after it. That day may hold an event itself, in a
  // daily series for one, so the length is counted anew from `last`.
  const last = (days[count - 1] ?? first) + pick(2)
  const [end, length] = [
    [{ type: 'never' }, days.length] as const,
    [{ type: 'count', count }, count] as const,
    [{ type: 'until', date: textOf(last) }, days.filter(day => day <= last).length] as const,
  ][pick(3)] ?? [{ type: 'never' }, days.length]
  const series: Series = {
    isByMonth,
    days: days.slice(0, length),
    time: [null, timeOf(pick)][pick(2)] ?? null,
    minutes: 90,
  }
  return { rule: { freq, interval, end, ...(freq === 'weekly' && { byWeekday }) }, series }
}

// Early and late enough for the hour that the clocks skip or repeat.
function timeOf(pick: (below: number) => number): string {
  // Hours run from 04:30 to 21:30. Even after four pulls, 210 minutes from 21:30, an event ends at
  // 01:00.
  return `${String(4 + pick(18)).padStart(2, '0')}:30`
}

/**
 * The item is created with its date first and gets the rule by a second call. What is returned is
 * the item before that call, which is enough for its id.
 */
function create({ days: [first = 0], time, minutes }: Series, rule: object): Item {
  const start = momentOf(first, time)
  const end = new Date(start.getTime() + minutes * 60_000)
  const schedule = time
    ? { scheduled_at: start.toISOString(), scheduled_end_at: end.toISOString(), all_day: false }
    : { due_date: textOf(first), all_day: true }
  const place = { type: 'task', title: 'Курс', project_id: backend.projectId } as const
  const item = backend.invoke('items:create', { ...place, ...schedule }) as Item
  backend.invoke('items:update', { id: item.id, recurrence: JSON.stringify(rule) })
  return item
}

// All go as far as the one that was dragged. By months they go to its day of the month.
function movedDays({ isByMonth, days }: Series, from: number, to: number): number[] {
  // Needed for series by months: with 31 January and 29 February, dropping the latter on its own
  // day would otherwise turn the whole series to the 29th.
  if (from === to) return days
  if (!isByMonth) return days.map(day => day + to - from)
  // With 15 January dragged to 20 March, 15 February becomes 20 April.
  return days.map(day => inMonth(monthOf(day) + monthOf(to) - monthOf(from), to))
}

/**
 * Has to stay below the reach of the lists from `randomSeries`. The shortest is a yearly one,
 * whose third event comes about 730 days after the first.
 */
const WINDOW = 700

function shown(id: string, { days: [first = 0] }: Series): string[] {
  // The 40 days before the start are asked for too, so an event that shows up too early fails the
  // comparison.
  const range = { from: textOf(first - 40), to: textOf(first + WINDOW) }
  return backend
    .invoke('calendar:events', { ...range, projectIds: [backend.projectId] })
    .filter(event => event.id.startsWith(`${id}@`))
    .map(({ due_date, scheduled_at, scheduled_end_at }) => {
      if (!scheduled_at) return `${due_date}`
      const start = new Date(scheduled_at)
      const minutes = (Date.parse(scheduled_end_at ?? '') - start.getTime()) / 60_000
      return `${localDateString(start)} ${localTimeString(start)} ${minutes}`
    })
}

function wanted({ days, time, minutes }: Series): string[] {
  const [first = 0] = days
  return days
    .filter(day => day < first + WINDOW)
    .map(day => (time ? `${textOf(day)} ${time} ${minutes}` : textOf(day)))
}

const DAY_MS = 24 * 60 * 60 * 1000

function textOf(day: number): string {
  return new Date(day * DAY_MS).toISOString().slice(0, 10)
}

function weekdayOf(day: number): number {
  return new Date(day * DAY_MS).getUTCDay()
}

function monthOf(day: number): number {
  const date = new Date(day * DAY_MS)
  return (date.getUTCFullYear() - 1970) * 12 + date.getUTCMonth()
}

// The same day of that month, or its last one.
function inMonth(month: number, like: number): number {
  // Months past December carry into later years: 648 is January 2024, as `monthOf` counts it.
  const first = Date.UTC(1970, month, 1) / DAY_MS
  const length = Date.UTC(1970, month + 1, 1) / DAY_MS - first
  return first + Math.min(new Date(like * DAY_MS).getUTCDate(), length) - 1
}

function momentOf(day: number, time: string | null): Date {
  return buildMoment(textOf(day), time ?? '00:00') as Date
}
