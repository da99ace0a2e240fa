/*
 * Checks how stored colours are cleaned and how the next project's colour is picked from those in
 * use.
 */
import { expect, it } from 'vitest'
import { normalizeProjectColor, PROJECT_COLORS, pickAutoProjectColor } from './colors'

it.each([
  ['ABC', '#aabbcc'],
  [' #AaBbCc ', '#aabbcc'],
  ['#abcd', '#6366f1'],
  ['red', '#6366f1'],
  [7, '#6366f1'],
])('cleans the colour %s', (stored, color) => {
  expect(normalizeProjectColor(stored)).toBe(color)
})

// On a tie the earlier colour in the automatic order wins: in the last row two colours count 2, so
// `#22c55e` is first with 1.
it.each([
  [[], '#6366f1'],
  [['#6366F1', '#123456'], '#f97316'],
  [[...PROJECT_COLORS], '#6366f1'],
  [[...PROJECT_COLORS, '#6366f1', '#f97316'], '#22c55e'],
])('gives a new project the colour used least: %j', (used, color) => {
  expect(pickAutoProjectColor(used)).toBe(color)
})
