import { useAppStore } from '../../shell'
import { FLOATING_POPOVER_ATTR, GOES_WHEN_LEFT_ATTR, isFocusByKey, notePassing } from '../../ui'
import { useEditorStore } from '../editor-store'
import { focusActivePage, type WritingPlace } from '../save/pane-registry'
import { placeOfKeys } from './awaited-page'
import { isInText, lendKeyboard, type Place } from './place'

// What is known of the keys and presses so far. `rules.ts` has it noted, and nobody else. Whether keys led to
// what has the focus is known to the kit (`isFocusByKey`).

interface Key {
  event: KeyboardEvent
  // By an Enter or blank something may have opened.
  opens: 'from a menu' | 'from a control' | null
  // In a page Tab belongs to the text. Right after an Escape that closed nothing, it leads out of it. Who comes
  // to a text by Tab passes it so too, and writes nothing into it.
  tabLeads: 'out of the text' | 'past it' | null
}

// Since the last press.
export let lastKey: Key | null = null

export function noteKey(event: KeyboardEvent): void {
  const { isTrusted, key } = event
  // One that has waited for its page comes again.
  if (!isTrusted || key === 'Shift') return
  lastKey = { event, opens: whatOpens(event), tabLeads: whereTabLeads(event) }
  notePassing(isTab(event))
  lendKeyboard(null)
}

export function isTab({ ctrlKey, key }: KeyboardEvent): boolean {
  return key === 'Tab' && !ctrlKey
}

export function isPressing({ key }: KeyboardEvent): boolean {
  return key === 'Enter' || key === ' '
}

function whereTabLeads(event: KeyboardEvent): Key['tabLeads'] {
  const { isComposing, key, target } = event
  const isInText = target instanceof HTMLElement && target.isContentEditable
  if (isTab(event)) return lastKey?.tabLeads || !isInText ? 'past it' : null
  return isInText && key === 'Escape' && !isComposing && !isPopoverOpen() ? 'out of the text' : null
}

// Looks through the whole page: not to be asked at every key. One that is fading is closed already.
const isPopoverOpen = () =>
  document.querySelector(`[${FLOATING_POPOVER_ATTR}]:not(.zelkora-menu-out)`) !== null

function whatOpens(event: KeyboardEvent): Key['opens'] {
  const { target } = event
  if (!isPressing(event) || !(target instanceof HTMLElement)) return null
  if (target.closest('[role=menu]')) return 'from a menu'
  // Of all fields that of the search alone opens pages. What the mouse has pressed leaves its keys to the text.
  const isInField = target.isContentEditable || target.matches('input, textarea')
  const opens = useAppStore.getState().searchOpen || (isFocusByKey && !isInField)
  return opens ? 'from a control' : null
}

interface Pointer {
  event: PointerEvent
  path: readonly EventTarget[]
  // Right after the one before, at the same place.
  isSecond: boolean
  isDown: boolean
  // What stood there, until a finger's press is told.
  seen: readonly Element[] | null
}

// Where the pointer went down last.
export let pointer: Pointer | null = null

export function notePointer(event: PointerEvent): void {
  const { clientX, clientY, pointerType } = event
  const isFinger = pointerType === 'touch'
  pointer = {
    event,
    path: event.composedPath(),
    isSecond: pointer !== null && isPressedAgain(pointer.event, event),
    isDown: true,
    seen: isFinger ? document.elementsFromPoint(clientX, clientY).filter(isSeen) : null,
  }
}

function isPressedAgain(first: PointerEvent, second: PointerEvent): boolean {
  const isSameButton = first.button === 0 && second.button === 0
  return isSameButton && isNear(first, second) && second.timeStamp - first.timeStamp < 500
}

export function isNear(first: PointerEvent, second: PointerEvent): boolean {
  return Math.hypot(second.clientX - first.clientX, second.clientY - first.clientY) < 5
}

// The system's own choice of a colour lies unseen over a sample of it.
function isSeen(element: Element): boolean {
  return element.matches('[type=color]') || element.checkVisibility({ opacityProperty: true })
}

interface Press {
  path: readonly EventTarget[]
  // It was dragged away from there.
  isDragged: boolean
  // The keyboard went elsewhere since.
  isLeft: boolean
}

// What was pressed last.
export let press: Press | null = null

export function notePress(event: MouseEvent): void {
  // Where the pointer itself is followed, as on a whiteboard, the click alone is told.
  const isFirst =
    event.type === 'mousedown' || (event.detail > 0 && pointer?.event.defaultPrevented)
  if (!isFirst) return
  press = { path: event.composedPath(), isDragged: false, isLeft: false }
  lendKeyboard(null)
}

export function noteRelease(event: PointerEvent): void {
  if (pointer) pointer.isDown = false
  if (press && pointer && !isNear(pointer.event, event)) press.isDragged = true
}

// Where one was writing when a press took the keyboard away.
let textBeforePress: (Place & { text: Element | null }) | null = null

// After a name one goes on where he wrote before it.
const isWriting = () => isInText() && !document.activeElement?.matches(`[${GOES_WHEN_LEFT_ATTR}]`)

export function noteText(): void {
  lastKey = null
  if (isWriting()) textBeforePress = { ...placeOfKeys(), text: document.activeElement }
}

export function noteFocus(): void {
  if (press && !pointer?.isDown) press.isLeft = true
  if (isWriting()) textBeforePress = null
}

// In the page that is in front, or beside board and calendar.
export function wasWriting(): boolean {
  if (!textBeforePress) return false
  const { activeTabId, editorMinimized } = useEditorStore.getState()
  const { itemId, text } = textBeforePress
  if (!editorMinimized) return itemId === activeTabId
  return text?.isConnected === true && !text.closest('[inert]')
}

export function goOnWriting(place?: WritingPlace): void {
  const focused = document.activeElement
  if (wasWriting()) textBeforePress?.focus(place)
  // It may lie behind the page by now.
  if (document.activeElement === focused) focusActivePage(place)
}
