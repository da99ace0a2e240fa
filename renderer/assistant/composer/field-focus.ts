import type { KeyboardEvent, MouseEvent } from 'react'
import { hasMod } from '../../shell'
import { isFocusLost } from '../../ui'

// Who works in the panel writes into its field, whatever he has pressed before.

export const COMPOSER_FIELD_CLASS = 'chat-field'

export function focusField(): void {
  document.querySelector<HTMLElement>(`.${COMPOSER_FIELD_CLASS}`)?.focus()
}

// What had the focus may be gone with its card. Later the next control would have it, which takes back what
// was just applied.
export function catchLostFocus(): void {
  queueMicrotask(() => {
    if (isFocusLost()) focusField()
  })
}

// A pressed button leaves the focus where it is.
export function keepFocus(event: MouseEvent): void {
  if (event.target instanceof Element && event.target.closest('button')) event.preventDefault()
}

// The browser writes a letter where the focus is by then.
export function typeOn(event: KeyboardEvent): void {
  const { altKey, currentTarget, key, target } = event
  // Menus are drawn elsewhere, though their keys pass here.
  if (!(target instanceof Element) || !currentTarget.contains(target)) return
  if (target.matches('input, textarea')) return
  if (key.length === 1 && key !== ' ' && !altKey && !hasMod(event)) focusField()
}
