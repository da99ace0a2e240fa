import {
  type FocusEvent,
  type RefObject,
  useEffect,
  useLayoutEffect,
  useRef,
  useState,
} from 'react'
import { FLOATING_POPOVER_ATTR } from './overlays/popover-position'

// Marks what a panel focuses first when it opens.
export const PANEL_AUTOFOCUS_ATTR = 'data-panel-autofocus'

// Marks a button that keeps the focus after a press: it has keys of its own, as a row has F2.
export const OWN_KEYS_ATTR = 'data-own-keys'

// Mark the parts of the window between which a key leads, and where one begins in each. That of the
// pages is named "page".
export const PART_ATTR = 'data-window-part'
export const PART_START_ATTR = 'data-part-start'

const FOCUSABLE = [
  'a[href]',
  'button:not([disabled])',
  'textarea:not([disabled])',
  'input:not([disabled])',
  'select:not([disabled])',
  '[tabindex]:not([tabindex="-1"])',
].join(',')

// In document order; what can't be seen takes no focus.
export function focusableIn(container: Element): HTMLElement[] {
  return [...container.querySelectorAll<HTMLElement>(FOCUSABLE)].filter(
    element =>
      element.getClientRects().length > 0 && getComputedStyle(element).visibility === 'visible',
  )
}

// Whether the focus goes elsewhere with this event. One that only rests, while the user is in
// another program, comes back to where it was.
export function isFocusLeaving({ currentTarget, relatedTarget }: FocusEvent): boolean {
  return !currentTarget.contains(relatedTarget) && !currentTarget.contains(document.activeElement)
}

// The same, but for a dialog, from which one comes back to what he was typing.
export function isFocusLeavingForGood(event: FocusEvent): boolean {
  return isFocusLeaving(event) && !event.relatedTarget?.closest('[aria-modal]')
}

// Where one writes, besides fields of one line: these take over what was typed when they are left.
export function focusedText(): Element | null {
  const { activeElement } = document
  return activeElement?.matches(TEXT) ? activeElement : null
}

const TEXT = 'textarea, [contenteditable]'

// Where the focus rests.
let resting: Element | null = null

// What lost the focus to nobody.
let bereft: Element | null = null

// A button that is disabled while it works has the focus again afterwards: it is where one is.
export function focusedOrWorking(): Element | null {
  const { activeElement } = document
  const isWorking = bereft?.matches(':disabled') && activeElement?.contains(bereft)
  return isWorking ? bereft : activeElement
}

export function isFocusComingBack({ target }: FocusEvent): boolean {
  return target === resting
}

// The browser doesn't tell a control that the focus went elsewhere while it rested there.
export function endRestOfFocus(): void {
  const left = resting
  if (!left || left === document.activeElement) return
  resting = null
  tellOfLeaving(left)
}

// Nor does it tell of this while the user is in another program, or the window is closing.
export function takeFocusFrom(field: HTMLElement): void {
  let isTold = false
  const hear = () => {
    isTold = true
  }
  field.addEventListener('blur', hear)
  field.blur()
  field.removeEventListener('blur', hear)
  if (!isTold) tellOfLeaving(field)
}

function tellOfLeaving(element: Element): void {
  element.dispatchEvent(new FocusEvent('blur'))
  element.dispatchEvent(new FocusEvent('focusout', { bubbles: true }))
}

// For a row of tools that scrolls: one that is cut off at the edge the browser would leave there when
// it gets the focus. Under the mouse none may move.
export function showFocusedWhole({ target }: { target: EventTarget | null }): void {
  if (target instanceof Element && target.matches(':focus-visible')) {
    target.scrollIntoView({ block: 'nearest', inline: 'nearest' })
  }
}

// What gets the focus when an element that had it is gone: after a menu, what opened it.
const heirs = new WeakMap<Element, () => Element | null>()

// Where that stood: it may go meanwhile.
const places = new WeakMap<Element, Range>()

export function rememberHeir(
  element: Element,
  heir: () => Element | null,
  opener?: Element | null,
): void {
  heirs.set(element, heir)
  if (opener?.isConnected && opener !== document.body) places.set(element, placeOf(opener))
  else places.delete(element)
}

export function focusHeir(element: Element): void {
  giveFocusBack(heirs.get(element)?.(), places.get(element))
}

