// @vitest-environment jsdom
import { expect, it } from 'vitest'
import { shieldPage } from './shield'

it('lets no tool of the browser look behind the screen', () => {
  const screen = document.body.appendChild(document.createElement('div'))
  const field = screen.appendChild(document.createElement('input'))
  // The dispatch answers false when a listener has prevented a cancelable event, so true means
  // that the browser may go on with it.
  const isFree = (event: Event) => field.dispatchEvent(event)
  const press = (code: string, keys: KeyboardEventInit = {}) =>
    new KeyboardEvent('keydown', { key: code, code, ...keys, bubbles: true, cancelable: true })
  const inspect = () => press('KeyI', { ctrlKey: true, shiftKey: true })
  const menu = () => new MouseEvent('contextmenu', { bubbles: true, cancelable: true })

  const stop = shieldPage(screen)
  expect([press('F12'), inspect(), press('KeyI'), menu()].map(isFree)).toEqual([
    false,
    false,
    true,
    true,
  ])
  // The same menu asked for on the screen itself, outside a field, is held back.
  expect(screen.dispatchEvent(menu())).toBe(false)
  stop()
  expect([press('F12'), inspect()].map(isFree)).toEqual([true, true])
})

it('leaves the caret in the field of the screen, and no selection behind it', () => {
  const page = document.body.appendChild(document.createElement('p'))
  const screen = document.body.appendChild(document.createElement('div'))
  const rangesAfter = (selected: HTMLElement) => {
    document.getSelection()?.collapse(selected)
    // Shields and stops at once. Stopping doesn't bring a selection back, so the count tells what
    // the shielding left: one range inside the screen, none outside it.
    shieldPage(screen)()
    return document.getSelection()?.rangeCount
  }
  expect([rangesAfter(screen), rangesAfter(page)]).toEqual([1, 0])
})
