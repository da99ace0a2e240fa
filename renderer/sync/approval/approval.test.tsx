// @vitest-environment jsdom
import { act } from 'react'
import { createRoot, type Root } from 'react-dom/client'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { connectPage } from '../../shell/testing'
import { useToastStore } from '../../ui'
import { SyncApprovalBanner } from './approval-banner'

vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
vi.stubGlobal(
  'ResizeObserver',
  class {
    observe() {}
    disconnect() {}
  },
)

const first = { id: 'a', sas: '482915' }
const second = { id: 'b', sas: '111222' }

/**
 * Looked up at each call, so a test can change an answer between two fetches.
 */
let answers: Record<string, unknown>
let page: ReturnType<typeof connectPage>
let root: Root

beforeEach(async () => {
  // Has to come before the render, or the poll would start on real timers.
  vi.useFakeTimers()
  useToastStore.setState({ toasts: [] })
  answers = { 'sync:enroll-list': [], 'sync:enroll-approve': { lastError: null } }
  page = connectPage(channel => answers[channel])
  root = createRoot(document.body.appendChild(document.createElement('div')))
  await act(async () => root.render(<SyncApprovalBanner />))
})
afterEach(async () => {
  await act(async () => root.unmount())
  document.body.replaceChildren()
  vi.useRealTimers()
})

const text = () => document.body.textContent ?? ''
/**
 * The async variant also lets promises settle between timers, which the poll needs to set its next
 * one.
 */
const pass = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms))
const incoming = (request: typeof first) =>
  act(async () => page.listeners.get('sync:enroll-incoming')?.(request as never))
/**
 * An aria-label wins over the text, which finds buttons that hold only an icon. Matching the start
 * lets "Заявка" find the chip with or without its count.
 */
const press = (name: string) =>
  act(async () => {
    const buttons = [...document.querySelectorAll('button')]
    const button = buttons.find(each => (each.ariaLabel ?? each.textContent)?.startsWith(name))
    if (!button) throw new Error(`No button "${name}"`)
    button.click()
  })
const toasts = () => useToastStore.getState().toasts.map(({ message }) => message)
const listed = () => page.sent.filter(({ channel }) => channel === 'sync:enroll-list').length

// The same request arriving twice counts once: hiding it leaves a chip without a number, and only
// the second request makes it "(2)".
it('keeps in step with the requests that are open', async () => {
  await incoming(first)
  await incoming(first)
  expect(text()).toContain('Новый компьютер просит подключиться')
  await press('Скрыть')
  expect(text()).toBe('Заявка на подключение')
  await incoming(second)
  await press('Скрыть')
  expect(text()).toBe('Заявка на подключение (2)')

  // The fetched list lacks "a", so that id leaves the hidden ones too and the count falls from 2
  // to 1.
  answers['sync:enroll-list'] = [second]
  await pass(1500)
  expect(text()).toBe('Заявка на подключение')
  await press('Заявка')
  // The fetch at 21.5 seconds fails, and the banner for "b" stays.
  page.failing.add('sync:enroll-list')
  await pass(20_000)
  expect(text()).toContain('Новый компьютер')
  page.failing.clear()
  answers['sync:enroll-list'] = []
  // One millisecond short of the third fetch: only those at 1.5 and 21.5 seconds have been sent.
  await pass(19_999)
  expect(listed()).toBe(2)
  await pass(1)
  expect(text()).toBe('')
})

// The fetch at 1.5 seconds returns an empty list while the dialog is open; the approval must still
// go out with id "a".
it('lets in the device whose code was shown, also when a newer list lacks it', async () => {
  await incoming(first)
  await press('Посмотреть')
  expect(text()).toContain(first.sas)
  await pass(1500)
  await press('Коды совпали')
  expect(page.sent.at(-1)).toEqual({ channel: 'sync:enroll-approve', payload: { id: 'a' } })
  expect(toasts()).toEqual(['Устройство одобрено\u00a0— подключится в течение минуты'])
  expect(text()).toBe('')
})

// A failed approval gives a toast, a failed rejection gives none; after both the banner returns.
// An answer with lastError gives a toast but settles the request.
it('asks again when the decision did not arrive, and tells of a failed approval', async () => {
  page.failing.add('sync:enroll-approve').add('sync:enroll-reject')
  await incoming(first)
  await press('Посмотреть')
  await press('Коды совпали')
  expect(toasts()).toEqual(['Связь прервалась'])
  await press('Посмотреть')
  await press('Коды разные')
  expect(text()).toContain('Новый компьютер')

  page.failing.clear()
  answers['sync:enroll-approve'] = { lastError: 'Заявка больше не действует' }
  await press('Посмотреть')
  await press('Коды совпали')
  expect(toasts()).toContain('Заявка больше не действует')
  expect(text()).toBe('')
})
