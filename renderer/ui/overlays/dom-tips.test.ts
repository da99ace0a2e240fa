// @vitest-environment jsdom
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { installDomTips } from './dom-tips'

let uninstall = () => {}
beforeEach(() => {
  vi.useFakeTimers()
  document.body.innerHTML = `
    <a href="#" data-tip="Whole title" title="native"><b>Cut</b></a>
    <a href="https://example.org/">Link</a>
    <p>Text</p>`
  // Resolves https links alone, so the first link falls back to its own attribute.
  uninstall = installDomTips(document, element => {
    const link = element.closest<HTMLAnchorElement>('a[href^="https"]')
    return link && { anchor: link, text: link.href }
  })
})
// Without uninstalling, the document would still count as installed and the next test's install
// would do nothing.
afterEach(() => {
  uninstall()
  vi.useRealTimers()
})

/**
 * A FocusEvent stands in for pointer events as well: it carries relatedTarget and has no buttons,
 * so the drag check lets it through.
 */
function fire(selector: string, type: string, init: FocusEventInit = {}) {
  const event = new FocusEvent(type, { bubbles: true, ...init })
  document.querySelector(selector)?.dispatchEvent(event)
}

/**
 * Moves the clock by the full default delay, then gives the bubble's text, or undefined when there
 * is no bubble.
 */
function shown() {
  vi.advanceTimersByTime(300)
  return document.querySelector('[role=tooltip]')?.textContent
}

it('shows the text under the pointer until the pointer leaves the element', () => {
  fire('b', 'pointerover')
  vi.advanceTimersByTime(299)
  expect(document.querySelector('[role=tooltip]')).toBeNull()
  expect(shown()).toBe('Whole title')
  expect(document.querySelector('a')?.title).toBe('')

  // Going from the inner element to the link itself stays within the anchor, so the bubble
  // remains.
  fire('b', 'pointerout', { relatedTarget: document.querySelector('a') })
  expect(shown()).toBe('Whole title')
  fire('a', 'pointerout', { relatedTarget: document.querySelector('p') })
  expect(shown()).toBeUndefined()
})

it('shows nothing on the focus that a press brings, but does on that of a key', () => {
  fire('a', 'pointerdown')
  fire('a', 'focusin')
  expect(shown()).toBeUndefined()
  // A key press ends the state that pointerdown began, so the next focusin counts again.
  window.dispatchEvent(new KeyboardEvent('keydown', { key: 'Tab' }))
  fire('a', 'focusin')
  expect(shown()).toBe('Whole title')
  window.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape' }))
  expect(shown()).toBeUndefined()
})

it('shows nothing while something is dragged over the element', () => {
  // Needs a MouseEvent, because the held button is read from its buttons field.
  const over = new MouseEvent('pointerover', { bubbles: true, buttons: 1 })
  document.querySelector('b')?.dispatchEvent(over)
  expect(shown()).toBeUndefined()
  fire('b', 'pointerover')
  expect(shown()).toBe('Whole title')
})

it('asks the resolver for elements without a text of their own', () => {
  fire('a[href^="https"]', 'pointerover')
  expect(shown()).toBe('https://example.org/')
})
