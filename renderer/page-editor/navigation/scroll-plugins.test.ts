// @vitest-environment jsdom
import { expect, it, vi } from 'vitest'
import { caretAt, openPage } from '../editor/testing'
import { scrollCursorToView } from './scroll-plugins'

// Its lines stand far below the first view.
function pageInView(room: number) {
  const scroller = document.createElement('div')
  scroller.style.scrollPaddingTop = '60px'
  scroller.getBoundingClientRect = () => new DOMRect(0, 0, 500, 60 + room)
  const session = openPage('<p>раз</p><p>два</p>', { getScrollContainer: () => scroller })
  // jsdom has no layout, so the caret's place is worked out from `scrollTop` and moves up as the
  // page scrolls.
  vi.spyOn(session.view, 'coordsAtPos').mockImplementation(() => {
    const top = 1000 - scroller.scrollTop
    return { top, bottom: top + 20, left: 100, right: 100 }
  })
  return { session, scroller }
}

it.each([
  ['has room for little more than the line', 40],
  ['has room for all', 400],
])('a page that %s below its search stands still while one writes', (_name, room) => {
  const { session, scroller } = pageInView(room)
  caretAt(session, 'два')
  // With room for 40 the margin shrinks to (40 - 20) / 2 = 10: the first call scrolls by 930, the
  // line stands at 70, and the next two calls add 0. A full margin of 40 would push it to and fro.
  const places = [1, 2, 3].map(() => {
    scrollCursorToView(session.view, scroller)
    return 1000 - scroller.scrollTop
  })
  expect(new Set(places).size).toBe(1)
  expect(places[0]).toBeGreaterThanOrEqual(60)
  expect(places[0]).toBeLessThanOrEqual(60 + room - 20)
  session.destroy()
})

it('a page follows the caret, but not while the mouse is pressed in it', async () => {
  const { session, scroller } = pageInView(400)
  const nextFrame = () => new Promise(requestAnimationFrame)
  vi.spyOn(session.view, 'posAtCoords').mockReturnValue(null)
  session.view.dom.dispatchEvent(new MouseEvent('mousedown', { bubbles: true }))
  caretAt(session, 'два')
  // The frame is waited for because the plugin scrolls in one, not in the update itself.
  await nextFrame()
  expect(scroller.scrollTop).toBe(0)
  // The plugin listens for the release on the window, since the mouse may have left the page by
  // then.
  window.dispatchEvent(new MouseEvent('mouseup'))
  caretAt(session, 'раз')
  await nextFrame()
  expect(scroller.scrollTop).toBeGreaterThan(0)
  session.destroy()
})
