import { type RefObject, useEffect, useRef } from 'react'
import {
  focusAt,
  focusedOrWorking,
  focusHeir,
  giveFocusBack,
  isFocusLost,
  PANEL_AUTOFOCUS_ATTR,
  placeOf,
  reachedIn,
  rememberHeir,
  STILL_WORKING,
  takeFocus,
} from './focus'

// Marks the bar of a dialog. Whoever has just opened one doesn't mean to close it by Enter.
export const DIALOG_BAR_ATTR = 'data-dialog-bar'

// Keeps the focus inside the container and gives it back when the container is gone.
export function useFocusTrap<T extends HTMLElement>(active: boolean): RefObject<T | null> {
  const container = useRef<T>(null)
  const restoreTarget = useRef<Element | null>(null)
  const wasActive = useRef(false)
  // During the render: a field that focuses itself while mounting would
  // otherwise be taken for the place to return to.
  if (active !== wasActive.current) {
    wasActive.current = active
    restoreTarget.current = active ? focusedOrWorking() : null
  }

  useEffect(() => {
    const element = container.current
    if (!active || !element) return
    const target = restoreTarget.current
    rememberHeir(element, () => target, target)
    if (!element.contains(document.activeElement)) takeFocus(firstOf(element))
    const stopKeeping = keepFocusIn(element)

    const cycle = (event: KeyboardEvent) => {
      if (event.key !== 'Tab') return
      const elements = reachedIn(element)
      const [from, to] = event.shiftKey
        ? [elements[0], elements.at(-1)]
        : [elements.at(-1), elements[0]]
      // The container itself has the focus after a press on its empty space.
      const isAtEdge = event.target === from || (event.shiftKey && event.target === element)
      if (!to || !isAtEdge) return
      event.preventDefault()
      to.focus()
    }
    element.addEventListener('keydown', cycle)
    const stopHeld = stopHeldEnter(element)
    return () => {
      element.removeEventListener('keydown', cycle)
      stopHeld()
      stopKeeping()
      // A dialog that opened in this one's place may hold the focus already.
      if (!element.isConnected && isFocusLost()) focusHeir(element)
    }
  }, [active])

  return container
}

// While it is down, Enter presses only what had the focus at first: not what comes there next.
function stopHeldEnter(container: HTMLElement): () => void {
  let pressed: EventTarget | null = null
  const follow = (event: KeyboardEvent) => {
    if (!event.repeat) pressed = event.target
    else if (event.key === 'Enter' && event.target !== pressed) event.preventDefault()
  }
  container.addEventListener('keydown', follow)
  return () => container.removeEventListener('keydown', follow)
}

// A control that is disabled while it works, or goes with its row or step, takes the keyboard along.
// In the container it goes on: at the same control once that works again, else at what stands in its
// place now. Answers how to stop.
export function keepFocusIn(
  container: HTMLElement,
  isWanted: (control: Element) => boolean = () => true,
): () => void {
  let lost: { control: HTMLElement; place: Range } | null = null
  const observer = new MutationObserver(() => afterEffects(restore))

  function restore() {
    if (!lost) return
    const { control, place } = lost
    const focused = document.activeElement
    const isWaiting = isFocusLost() || focused === container || focused?.contains(control)
    if (isWaiting && control.isConnected && control.matches(':disabled')) {
      if (isFocusLost()) container.focus({ preventScroll: true })
      return
    }
    forget()
    if (!isWaiting) return
    if (control.isConnected && control !== container) giveFocusBack(control)
    else focusAt(place, container)
  }
  function forget() {
    lost = null
    observer.disconnect()
  }
  function leave({ target, relatedTarget }: FocusEvent) {
    forget()
    // Another program may have it for a while.
    const isLost = !relatedTarget && isFocusLost()
    if (!isLost || !(target instanceof HTMLElement) || !isWanted(target)) return
    const left = { control: target, place: placeOf(target) }
    lost = left
    const isDisabled = target.matches(':disabled')
    afterEffects(() => {
      if (lost !== left) return
      const isGone = !target.isConnected || target.getClientRects().length === 0
      const hasLeft = !isDisabled && !isGone && !target.closest('[inert]')
      if (hasLeft || !isFocusLost()) return forget()
      watch()
      restore()
    })
  }
  function wait(event: Event) {
    const { target, detail } = event as CustomEvent<Range>
    if (!(target instanceof HTMLElement) || !isWanted(target)) return
    lost = { control: target, place: detail }
    watch()
  }
  function watch() {
    observer.observe(container, {
      childList: true,
      subtree: true,
      attributeFilter: ['disabled'],
    })
  }

  container.addEventListener('focusout', leave)
  container.addEventListener(STILL_WORKING, wait)
  return () => {
    container.removeEventListener('focusout', leave)
    container.removeEventListener(STILL_WORKING, wait)
    forget()
  }
}

// Whoever removes a control may know a better place than that beside it, and focuses it by an effect.
function afterEffects(run: () => void): void {
  requestAnimationFrame(() => setTimeout(run))
}

function firstOf(dialog: HTMLElement): HTMLElement {
  const wanted = dialog.querySelector<HTMLElement>(`[${PANEL_AUTOFOCUS_ATTR}]`)
  if (wanted) return wanted
  return reachedIn(dialog).find(control => !control.closest(`[${DIALOG_BAR_ATTR}]`)) ?? dialog
}
