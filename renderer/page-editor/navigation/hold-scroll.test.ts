// @vitest-environment jsdom
import { expect, it } from 'vitest'
import { holdScroll } from './hold-scroll'

// The key comes before the first animation frame, so the listener itself must scroll to 300. Three
// frames more would show a hold that still writes.
it('whoever presses a key before the page is drawn begins at its place, and is left alone', async () => {
  const scroller = document.createElement('div')
  holdScroll(scroller, () => 300)
  scroller.dispatchEvent(new KeyboardEvent('keydown'))
  expect(scroller.scrollTop).toBe(300)
  scroller.scrollTop = 40
  for (let frame = 0; frame < 3; frame++) await new Promise(requestAnimationFrame)
  expect(scroller.scrollTop).toBe(40)
})
