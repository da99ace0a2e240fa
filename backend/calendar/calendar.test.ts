/*
 * Drives the calendar through the channels of a test backend, a new one for each test. The tests
 * put items into its project with scheduled, then list, move, copy or unschedule them and compare
 * what comes back. The helpers take only the day of March 2026, and a time is read as local before
 * it becomes an ISO string.
 */
import { afterEach, beforeEach, expect, it } from 'vitest'
import type { ItemChange } from '../../shared/records'
import { startTestBackend, type TestBackend } from '../testing'

let app: TestBackend
beforeEach(() => {
  app = startTestBackend()
})
afterEach(() => app.close())

// Local times of March 2026.
const iso = (time: string) => new Date(`2026-03-${time}`).toISOString()
const slot = (start: string, end: string | null) => ({
  all_day: false,
  due_date: null,
  scheduled_at: iso(start),
  scheduled_end_at: end && iso(end),
})
/**
 * The last day belongs to the item, whereas the end of the range in eventsOf does not belong to
 * the range.
 */
const days = (first: string, last?: string) => ({
  all_day: true,
  due_date: `2026-03-${first}`,
  due_end_date: last ? `2026-03-${last}` : null,
})

function scheduled(title: string, fields: ItemChange): string {
  const { id } = app.invoke('items:create', { type: 'task', title, project_id: app.projectId })
  return app.invoke('items:update', { id, ...fields }).id
}

function eventsOf(from: string, to: string) {
  const range = { from: `2026-03-${from}`, to: `2026-03-${to}` }
  return app.invoke('calendar:events', { ...range, projectIds: [app.projectId] })
}

it('lists what touches the days asked for, by its start', () => {
  // Ends at the very midnight where the range starts; an end has to lie after it, so this one is
  // left out.
  scheduled('До', slot('04T22:00', '05T00:00'))
  // Has no end of its own; the one that getEffectiveScheduleEnd gives it lies past midnight, which
  // brings it into the 5th.
  scheduled('Ночью', slot('04T23:30', null))
  scheduled('Поездка', days('02', '05'))
  scheduled('Днём', slot('05T12:00', '05T13:00'))
  scheduled('Завтра', days('06'))
  scheduled('Без срока', {})
  const titles = eventsOf('05', '06').map(({ title }) => title)
  expect(titles).toEqual(['Поездка', 'Ночью', 'Днём'])
  expect(
    app.invoke('calendar:events', { from: '2026-03-05', to: '2026-03-06', projectIds: [] }),
  ).toEqual([])
})

it('gives a series an event for each occurrence, as long as the first one', () => {
  // Each occurrence lasts four hours, so firstDay goes back two days, to the 3rd. The one of the
  // 3rd ends on the 4th at 02:00 and is filtered out; the one of the 4th reaches into the 5th and
  // stays.
  const id = scheduled('Смена', { ...slot('02T22:00', '03T02:00'), recurrence: 'daily' })
  const found = eventsOf('05', '07')
  expect(found.map(event => [event.id, event.scheduled_at, event.scheduled_end_at])).toEqual([
    [`${id}@2026-03-04`, iso('04T22:00'), iso('05T02:00')],
    [`${id}@2026-03-05`, iso('05T22:00'), iso('06T02:00')],
    [`${id}@2026-03-06`, iso('06T22:00'), iso('07T02:00')],
  ])
})

it('moves several days together, and any other item to one', () => {
  // The distance between first and last day is kept: three days from the 2nd to the 5th, and so
  // from 30 March to 2 April.
  const trip = scheduled('Поездка', days('02', '05'))
  const call = scheduled('Звонок', slot('02T10:00', '02T11:00'))
  const due = '2026-03-30'
  expect(app.invoke('calendar:reschedule', { id: trip, due })).toMatchObject({
    due_date: due,
    due_end_date: '2026-04-02',
  })
  expect(app.invoke('calendar:reschedule', { id: call, due })).toMatchObject({
    due_date: due,
    due_end_date: null,
    scheduled_at: null,
    all_day: true,
  })
})

it.each(['done', 'archived'])('plans a page anew that came back to the tree %s', status => {
  const id = scheduled('Отчёт', { status, on_board: false })
  const due = '2026-03-30'
  expect(app.invoke('calendar:reschedule', { id, due }).status).toBe('todo')
  // What has its day already is only moved.
  app.invoke('items:update', { id, status })
  expect(app.invoke('calendar:reschedule', { id, due: '2026-03-31' }).status).toBe(status)
  // Not taken off the board, so it keeps its status although this is its first day.
  const card = scheduled('Смета', { status })
  expect(app.invoke('calendar:reschedule', { id: card, due }).status).toBe(status)
})

it('makes a copy on another day last as many days', () => {
  const id = scheduled('Отпуск', days('02', '04'))
  const schedule = { all_day: true, due_date: '2026-03-09' } as const
  expect(app.invoke('items:duplicate', { id, schedule })).toMatchObject(days('09', '11'))
})

it('makes a copy on another day of what is done as something to do, last in its column', () => {
  const done = scheduled('Звонок', { ...days('02'), status: 'done' })
  scheduled('Смета', {})
  const schedule = { all_day: true, due_date: '2026-03-09' } as const
  const copy = app.invoke('items:duplicate', { id: done, schedule })
  expect(copy).toMatchObject({ status: 'todo', due_date: '2026-03-09' })
  const cards = app.invoke('items:list').filter(({ status }) => status === 'todo')
  // Ranks are compared as plain strings, by code units and not by locale.
  const inOrder = cards.sort((a, b) => ((a.board_rank ?? '') < (b.board_rank ?? '') ? -1 : 1))
  expect(inOrder.map(({ title }) => title)).toEqual(['Смета', copy.title])
  // Without a new schedule the copy keeps the status.
  expect(app.invoke('items:duplicate', { id: done }).status).toBe('done')
})

it('takes a series out of the calendar, and says what it was', () => {
  // Has to name every field that prior gives back, since toEqual also fails on one too many;
  // due_end_date is added because slot leaves it out.
  const before = { ...slot('02T10:00', '02T11:00'), due_end_date: null, recurrence: 'weekly' }
  const id = scheduled('Звонок', before)
  const { item, prior } = app.invoke('calendar:unschedule', { id })
  expect(prior).toEqual(before)
  expect(item).toMatchObject({ scheduled_at: null, recurrence: null, on_board: true })
  expect(app.invoke('items:update', { id, ...prior })).toMatchObject(before)
})

it.each([
  ['an occurrence', { id: 't_1@2026-03-05', due: '2026-03-06' }, 'Недопустимый идентификатор'],
  ['a day that does not exist', { due: '2026-02-30' }, 'Ожидается дата YYYY-MM-DD'],
  [
    'an end before its start',
    { scheduled_at: iso('05T10:00'), scheduled_end_at: iso('05T09:00') },
    'Конец слота раньше начала',
  ],
])('refuses %s', (_name, target, message) => {
  const id = scheduled('Звонок', days('02'))
  // The target comes after the id, so a case with an id of its own replaces the real one. The cast
  // lets incomplete or wrong input past the types, to be refused at run time.
  expect(() => app.invoke('calendar:reschedule', { id, ...target } as never)).toThrow(message)
})
