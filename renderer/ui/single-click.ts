import type { MouseEvent } from 'react'

// A double-click acts once.
export function onSingleClick(handler: () => void): (event: MouseEvent) => void {
  return event => {
    if (event.detail !== 2) handler()
  }
}

// Many people press a key twice, too.
export const SECOND_KEY_MS = 400

// After an Enter that has led to something else, where the next one would act, or the same one while it is
// held down. What is written between them makes it another one.
export function dropSecondEnter(): void {
  const endMs = performance.now() + SECOND_KEY_MS
  const over = new AbortController()
  const options = { capture: true, signal: over.signal }
  const listen = (press: KeyboardEvent) => {
    const isLate = press.timeStamp > endMs && !press.repeat
    if (press.key !== 'Enter' || isLate) return over.abort()
    press.preventDefault()
    press.stopPropagation()
  }
  window.addEventListener('keydown', listen, options)
  window.addEventListener('input', () => over.abort(), options)
}
