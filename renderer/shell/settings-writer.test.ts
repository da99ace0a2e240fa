/*
 * Exercises the debounced settings writer and the registry that flushes writers before the program
 * ends. Timers are faked, so the 400 ms delay passes only when a test advances the clock. Each
 * test makes its own writer, while the registry is shared module state.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import {
  createDebouncedSettingsWriter,
  flushPendingSettingsWrites,
  registerPendingSettingsFlush,
} from './settings-writer'

beforeEach(() => {
  vi.useFakeTimers()
})
afterEach(() => {
  vi.useRealTimers()
})

it('runs the latest of several armed writes, once', async () => {
  const writer = createDebouncedSettingsWriter(400)
  const written: string[] = []
  for (const text of ['a', 'ab', 'abc']) {
    writer.arm(async () => written.push(text))
    // Armed at 0, 300 and 600 ms, each write is replaced before its delay is over; the last is due
    // at 1000, and the loop ends at 900.
    await vi.advanceTimersByTimeAsync(300)
  }
  expect(written).toEqual([])
  await vi.advanceTimersByTimeAsync(100)
  expect(written).toEqual(['abc'])
})

it('runs one write at a time, also after a failed one', async () => {
  const writer = createDebouncedSettingsWriter(400)
  const log: string[] = []
  let fail = () => {}
  const first = writer.write(() => {
    log.push('first')
    return new Promise((_, reject) => {
      fail = () => reject(new Error('full'))
    })
  })
  const second = writer.write(async () => log.push('second'))
  await vi.advanceTimersByTimeAsync(1000)
  expect(log).toEqual(['first'])
  // `write` started the first run synchronously, so `fail` already holds the real reject.
  fail()
  await expect(first).rejects.toThrow('full')
  await second
  expect(log).toEqual(['first', 'second'])
})

it('tells the next flush of a failure that nobody waited for, and only that one', async () => {
  const writer = createDebouncedSettingsWriter(400)
  writer.arm(() => Promise.reject(new Error('full')))
  await vi.advanceTimersByTimeAsync(400)
  await expect(writer.flush()).rejects.toThrow('full')
  // The flush before took the failed report and left the never-failing tail in its place.
  await writer.flush()
})

it('writes what is armed before the program ends, and says what was lost', async () => {
  const errors = vi.spyOn(console, 'error').mockImplementation(() => {})
  const writer = createDebouncedSettingsWriter(400)
  let saved = false
  const unregister = registerPendingSettingsFlush('split', () => Promise.reject(new Error('old')))
  registerPendingSettingsFlush('split', writer.flush)
  // By now the name belongs to `writer.flush`, so this removes nothing.
  unregister()
  writer.arm(async () => {
    saved = true
  })
  expect(await flushPendingSettingsWrites()).toBe(true)
  expect(saved).toBe(true)

  writer.arm(() => Promise.reject(new Error('full')))
  expect(await flushPendingSettingsWrites()).toBe(false)
  expect(errors.mock.calls).toMatchObject([
    [expect.stringContaining('«split»'), { message: 'full' }],
  ])
})
