/*
 * Checks the pure size calculation behind the title row, without a DOM. At a zoom of 1 the reserve
 * is 16 + 2 + 46 + 12 = 76.
 */
import { expect, it } from 'vitest'
import { titleRowOf } from './mac-title-row'

// A bar of 54 is 1.5 times the usual 36, so 76 becomes 114.
it.each([
  ['no overlay', { declared: false, visible: true, height: 36 }, 1, [36, 76]],
  ['no overlay, zoomed in', { declared: false, visible: true, height: 36 }, 2, [36, 38]],
  ['no overlay, zoomed out', { declared: false, visible: true, height: 36 }, 0.5, [72, 152]],
  ['a high title bar', { declared: true, visible: true, height: 54 }, 1, [54, 114]],
  ['a hidden overlay', { declared: true, visible: false, height: 36 }, 1, [0, 0]],
])('leaves room for the buttons of the system: %s', (_name, geometry, zoom, [height, left]) => {
  expect(titleRowOf(geometry, zoom)).toMatchObject({ rowHeight: height, reserveLeft: left })
})
