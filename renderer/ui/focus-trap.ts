import { type RefObject, useEffect, useRef } from 'react'
import { focusableIn, giveFocusBack, isFocusLost, rememberHeir, takeFocus } from './focus'
import { FLOATING_POPOVER_ATTR } from './overlays/popover-position'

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
    restoreTarget.current = active ? document.activeElement : null
  }

  useEffect(() => {
    const element = container.current
    if (!active || !element) return
    const target = restoreTarget.current
    // The element may be gone already, as what held the keys for a page.
    const place = target?.isConnected ? placeOf(target) : null
    const below = target?.closest<HTMLElement>(`[role=dialog], [${FLOATING_POPOVER_ATTR}]`)
    rememberHeir(element, () => target)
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
      if (element.isConnected || !isFocusLost()) return
      giveFocusBack(target)
      // Done by the dialog, what opened it may be gone.
      if (isFocusLost() && below && place) focusAt(below, place)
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
  isWanted: () => boolean = () => true,
): () => void {
  let lost: { control: HTMLElement; place: Range } | null = null
  const observer = new MutationObserver(() => afterEffects(restore))

  function restore() {
    if (!lost) return
    const { control, place } = lost
    if (isFocusLost() || document.activeElement === container) {
      if (control.matches(':disabled') && control.isConnected) {
        container.focus({ preventScroll: true })
        return
      }
      if (control.isConnected) giveFocusBack(control)
      else focusAt(container, place)
    }
    forget()
  }
  function forget() {
    lost = null
    observer.disconnect()
  }
  function leave({ target, relatedTarget }: FocusEvent) {
    forget()
    // Another program may have it for a while.
    const isLost = !relatedTarget && isFocusLost()
    if (!isLost || !(target instanceof HTMLElement) || !isWanted()) return
    const left = { control: target, place: placeOf(target) }
    lost = left
    const isDisabled = target.matches(':disabled')
    afterEffects(() => {
      if (lost !== left) return
      const hasLeft = !isDisabled && target.isConnected
      if (hasLeft || !isFocusLost()) return forget()
      observer.observe(container, {
        childList: true,
        subtree: true,
        attributeFilter: ['disabled'],
      })
      restore()
    })
  }

  container.addEventListener('focusout', leave)
  return () => {
    container.removeEventListener('focusout', leave)
    forget()
  }
}

// Whoever removes a control may know a better place than that beside it, and focuses it by an effect.
function afterEffects(run: () => void): void {
  requestAnimationFrame(() => setTimeout(run))
}

// Stays where the control was when that is gone, with all that it stood in.
function placeOf(control: Element): Range {
  const place = document.createRange()
  place.setStartBefore(control)
  place.collapse(true)
  return place
}

function focusAt(container: HTMLElement, place: Range): void {
  const controls = reachedIn(container)
  const isBehind = (control: Element) => place.comparePoint(control, 0) > 0
  const last = controls.at(-1)
  // At the end of a list its last row begins. The last button there may be one that deletes.
  const row = last?.closest('li')
  const next = controls.find(isBehind) ?? (row ? reachedIn(row)[0] : last) ?? container
  next.focus()
}

// By Tab: of a list whose rows are chosen by arrows one is enough.
function reachedIn(container: Element): HTMLElement[] {
  return focusableIn(container).filter(({ tabIndex }) => tabIndex >= 0)
}

function firstOf(dialog: HTMLElement): HTMLElement {
  return reachedIn(dialog).find(control => !control.closest(`[${DIALOG_BAR_ATTR}]`)) ?? dialog
}
