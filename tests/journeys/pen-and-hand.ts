/*
 * Sends raw pen and touch events to a page over its own DevTools session, so that a hand can rest
 * on the screen while a pen writes. `lay` and `lift` put one finger down and take it up; `draw`
 * makes a whole stroke.
 */
import type { Page } from '@playwright/test'

type Place = readonly [x: number, y: number]

// Somebody who writes on the screen.
export async function penAndHand(page: Page) {
  const screen = await page.context().newCDPSession(page)
  const move = (type: 'mousePressed' | 'mouseMoved' | 'mouseReleased', [x, y]: Place) =>
    screen.send('Input.dispatchMouseEvent', {
      ...{ type, x, y, pointerType: 'pen', force: 0.5 },
      ...{ button: 'left', buttons: type === 'mouseReleased' ? 0 : 1, clickCount: 1 },
    })
  return {
    async lay([x, y]: Place) {
      await screen.send('Input.dispatchTouchEvent', { type: 'touchStart', touchPoints: [{ x, y }] })
    },
    async lift() {
      await screen.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] })
    },
    // `meanwhile` happens between the first two places and the others.
    async draw(places: readonly Place[], meanwhile?: () => Promise<unknown>) {
      // Without places the pen is pressed, moved and released at 0,0; with one, the move repeats
      // it.
      const [first = [0, 0], second = first, ...others] = places
      await move('mousePressed', first)
      await move('mouseMoved', second)
      await meanwhile?.()
      for (const place of others) await move('mouseMoved', place)
      await move('mouseReleased', places.at(-1) ?? first)
    },
  }
}
