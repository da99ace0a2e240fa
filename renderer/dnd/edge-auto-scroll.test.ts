/*
 * Checks the ramp's signed steps: 24 px into a 48 px edge gives half of 12.
 */
import { expect, it } from 'vitest'
import { edgeStepPx } from './edge-auto-scroll'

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