// Where one wrote before he opened the panel that the control stands in.
export function textBehind(control: Element): Element | null {
  const panel = control.closest(`[${FLOATING_POPOVER_ATTR}]`)
  const heir = panel && heirs.get(panel)?.()
  // The panel may have been opened from another one.
  return heir ? (heir.matches(TEXT) ? heir : textBehind(heir)) : null
}

export function isFocusLost(): boolean {
  return !document.activeElement || document.activeElement === document.body
}

// True while a control gets the focus back that it had before.
export let isFocusReturning = false

// What would have the focus can't take it yet, or isn't there yet. The detail is its place.
export const STILL_WORKING = 'zelkora-still-working'

function tellOfWork(element: Element, place: Range): void {
  element.dispatchEvent(new CustomEvent(STILL_WORKING, { detail: place, bubbles: true }))
}

// Gives the focus to the element or to its heir. It may have been a row of a menu that has closed
// meanwhile. Where nothing is left of them, whoever works by keys goes on beside their place.
export function giveFocusBack(element: Element | null | undefined, beside?: Range): void {
  let target = element
  let place = beside
  // A card can be the heir of itself in a board that is gone with it.
  const asked = new Set<Element>()
  while (target && !isTaking(target)) {
    place = places.get(target) ?? place
    const heir = asked.has(target) ? undefined : heirs.get(target)
    asked.add(target)
    target = heir ? heir() : target.parentElement
  }
  if (target && element?.isConnected && target !== element) {
    // Some buttons only show while the focus is beside them.
    returnFocus(element)
    if (element.matches(':disabled')) tellOfWork(element, placeOf(element))
  }
  if (!place || !isFocusLost()) return
  const around = aroundOf(place)
  // The page that comes next takes the keys itself. Beside the text that is gone stands its title.
  if (around.getAttribute(PART_ATTR) === 'page') return
  if (isFocusByKey || around.matches(OVERLAY)) focusAt(place, around)
}

// To a control that one has not come to: the neighbour of one that is gone. Keys may have led there
// long before.
export function passFocusTo(element: Element): void {
  wasFocusByKey.delete(element)
  giveFocusBack(element)
}

function isTaking(target: Element): boolean {
  if (!target.isConnected) return false
  returnFocus(target)
  return target === document.activeElement || !isFocusByKey
}

function returnFocus(target: Element): void {
  if (!(target instanceof HTMLElement)) return
  isFocusReturning = true
  // What one reads in a text can stand far from its caret.
  target.focus({ preventScroll: target.isContentEditable })
  isFocusReturning = false
  const caret = carets.get(target)
  if (caret !== undefined && document.activeElement === target) putCaret(target, caret)
}

// Behind how many letters one was in a title or caption within a page. Fields and editors know it
// themselves, while the browser begins anew.
const carets = new WeakMap<Element, number>()

function rememberCaret(text: Element): void {
  const { focusNode, focusOffset = 0 } = getSelection() ?? {}
  if (!focusNode || !text.contains(focusNode)) return
  if (!text.matches('[contenteditable=plaintext-only]')) return
  const before = document.createRange()
  before.selectNodeContents(text)
  before.setEnd(focusNode, focusOffset)
  carets.set(text, `${before}`.length)
}

function putCaret(text: Element, caret: number): void {
  const parts = document.createTreeWalker(text, NodeFilter.SHOW_TEXT)
  let left = caret
  for (let part = parts.nextNode(); part; part = parts.nextNode()) {
    const length = part.nodeValue?.length ?? 0
    getSelection()?.collapse(part, Math.min(left, length))
    if (left <= length) return
    left -= length
  }
}

// Stays where the control was when that is gone, with all that it stood in.
export function placeOf(control: Element): Range {
  const place = document.createRange()
  place.setStartBefore(control)
  place.collapse(true)
  return place
}

const OVERLAY = `[role=dialog], [${FLOATING_POPOVER_ATTR}]`

function aroundOf({ startContainer }: Range): HTMLElement {
  const element = startContainer instanceof Element ? startContainer : startContainer.parentElement
  return element?.closest<HTMLElement>(`${OVERLAY}, [${PART_ATTR}]`) ?? document.body
}

export function focusAt(place: Range, container: HTMLElement): void {
  const controls = reachedIn(container)
  const isBehind = (control: Element) => place.comparePoint(control, 0) > 0
  const last = controls.at(-1)
  // At the end of a list its last row begins. The last button there may be one that deletes.
  const row = last?.closest('li')
  const next = controls.find(isBehind) ?? (row ? reachedIn(row)[0] : last)
  if (next) {
    next.focus()
    // Nobody has led to it: after a press its keys aren't meant.
    isFocusByKey = next.matches(':focus-visible')
    return
  }
  giveFocusBack(container)
  tellOfWork(container, place)
}

