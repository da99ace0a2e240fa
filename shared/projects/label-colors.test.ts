/*
 * Checks that colours in use are recognised in upper case too, and what is offered once the list
 * runs out.
 */
import { expect, it } from 'vitest'
import { LABEL_AUTO_COLORS, pickNextLabelColor } from './label-colors'

it('offers colours that no label has, however they are written', () => {
  const labels = LABEL_AUTO_COLORS.map(color => ({ color: color.toUpperCase() }))
  // The first two are taken, so the third of the list is next.
  expect(pickNextLabelColor(labels.slice(0, 2))).toBe('#f59e0b')
  expect(pickNextLabelColor(labels)).toBe('#c52626')
  expect(pickNextLabelColor([...labels, { color: '#c52626' }])).not.toBe('#c52626')
})
