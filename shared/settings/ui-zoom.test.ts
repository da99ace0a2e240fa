/*
 * Pins how a stored zoom is snapped to a known step, and how one step in or out moves from it and
 * stops at either end.
 */
import { expect, it } from 'vitest'
import { sanitizeUiZoom, stepUiZoom } from './ui-zoom'

it.each([
  [3, 2],
  [0.1, 0.5],
  [0.7, 0.67],
  // Halfway: the lower step.
  [1.375, 1.25],
  [1.625, 1.5],
  [undefined, 1],
  ['2', 1],
  [Number.NaN, 1],
])('takes %s to the nearest step', (stored, factor) => {
  expect(sanitizeUiZoom(stored)).toBe(factor)
})

// 1.02 is first snapped to 1, so a step in from it gives 1.1.
it.each([
  [1, 'in', 1.1],
  [1, 'out', 0.9],
  [1.02, 'in', 1.1],
  [2, 'in', 2],
  [0.5, 'out', 0.5],
] as const)('steps from %s %s', (current, direction, factor) => {
  expect(stepUiZoom(current, direction)).toBe(factor)
})
