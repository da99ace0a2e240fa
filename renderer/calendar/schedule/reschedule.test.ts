// @vitest-environment jsdom
import { afterEach, beforeEach, expect, it } from 'vitest'
import { startTestBackend, type TestBackend } from '../../../backend/testing'
import type { Item } from '../../../shared/records'
import { type EventMove, scheduleAfterMove } from '../../../shared/schedule/event-move'
import { itemOperations } from '../../items'
import { connectWorkspacePorts, useAppStore } from '../../shell'
import { connectPage } from '../../shell/testing'
import { useToastStore } from '../../ui'
import { rescheduleWithUndo } from './reschedule'
import { rescheduleUndo } from './reschedule-undo'
import { runUnschedule } from './unschedule'

/**
 * Set anew before each test, so that no stored item is carried over into the next.
 */
let backend: TestBackend
let page: ReturnType<typeof connectPage>
let item: Item

const HOUR_MS = 60 * 60_000
/**
 * Both days are included: three days, which a move to 10 March has to turn into 10 to 12 March.
 */
const SPAN = { due_date: '2026-03-03', due_end_date: '2026-03-05', all_day: true }
/**
 * Reads from the backend, so the tests see what was written and not what the page's store holds.
 */
const stored = () => backend.invoke('items:get', { id: item.id })
const shown = () => useToastStore.getState().toasts.map(toast => toast.message)

/**
 * With `from` null in the change, the item goes straight to `to`, and no series is moved along.
 * The two texts further down only name the change in the toast.
 */
function move(to: string, more: Partial<EventMove> = {}) {
  const change = { from: null, to: new Date(to), allDay: false, durationMs: HOUR_MS, ...more }
  return rescheduleWithUndo({
    itemId: item.id,
    change: now => scheduleAfterMove(now, change),
    from: 'раньше',
    to,
  })
}

// The toast store outlives a test, so it is emptied here. Fetching puts the item into the items
// store, where a reschedule looks before it asks the backend.
beforeEach(async () => {
  backend = startTestBackend()
  page = connectPage((channel, payload) => backend.request(channel, payload))
  useToastStore.setState({ toasts: [] })
  useAppStore.setState({ currentProjectId: null })
  connectWorkspacePorts({ flushItemPanelSave: async () => {} })
  const { projectId: project_id } = backend
  item = backend.invoke('items:create', { type: 'task', title: 'Ярмарка', project_id, ...SPAN })
  await itemOperations.fetchItems()
})
// The undo is kept in module variables: without closing it, a failing change in the next test
// could offer this one's.
afterEach(async () => {
  rescheduleUndo.close()
  await backend.close()
})

it('keeps the days of an event that moves, and brings them back from a single hour', async () => {
  await move('2026-03-10T00:00', { allDay: true })
  expect(stored()).toMatchObject({ due_date: '2026-03-10', due_end_date: '2026-03-12' })
  await rescheduleUndo.run()
  await move('2026-03-10T10:00')
  expect(stored()).toMatchObject({ due_date: null, all_day: false })
  await rescheduleUndo.run()
  expect(stored()).toMatchObject({ ...SPAN, scheduled_at: null, scheduled_end_at: null })
  // The first run has already forgotten the record, so there is nothing left to take back.
  expect(await rescheduleUndo.run()).toBe(false)
})

it('brings a page of the tree back as done as it was before it was planned', async () => {
  const { projectId: project_id } = backend
  item = backend.invoke('items:create', { type: 'note', title: 'Отчёт', project_id })
  item = backend.invoke('items:update', { id: item.id, status: 'done' })
  await itemOperations.fetchItems()
  await move('2026-03-10T10:00')
  expect(stored()).toMatchObject({ status: 'todo', all_day: false })
  await rescheduleUndo.run()
  expect(stored()).toMatchObject({ status: 'done', scheduled_at: null })
})

it('keeps the days of a series whose rule moves along', async () => {
  const recurrence = JSON.stringify({ freq: 'weekly', byWeekday: [2] })
  backend.invoke('items:update', { id: item.id, recurrence })
  await itemOperations.fetchItems()
  // The event moves by one day, from 10 to 11 March, so the series' first day goes from 3 to 4
  // March and its weekday moves too. That sends the write through the item update, and the undo
  // has to restore the rule as well.
  await move('2026-03-11T00:00', { from: new Date('2026-03-10T00:00'), allDay: true })
  expect(stored()).toMatchObject({ due_date: '2026-03-04', due_end_date: '2026-03-06' })
  await rescheduleUndo.run()
  expect(stored()).toMatchObject({ ...SPAN, recurrence })
})

it('says so when the date was changed elsewhere since, and leaves that', async () => {
  await move('2026-03-10T10:00')
  // Written past the calendar's own path, so the undo stays armed and finds out only when it runs.
  backend.invoke('calendar:reschedule', { id: item.id, due: '2026-03-20' })
  expect(await rescheduleUndo.run()).toBe(false)
  expect(stored()).toMatchObject({ due_date: '2026-03-20' })
  expect(shown()).toEqual([expect.stringMatching(/^Страница изменилась/)])
})

it('offers the change before it again when one fails', async () => {
  await move('2026-03-10T10:00')
  page.failing.add('calendar:reschedule')
  expect(await move('2026-03-11T10:00')).toBeNull()
  // The first toast went when the second move began. On failure it is armed again before the error
  // is pushed, hence this order.
  expect(shown()).toEqual(['раньше → 2026-03-10T10:00', 'Связь прервалась'])
  await rescheduleUndo.run()
  expect(stored()).toMatchObject(SPAN)
})

it('writes quick changes in their order, and takes back only the last', async () => {
  // Both calls count up before either write ends, so the first one is no longer the newest when it
  // is done and is recorded without a toast. The second reads the item after that write, and its
  // undo therefore leads to 10 March, not to the original days.
  await Promise.all([move('2026-03-10T10:00'), move('2026-03-11T10:00')])
  expect(shown()).toEqual(['раньше → 2026-03-11T10:00'])
  await rescheduleUndo.run()
  expect(stored()?.scheduled_at).toBe(new Date('2026-03-10T10:00').toISOString())
})

it('takes a whole series out of the calendar, and back with its rule', async () => {
  backend.invoke('items:update', { id: item.id, recurrence: 'weekly' })
  await runUnschedule(item.id)
  expect(stored()).toMatchObject({ due_date: null, recurrence: null })
  // Presses the toast's own button. The click isn't awaited, so the stored item is polled until
  // the undo is written.
  useToastStore.getState().toasts[0]?.actions?.[0]?.onClick()
  await expect.poll(stored).toMatchObject({ ...SPAN, recurrence: 'weekly' })
})
