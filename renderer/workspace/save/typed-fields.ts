import { COMPOSER_ATTR, flushPendingSettingsWrites, useAppStore } from '../../shell'
import { GOES_WHEN_LEFT_ATTR, isInsideFloatingPopover, isOwnWindow } from '../../ui'

// What is typed outside of pages is stored when its field is left, after a pause, or by a dialog's
// button. A lock can come before. Then the window stays as it is behind the lock screen, and no field
// hears that it was left until the store is open again: what it would send is refused.

const typed = new Set<Element>()
let left = new Set<Element>()
let actedAt = Number.NEGATIVE_INFINITY

// Answers how to stop.
export function followTypedFields(): () => void {
  // A page that still has something to do with the store behind the screen isn't refused.
  let isRefused = false
  // What stood in the window when it was locked. The screen that covers it comes later, and takes the
  // focus before all else is inert.
  let behind: readonly Element[] = []
  const note = ({ target }: Event) => {
    if (!(target instanceof Element) || typed.has(target)) return
    // A page that was closed would stay in memory by its field.
    for (const field of typed) if (!field.isConnected) typed.delete(field)
    // Nobody keeps a password.
    if (!target.matches('[type=password]')) typed.add(target)
  }
  const holdBack = (event: Event) => {
    const { target, type } = event
    if (!isRefused || !(target instanceof Element)) return
    // Wherever one presses now, for a field behind the screen that is outside.
    if (type !== 'pointerdown' && !behind.some(part => part.contains(target))) return
    event.stopPropagation()
    if (type === 'focusout') left.add(target)
  }
  const listening = new AbortController()
  const options = { capture: true, signal: listening.signal }
  window.addEventListener('input', note, options)
  for (const type of ['keydown', 'pointerdown']) {
    window.addEventListener(type, () => (actedAt = performance.now()), options)
  }
  for (const type of ['blur', 'focusout', 'pointerdown']) {
    window.addEventListener(type, holdBack, options)
  }
  const stop = useAppStore.subscribe((state, before) => {
    const wasRefused = isRefused
    isRefused = state.storageLocked && (isRefused || state.storageLeft)
    if (isRefused !== wasRefused) behind = isRefused ? [...document.body.children] : []
    if (before.storageLocked && !state.storageLocked) endLock()
  })
  return () => {
    listening.abort()
    stop()
  }
}

function endLock(): void {
  const fields = left
  left = new Set()
  for (const field of fields) {
    if (isBegun(field)) continue
    field.dispatchEvent(new FocusEvent('blur'))
    field.dispatchEvent(new FocusEvent('focusout', { bubbles: true }))
  }
  void flushPendingSettingsWrites()
}

// All that is typed by now is being saved, but for what waits in its field.
export function settleTypedFields(): void {
  for (const field of typed) if (!field.isConnected || !isWaiting(field)) typed.delete(field)
}

// Another browser has tools for developers: whoever opens them could read all pages of a window that
// stays for a name half typed.
export function hasTypedFields(): boolean {
  return isOwnWindow() && [...typed].some(field => field.isConnected)
}

// A name in which somebody is typing goes on in its field. One that he has left alone is stored while
// that can be done: he may close the window before he opens the store again.
export function staysOverLock(field: Element): boolean {
  const isTyping = performance.now() - actedAt < TYPING_MS
  const stays = isBegun(field) || (isTyping && field.matches(`[${GOES_WHEN_LEFT_ATTR}]`))
  return isOwnWindow() && stays
}

// Shorter than the store waits before it locks itself.
const TYPING_MS = 30_000

// For the end of a name, the Enter of a small panel, or the button of a dialog.
function isWaiting(field: Element): boolean {
  const form = field.closest('form')
  const isInForm = form !== null && !form.querySelector('[type=password]')
  const isName = field.matches(`[${GOES_WHEN_LEFT_ATTR}]`)
  return isInForm || isInsideFloatingPopover(field) || isName || isBegun(field)
}

// Its words are kept already, and its user goes on with them.
function isBegun(field: Element): boolean {
  return field.matches(`[${COMPOSER_ATTR}]:not(:placeholder-shown)`)
}
