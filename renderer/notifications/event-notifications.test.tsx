// @vitest-environment jsdom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, it, vi } from 'vitest'
import { areaOf, useAppStore } from '../shell'
import { connectPage } from '../shell/testing'
import { ToastHost, useToastStore } from '../ui'
import { useEventNotifications } from './event-notifications'
import './area'

// React looks for this flag when act is used and warns without it.
Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true })
// jsdom has no ResizeObserver, so a component that constructs one would throw. This one never
// reports a size.
vi.stubGlobal(
  'ResizeObserver',
  class {
    observe() {}
    disconnect() {}
  },
)

// The hook claims nothing while the storage is closed.
useAppStore.setState({ storageOpen: true })
const onOpenItem = vi.fn()

function Probe() {
  useEventNotifications({ onOpenItem, onOpenCalendar() {} })
  return null
}

/**
 * The title doubles as the ticket, so a payload shows which reminder it belongs to.
 */
const reminderOf = (title: string) => ({
  count: 1,
  single: { title, projectName: 'Работа', itemId: 't_1', projectId: 'p', type: 'task' },
  snoozeTicket: title,
})

it('shows a due reminder once, and puts it off', async () => {
  // Built from local time and sent as an ISO string, the moment comes back as 09:00 in whatever
  // time zone the test runs.
  const answers: Record<string, unknown> = {
    'notifications:snooze': { ok: true, until: new Date(2026, 2, 6, 9, 0).toISOString() },
  }
  // Each shift hands out a reminder once. After that the answer is a count of 0, which is what
  // ends the hook's loop.
  const due = [reminderOf('Созвон')]
  const page = connectPage(channel =>
    channel === 'notifications:claim-pending' ? (due.shift() ?? { count: 0 }) : answers[channel],
  )
  const toast = () => useToastStore.getState().toasts[0]
  const labels = () => toast()?.actions?.map(action => action.label)
  const root = createRoot(document.createElement('div'))
  await act(async () => root.render(<Probe />))
  // Another trigger while the first claim runs.
  page.sent.length = 0
  await act(async () => {
    window.dispatchEvent(new Event('focus'))
    page.listeners.get('notifications:due')?.(undefined as never)
  })
  // Both events ask for a claim, but the second comes before the first has its answer and is
  // dropped. The one request finds nothing due, so the toast from the mount stays the only one.
  expect(page.sent).toHaveLength(1)
  expect(useToastStore.getState().toasts).toHaveLength(1)
  expect(toast()?.message).toBe('Созвон · Работа')
  toast()?.actions?.[0]?.onClick()
  expect(onOpenItem).toHaveBeenCalledWith({ itemId: 't_1', projectId: 'p', type: 'task' })

  toast()?.actions?.[1]?.onClick()
  // Opening the choice of times reports the reminder as seen and sends nothing else; the toast is
  // replaced in place, so the same index now gives the presets.
  expect(page.sent.at(-1)?.channel).toBe('notifications:seen')
  expect(labels()).toEqual(['10 минут', '1 час', 'Завтра'])
  toast()?.actions?.[2]?.onClick()
  // The confirmation is pushed after the answer to the snooze arrives, hence the polling.
  await expect
    .poll(() => useToastStore.getState().toasts.at(-1)?.message)
    .toBe('Напомню завтра в 09:00')
  expect(page.sent.at(-1)?.payload).toEqual({ ticket: 'Созвон', preset: 'tomorrow' })
  await act(async () => root.unmount())
})

it('names each of several at one moment, and takes no more than there is room for', async () => {
  // A dismissed toast leads to another claim only if the window has focus.
  vi.spyOn(document, 'hasFocus').mockReturnValue(true)
  useToastStore.setState({ toasts: [] })
  const due = ['Созвон', 'Отчёт', 'Аренда', 'Врач', 'Почта'].map(reminderOf)
  connectPage(() => due.shift() ?? { count: 0 })
  const root = createRoot(document.createElement('div'))
  await act(async () => root.render(<Probe />))
  const names = () => useToastStore.getState().toasts.map(({ message }) => message.split(' ')[0])
  // The loop checks for room before it asks, so with three shown the last two are still in due.
  expect(names()).toEqual(['Созвон', 'Отчёт', 'Аренда'])
  const { dismiss, toasts } = useToastStore.getState()
  await act(async () => dismiss(toasts[1]!.id))
  // One gone leaves two, so exactly one more is claimed and joins at the end; "Почта" goes on
  // waiting.
  expect(names()).toEqual(['Созвон', 'Аренда', 'Врач'])
  await act(async () => root.unmount())
})

it('leads from several to the calendar of all projects, whichever is open', async () => {
  useToastStore.setState({ toasts: [] })
  useAppStore.getState().setCurrentProjectId('p')
  // Without a single item the toast's first action opens the calendar instead of an item.
  const due = [{ count: 4, snoozeTicket: 'ticket' }]
  const page = connectPage(() => due.shift() ?? { count: 0 })
  const root = createRoot(document.createElement('div'))
  // Takes the component that area.ts registered when it was imported, so its own navigation is
  // tested rather than that of Probe.
  const [Reminders = () => null] = areaOf('notifications')?.overlays ?? []
  // A locked store has none to tell of.
  useAppStore.setState({ storageOpen: false })
  await act(async () => root.render(<Reminders />))
  expect(page.sent).toEqual([])
  // The change from closed to open is what sets off the claim; no focus or due event is sent.
  await act(async () => useAppStore.setState({ storageOpen: true }))
  useToastStore.getState().toasts[0]?.actions?.[0]?.onClick()
  expect(useAppStore.getState()).toMatchObject({ currentProjectId: null, currentView: 'calendar' })
  await act(async () => root.unmount())
})

it('stays until somebody is at the window', async () => {
  // Before the render, so that the timers of the toast are fake from the start.
  vi.useFakeTimers()
  const hasFocus = vi.spyOn(document, 'hasFocus').mockReturnValue(true)
  useToastStore.setState({ toasts: [] })
  const due = [reminderOf('Созвон')]
  const page = connectPage(() => due.shift() ?? { count: 0 })
  const root = createRoot(document.createElement('div'))
  await act(async () => root.render([<ToastHost key="toasts" />, <Probe key="reminders" />]))
  // A minute is longer than the toast lasts once it has been seen, and by itself not enough to
  // remove an unseen one.
  const pass = () => act(async () => vi.advanceTimersByTime(60_000))
  await pass()
  // The mouse on its way to another program.
  hasFocus.mockReturnValue(false)
  window.dispatchEvent(new Event('pointermove'))
  await pass()
  expect(useToastStore.getState().toasts).toHaveLength(1)
  hasFocus.mockReturnValue(true)
  window.dispatchEvent(new Event('pointermove'))
  // Pointer movement counts only together with focus. Now that both hold, the ticket is reported
  // as seen, and the next minute takes the toast away.
  expect(page.sent.at(-1)?.payload).toEqual({ ticket: 'Созвон' })
  await pass()
  expect(useToastStore.getState().toasts).toHaveLength(0)
  await act(async () => root.unmount())
  vi.useRealTimers()
})
