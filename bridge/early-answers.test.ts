/*
 * Checks what askEarly holds back and what it lets through, against a fake connection. Each test
 * starts with connectPage, which sends the early questions at once and leaves in `tell` and
 * `asked` the means to raise an event and to see what was sent. Raising `count` afterwards shows
 * whether an answer was held or fetched anew.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import type { Connection } from './connection'
import { askEarly } from './early-answers'

// Counts the settings up, so that a new answer is told from an old one.
let count = 0
let tell: (event: string, payload?: unknown) => void
let asked: unknown[]

function connectPage(): Connection {
  const listeners = new Map<string, (payload: never) => void>()
  tell = (event, payload) => listeners.get(event)?.(payload as never)
  asked = []
  return askEarly({
    async request(channel, payload) {
      // The early questions carry no payload, so they leave no trace here.
      if (payload) asked.push(payload)
      if (channel === 'sidebar:today' && count === 0) throw new Error('locked')
      // The number is read at the call: a question sent at count 0 keeps 0, whatever count becomes
      // later.
      return channel === 'settings:save' ? count++ : `${channel} ${count}`
    },
    listen(event, callback) {
      listeners.set(event, callback)
      return () => {}
    },
    deliver() {},
  })
}

beforeEach(() => {
  // Time stands still, so the answers run out only where a test moves the clock.
  vi.useFakeTimers()
  count = 0
})

it('answers everybody at the start with what was asked early', async () => {
  const { request } = connectPage()
  count = 5
  await request('telemetry:record', {})
  expect(await request('settings:get')).toBe('settings:get 0')
  expect(await request('settings:get')).toBe('settings:get 0')
})

// The changes are functions because `tell` is set only once connectPage has run.
it.each<[string, (page: Connection) => unknown]>([
  ['the page has written', page => page.request('settings:save', {})],
  ['somebody else has written', () => tell('items:changed')],
  ['the key store has opened the keys', () => tell('settings:llm-changed')],
  ['the start is over', () => vi.advanceTimersByTime(3000)],
])('asks anew when %s', async (_name, change) => {
  const page = connectPage()
  await change(page)
  count = 5
  expect(await page.request('settings:get')).toBe('settings:get 5')
})

it('asks anew what was refused', async () => {
  const { request } = connectPage()
  // Lets the refusal arrive, upon which the held answer is dropped.
  await vi.advanceTimersByTimeAsync(0)
  count = 1
  expect(await request('sidebar:today')).toBe('sidebar:today 1')
})

it('says for a page that is still loading that nothing is left to save', async () => {
  const { listen, request } = connectPage()
  await request('sync:status')
  tell('app:flush-saves', { id: 'early' })
  // From here on the page answers for itself, so 'late' adds nothing to `asked`.
  listen('app:flush-saves', () => {})
  tell('app:flush-saves', { id: 'late' })
  expect(asked).toEqual([{ id: 'early', ok: true }])
})
