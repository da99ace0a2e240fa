import { expect, it, vi } from 'vitest'
import { holdFirstLetters } from './first-letters'

it('who deletes too much in a new page still writes in that page', () => {
  const heard: Record<string, (event: unknown) => void> = {}
  vi.stubGlobal('window', {
    addEventListener: (name: string, hear: (event: unknown) => void) => {
      heard[name] = hear
    },
    removeEventListener() {},
  })
  vi.stubGlobal('document', { activeElement: null, querySelector: () => null })
  const take = holdFirstLetters()
  const press = (key: string, ctrlKey = false) =>
    heard.keydown?.({
      ...{ key, ctrlKey, code: `Key${key.toUpperCase()}`, isTrusted: true },
      getModifierState: () => false,
      preventDefault() {},
      stopImmediatePropagation() {},
    })
  press('a')
  press('n', true)
  for (const key of ['b', 'Backspace', 'Backspace', 'c']) press(key)
  expect(take()).toBe('a\fc')
  vi.unstubAllGlobals()
})
