// @vitest-environment jsdom
import { expect, it, vi } from 'vitest'
import { caretAt, openPage } from '../editor/testing'
import { scrollCursorToView } from './scroll-plugins'

it.each([
  ['has room for little more than the line', 40],
  ['has room for all', 400],
])('a page that %s below its search stands still while one writes', (_name, room) => {
  const session = openPage('<p>раз</p><p>два</p>')
  caretAt(session, 'два')
  const scroller = document.createElement('div')
  scroller.style.scrollPaddingTop = '60px'
  scroller.getBoundingClientRect = () => new DOMRect(0, 0, 500, 60 + room)
  vi.spyOn(session.view, 'coordsAtPos').mockImplementation(() => {
    const top = 1000 - scroller.scrollTop
    return { top, bottom: top + 20, left: 100, right: 100 }
  })
  const places = [1, 2, 3].map(() => {
    scrollCursorToView(session.view, scroller)
    return 1000 - scroller.scrollTop
  })
  expect(new Set(places).size).toBe(1)
  expect(places[0]).toBeGreaterThanOrEqual(60)
  expect(places[0]).toBeLessThanOrEqual(60 + room - 20)
  session.destroy()
})
