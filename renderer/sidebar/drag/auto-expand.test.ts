// @vitest-environment jsdom
import { expect, it, vi } from 'vitest'
import { createAutoExpandScheduler } from './auto-expand'

it('opens a row once for each stay on it', () => {
  vi.useFakeTimers()
  const opened: string[] = []
  const { aimAt } = createAutoExpandScheduler({ delayMs: 400, onExpand: id => opened.push(id) })
  const rest = (rowZoneId: string | null, ms: number) => {
    aimAt(rowZoneId)
    vi.advanceTimersByTime(ms)
  }
  rest('a', 300)
  // Aiming at the same row again doesn't restart the clock: 300 and 99 are one short of 400.
  rest('a', 99)
  expect(opened).toEqual([])
  rest('a', 1000)
  rest('b', 399)
  rest(null, 1000)
  // b was left after 399 ms; a is a new stay and opens again.
  rest('a', 400)
  expect(opened).toEqual(['a', 'a'])
  vi.useRealTimers()
})
