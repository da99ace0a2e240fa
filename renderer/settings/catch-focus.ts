import { useEffect, useRef } from 'react'

type NextTarget = () => HTMLElement | null | undefined

// When what had the focus goes from the page, as a field or a removed row, the keyboard goes on
// from where the answer says. Called together with the change that removes it. Who has put the
// focus elsewhere keeps it there.
export function useCatchFocus(): (next: NextTarget) => void {
  const wanted = useRef<NextTarget>(null)
  useEffect(() => {
    const next = wanted.current
    wanted.current = null
    if (next && isFocusFree()) next()?.focus({ preventScroll: true })
  })
  return next => {
    wanted.current = next
  }
}

// A control that is disabled while it works leaves the keyboard to its dialog.
export function isFocusFree(): boolean {
  return document.activeElement?.matches('body, [role=dialog]') !== false
}
