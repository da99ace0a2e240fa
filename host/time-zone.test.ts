/*
 * Proves that writing the variable back with its own value makes this thread's dates follow a zone
 * set by another thread.
 */
import { once } from 'node:events'
import { SHARE_ENV, Worker } from 'node:worker_threads'
import { afterEach, expect, it, vi } from 'vitest'
import { readTimeZone } from './time-zone'

afterEach(() => vi.unstubAllEnvs())

it('learns of a time zone that was changed behind its back', async () => {
  const offset = () => new Date(2026, 0, 1).getTimezoneOffset() / 60
  vi.stubEnv('TZ', 'Europe/Moscow')
  expect(offset()).toBe(-3)
  // Another thread changes it without telling this one.
  await once(
    new Worker('process.env.TZ = "Asia/Vladivostok"', { eval: true, env: SHARE_ENV }),
    'exit',
  )
  // Still the old offset, though the shared variable names Vladivostok by now.
  expect(offset()).toBe(-3)
  readTimeZone()
  expect(offset()).toBe(-10)
})
