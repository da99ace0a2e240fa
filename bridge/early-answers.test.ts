import { beforeEach, expect, it, vi } from 'vitest'
import type { Connection } from './connection'
import { askEarly } from './early-answers'

// Counts the settings up, so that a new answer is told from an old one.
let count = 0
let tell: (event: string) => void

function connectPage(): Connection {
  const listeners = new Map<string, () => void>()
  tell = event => listeners.get(event)?.()
  return askEarly({
    async request(channel) {
      if (channel === 'sidebar:today' && count === 0) throw new Error('locked')
      return channel === 'settings:save' ? count++ : `${channel} ${count}`
    },
    listen(event, callback) {
      listeners.set(event, callback as () => void)
      return () => {}
    },
    deliver() {},
  })
}

beforeEach(() => {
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

it.each<[string, (page: Connection) => unknown]>([
  ['the page has written', page => page.request('settings:save', {})],
  ['somebody else has written', () => tell('items:changed')],
  ['the start is over', () => vi.advanceTimersByTime(3000)],
])('asks anew when %s', async (_name, change) => {
  const page = connectPage()
  await change(page)
  count = 5
  expect(await page.request('settings:get')).toBe('settings:get 5')
})

it('asks anew what was refused', async () => {
  const { request } = connectPage()
  await vi.advanceTimersByTimeAsync(0)
  count = 1
  expect(await request('sidebar:today')).toBe('sidebar:today 1')
})
