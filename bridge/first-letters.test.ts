/*
 * Types into holdFirstLetters through a fake window and document, then compares the text it hands
 * over. The focused element that `hold` is given decides the scene: null is an empty page where
 * nobody has the focus, one that matches everything is a button of an open greeting.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { holdFirstLetters } from './first-letters'

afterEach(() => void vi.unstubAllGlobals())

it('who deletes too much in a new page still writes in that page', () => {
  const { press, take } = hold(null)
  press('a')
  press('n', true)
  // The text goes from a\fb to a\f; the second Backspace spares the page break.
  for (const key of ['b', 'Backspace', 'Backspace', 'c']) press(key)
  expect(take()).toBe('a\fc')
})

it('who asks for a page behind the greeting writes on in the first one', () => {
  const { press, take } = hold({ matches: () => true })
  press('a')
  press('n', true)
  press('b')
  expect(take()).toBe('ab')
})

it('who types slowly behind the greeting presses a button by a blank only after a Tab', () => {
  const { press, take } = hold({ matches: () => true })
  // Tab resets the time of the last letter, so the blank after it counts as a press and isn't
  // held.
  for (const key of ['a', ' ', 'b', 'Tab', ' ']) press(key)
  expect(take()).toBe('a b')
})

it('who presses Escape before anything is there types on in the page', () => {
  const { press, take } = hold(null)
  for (const key of ['a', 'Escape', 'b']) press(key)
  expect(take()).toBe('ab')
})

function hold(activeElement: { matches(): boolean } | null) {
  const listeners = new Set<(event: unknown) => void>()
  vi.stubGlobal('window', {
    addEventListener: (name: string, hear: (event: unknown) => void) => {
      if (name === 'keydown') listeners.add(hear)
    },
    removeEventListener: (_: string, hear: (event: unknown) => void) => {
      listeners.delete(hear)
    },
  })
  vi.stubGlobal('document', { activeElement, querySelector: () => activeElement })
  // The listeners are added during this call, so both stubs must stand before it.
  const take = holdFirstLetters()
  let timeStamp = 0
  const press = (key: string, ctrlKey = false) => {
    // Slowly.
    timeStamp += 1000
    const event = {
      ...{ key, ctrlKey, code: `Key${key.toUpperCase()}`, isTrusted: true },
      timeStamp,
      getModifierState: () => false,
      preventDefault() {},
      stopImmediatePropagation() {},
    }
    for (const hear of listeners) hear(event)
  }
  return { press, take }
}
