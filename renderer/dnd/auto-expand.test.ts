/*
 * Checks with fake timers that a rest of 400 ms opens a row once for each stay, and how fast a
 * list scrolls near its edges.
 */
import { expect, it, vi } from 'vitest'
import { createAutoExpandScheduler } from './auto-expand'
import { edgeStepPx } from './edge-auto-scroll'

it('opens a row once for each stay on it', () => {
  vi.useFakeTimers()
  const opened: string[] = []
  const { aimAt } = createAutoExpandScheduler({ delayMs: 400, onExpand: id => opened.push(id) })
  const rest = (rowZoneId: string | null, ms: number) => {
    aimAt(rowZoneId)
    vi.advanceTimersByTime(ms)
  }
  rest('a', 300)
  // Aiming at the same row again doesn't restart the wait: 300 + 99 is 1 ms short.
  rest('a', 99)
  expect(opened).toEqual([])
  rest('a', 1000)
  rest('b', 399)
  rest(null, 1000)
  rest('a', 400)
  expect(opened).toEqual(['a', 'a'])
  vi.useRealTimers()
})

// At 124 the pointer is 24 px into the 48 px edge, so half of the 12 px is expected.
it.each([
  [100, -12],
  [124, -6],
  [148, 0],
  [99, 0],
  [476, 6],
  [501, 0],
])('a list from 100 to 500 with the pointer at %i scrolls by %i', (y, step) => {
  expect(edgeStepPx({ top: 100, bottom: 500 }, y, { edgePx: 48, maxSpeedPx: 12 })).toBeCloseTo(step)
})
