/*
 * Checks that `clampTitle` counts an emoji, two units long, as one character.
 */
import { expect, it } from 'vitest'
import { clampTitle } from './trash'

it('cuts a title between characters, never inside one', () => {
  expect(clampTitle('😀'.repeat(60))).toBe('😀'.repeat(60))
  expect(clampTitle('😀'.repeat(61))).toBe(`${'😀'.repeat(59)}…`)
})