// By Tab: of a list whose rows are chosen by arrows one is enough.
export function reachedIn(container: Element): HTMLElement[] {
  return focusableIn(container).filter(({ tabIndex }) => tabIndex >= 0)
}

// True while a dialog that opens takes the focus, which nobody has brought to that control.
export let isFocusTaken = false

export function takeFocus(element: HTMLElement): void {
  isFocusTaken = true
  element.focus()
  isFocusTaken = false
}

// Whether keys brought the focus to where it is. The browser says so itself from the next key on,
// whatever brought it.
export let isFocusByKey = false

// Whether Tab was the last key: where it leads one may only be passing.
export let isPassingByTab = false

export function notePassing(isByTab: boolean): void {
  isPassingByTab = isByTab
}

// Whether keys have led to another part of the window than the text is in.
export function isLedAwayFrom(text: Element): boolean {
  const part = document.activeElement?.closest(`[${PART_ATTR}]`)
  return isFocusByKey && Boolean(part) && !part?.contains(text)
}

// What it was when the focus left a control. One that gets it back from a dialog has it as before.
const wasFocusByKey = new WeakMap<EventTarget, boolean>()

export function followFocus(): () => void {
  let isPressing = false
  const press = () => {
    isFocusByKey = false
    isPassingByTab = false
    isPressing = true
  }
  // A label gives it to its box only with the click, right after this.
  const release = () => {
    setTimeout(() => {
      isPressing = false
    })
  }
  const leave = ({ target, relatedTarget }: globalThis.FocusEvent) => {
    if (!(target instanceof Element)) return
    bereft = relatedTarget ? null : target
    rememberCaret(target)
    wasFocusByKey.set(target, isFocusByKey)
    resting = target === document.activeElement ? target : null
  }
  const follow = ({ target }: Event) => {
    endRestOfFocus()
    resting = null
    if (!(target instanceof Element)) return
    if (!target.contains(bereft)) bereft = null
    // A screen reader leads to a box without a key that the browser would know of.
    const isLedTo = !isPressing && target.matches('input[type=checkbox]')
    isFocusByKey = isFocusReturning
      ? wasFocusByKey.get(target) === true
      : isLedTo || target.matches(':focus-visible')
  }
  window.addEventListener('pointerdown', press, true)
  window.addEventListener('pointerup', release, true)
  window.addEventListener('pointercancel', release, true)
  window.addEventListener('focusout', leave, true)
  window.addEventListener('focusin', follow)
  return () => {
    window.removeEventListener('pointerdown', press, true)
    window.removeEventListener('pointerup', release, true)
    window.removeEventListener('pointercancel', release, true)
    window.removeEventListener('focusout', leave, true)
    window.removeEventListener('focusin', follow)
  }
}

// For the field of something that has just opened. It takes the keyboard at once, so that no letter
// goes past it, and again when whatever opened it has given the focus away meanwhile. What had it
// before has it again when the field is gone.
export function useFieldFocus(field: RefObject<HTMLInputElement | null>): void {
  const before = useRef<Element>(null)
  useLayoutEffect(() => {
    before.current = document.activeElement
    const focus = () => {
      const { current } = field
      if (!current || current === document.activeElement) return
      current.focus({ preventScroll: true })
      // Other types have no caret.
      if (current.type === 'text')
        current.setSelectionRange(current.value.length, current.value.length)
    }
    focus()
    const frame = requestAnimationFrame(focus)
    return () => cancelAnimationFrame(frame)
  }, [field])
  // Not a layout effect: only now the field is gone.
  useEffect(
    () => () => {
      if (isFocusLost() && before.current instanceof HTMLElement) giveFocusBack(before.current)
    },
    [],
  )
}

// Answers whether the panel took the focus: only then does it have any to give back.
export function usePanelInitialFocus(
  ready: boolean,
  panel: RefObject<HTMLElement | null>,
): boolean {
  const [hasTaken, setHasTaken] = useState(false)
  useLayoutEffect(() => {
    const target = ready
      ? panel.current?.querySelector<HTMLElement>(`[${PANEL_AUTOFOCUS_ATTR}]`)
      : undefined
    target?.focus({ preventScroll: true })
    setHasTaken(target !== undefined && target !== null && target === document.activeElement)
  }, [ready, panel])
  return hasTaken
}
