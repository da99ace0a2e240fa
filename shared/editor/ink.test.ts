import { expect, it } from 'vitest'
import { inkOn, withInk } from './ink'

it.each([
  // The head of a table from a spreadsheet, and its marked cells.
  ['#1f3864', 'light'],
  ['black', 'light'],
  ['#4472C4', 'light'],
  ['#fff2cc', 'dark'],
  ['yellow', 'dark'],
  ['rgb(0, 176, 80)', 'dark'],
  // A marker.
  ['rgba(253, 224, 71, 0.55)', 'dark'],
  // What the page's own menu offers follows the theme.
  ['rgba(250, 204, 21, 0.18)', null],
  ['#94a3b82e', null],
  ['var(--x)', null],
])('letters on %s: %s', (background, ink) => expect(inkOn(background)).toBe(ink))

it('stands on the cells of a stored page', () => {
  const cell = (ink: string) =>
    `<td${ink} colspan="2" style="background-color: #1f3864"><p style="text-align: right">а</p></td><td><p>б</p></td>`
  expect(withInk(cell(''))).toBe(cell(' data-ink="light"'))
})
