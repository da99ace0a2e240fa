/*
 * Checks how schedules turn into calendar cells and back, which hours the grid opens to, and what
 * a drop beside the calendar does. The first test uses one item in both directions, so the extra
 * day at the end must cancel out. The others run tables of cases through the pure functions.
 */
import { expect, it } from 'vitest'
import {
  buildScheduleFromSelection,
  getCalendarEventBounds,
  resolveSlotMaxTime,
  resolveSlotMinTime,
  resolveTrayDropAction,
} from './calendar-slots'

const at = (time: string) => new Date(`2026-03-${time}`)

it('gives the grid the first day after an event, and stores the last one of it', () => {
  const item = { due_date: '2026-03-03', due_end_date: '2026-03-05', all_day: true }
  expect(getCalendarEventBounds(item)).toMatchObject({ start: '2026-03-03', end: '2026-03-06' })
  expect(buildScheduleFromSelection(at('03T00:00'), at('06T00:00'), true)).toEqual(item)
  // A single cell ends at the next midnight. One day less is the start itself, so no due_end_date
  // is written.
  expect(buildScheduleFromSelection(at('03T00:00'), at('04T00:00'), true)).toEqual({
    due_date: '2026-03-03',
    all_day: true,
  })
})

it.each([
  ['07:10', '07:40', '07:00', '20:00'],
  ['09:00', '20:30', '08:00', '20:30'],
  ['09:00', '20:40:30', '08:00', '21:00'],
  ['09:00', '23:50', '08:00', '24:00'],
  ['22:00', '00:00', '08:00', '24:00'],
  ['22:00', '01:30', '00:00', '24:00'],
])('shows the hours of an event from %s to %s', (start, end, first, last) => {
  // An end that is earlier by the clock lies on the next day. Ending at 00:00 sharp leaves the
  // morning alone, because goesOn looks one millisecond before the end.
  const endDay = end < start ? '06' : '05'
  // The all-day event must not count: its midnight start would pull the first hour to 00:00 in
  // every case.
  const events = [
    { start: `2026-03-05T${start}`, end: `2026-03-${endDay}T${end}`, allDay: false },
    { start: '2026-03-05', end: '2026-03-06', allDay: true },
  ]
  expect(resolveSlotMinTime('08:00', events)).toBe(first)
  expect(resolveSlotMaxTime('20:00', events)).toBe(last)
})

const task = { type: 'task' as const, recurrence: null, status: 'todo', on_board: true }

it.each([
  ['a task', task, 'unschedule'],
  ['a page of the tree', { ...task, on_board: false }, 'to-board'],
  ['a series', { ...task, recurrence: 'daily' }, null],
  ['what is done', { ...task, status: 'done' }, null],
  ['what is archived', { ...task, status: 'archived' }, null],
  ['a diagram', { ...task, type: 'diagram' as const }, null],
])('dropped beside the calendar, %s', (_name, item, expected) => {
  expect(resolveTrayDropAction(item, 'done')).toBe(expected)
})
