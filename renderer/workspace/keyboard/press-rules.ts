import { useDragContext } from '../../dnd'
import { runHotkey } from '../../shell'
import {
  FLOATING_POPOVER_ATTR,
  focusedText,
  giveFocusBack,
  isAnyModalOpen,
  isInsideFloatingPopover,
  OWN_KEYS_ATTR,
  TOAST_BAND_ATTR,
  textBehind,
} from '../../ui'
import { focusActivePage } from '../save/pane-registry'
import { CARD, drop } from './key-rules'
import { isNear, pointer, press } from './known'
import { isInPane, isInText, lendKeyboard } from './place'

// The rules for presses. `rules.ts` has their order, and whom they serve.

const OVERLAY = `[role=dialog], [role=menu], [${FLOATING_POPOVER_ATTR}], [${TOAST_BAND_ATTR}]`
const PAGE = [
  '[data-note-editor-surface]',
  '[data-text-page-surface]',
  '[data-canvas-surface=page]',
  '[data-note-workspace]',
  '[data-workspace-empty-zone]',
].join()
const TAB = '[data-workspace-tab]'
const TAB_CLOSE = '[data-tab-close]'

// In the text that came under the pointer the second press would tick a box, or select a word that the next
// letter overwrites. Beside the tabs, the last of which it has closed, it would begin a new page.
function isInPlace(target: Element): boolean {
  const { path: around = [], isDragged = true } = press ?? {}
  const [pressed] = around
  // Where something was dragged away from, the next press is for what stands there now.
  if (isDragged || !(pressed instanceof Element)) return true
  const overlay = around.find(each => each instanceof Element && each.matches(OVERLAY))
  if (overlay instanceof Element) return overlay.contains(target)
  // A dialog that the first press has opened would be closed, or lose the keyboard.
  const dialog = target.closest('.backdrop')
  if (dialog && !around.includes(dialog)) return false
  // The tab of a new page stands where the button was, or the next one where one was closed, and would
  // ask for another name. Whoever closes them one by one goes on.
  const tab = target.closest(TAB)
  const isClosing = pressed.closest(TAB_CLOSE) && target.closest(TAB_CLOSE)
  if (tab && !around.includes(tab) && !isClosing) return false
  // A card that was finished has left its place to the next one, which would open. So has a page in the
  // tree, when the row of a new folder goes that got no name.
  const row = pressed.closest(`${CARD}, [data-open-item]`)
  if (row && !row.contains(target)) return false
  const page = target.closest(OVERLAY) ? null : target.closest(PAGE)
  return !page || around.includes(page)
}

// Comes before the press. A name that one has chosen to change would be left.
export function dropSecondPointer(event: PointerEvent): boolean {
  if (!pointer?.isSecond || isInPlace(event.target as Element)) return false
  event.stopImmediatePropagation()
  return true
}

export function dropSecond(event: MouseEvent): boolean {
  if (event.detail < 2 || isInPlace(event.target as Element)) return false
  if (event.type === 'dblclick') press?.path[0]?.dispatchEvent(new MouseEvent('dblclick', event))
  return drop(event)
}

// The browser tells the press then only to what lies around both places.
export function giveToWhatMoved(click: PointerEvent): boolean {
  // What a finger presses is chosen anew when it leaves.
  if (click.detail === 0 || pointer?.event.pointerType !== 'mouse') return false
  if (!isNear(pointer.event, click)) return false
  const pressed = pointer.path.find(each => each instanceof Element && each.isConnected)
  const around = click.target as Element
  if (pressed === around || !around.contains(pressed as Element)) return false
  pressed?.dispatchEvent(new PointerEvent('click', click))
  return drop(click)
}

// The first that a tap tells of as if it were a mouse. Behind it the browser looks once more for what
// is pressed. Tools that only show under a pointer would take the press: the task would be finished, the
// entry of a list deleted.
export function giveToWhatWasSeen(): void {
  if (!pointer?.seen) return
  const { event, seen } = pointer
  pointer.seen = null
  // Drawn anew by the press.
  if (!seen[0]?.isConnected) return
  for (const element of document.elementsFromPoint(event.clientX, event.clientY)) {
    if (!(element instanceof HTMLElement || element instanceof SVGElement)) continue
    // An editor draws its text anew when this changes there, and what is pressed would be gone.
    const isText = element instanceof HTMLElement && element.isContentEditable
    if (isText || seen.includes(element)) continue
    const { style } = element
    const own = style.pointerEvents
    style.pointerEvents = 'none'
    setTimeout(() => {
      style.pointerEvents = own
    })
  }
}

// Whoever goes back or forward by a button at the side of a mouse means nothing under the pointer. The
// caret would go there.
export function dropSideButton(event: MouseEvent): boolean {
  return event.button > 2 && drop(event)
}

// As their keys do, where these may.
export function goBySideButton(event: MouseEvent): void {
  const key = { 3: 'ArrowLeft', 4: 'ArrowRight' }[event.button]
  if (!key) return
  event.preventDefault()
  runHotkey(new KeyboardEvent('keydown', { key, altKey: true }))
}

// The browser would give the keyboard to what was pressed. What opens a field or a page takes it by itself.
export function keepWriting(event: MouseEvent): void {
  if (event.button !== 0 || !(event.target instanceof Element)) return
  const control = controlAround(event.target)
  const text = control && textLeftForPanel(control)
  if (text) giveFocusBack(text)
  if (control && isForOtherPage(control)) focusActivePage()
  if (control && isKeptFrom(control)) event.preventDefault()
  else if (isHeldBeside(event.target)) {
    event.preventDefault()
    // It may only be dragged, or lead into a page.
    lendKeyboard(document.activeElement)
  }
}

// A label would give the keyboard to its box only now.
export function keepWritingByLabel(event: MouseEvent): void {
  const control = controlAround(event.target)
  if (!(control instanceof HTMLLabelElement) || !isKeptFrom(control)) return
  event.preventDefault()
  control.control?.click()
}

const BOX = 'input:is([type=checkbox], [type=radio])'
const CONTROL = `button, ${BOX}, label:has(${BOX})`

function controlAround(target: EventTarget | null): Element | null {
  return target instanceof Element ? target.closest(`${CONTROL}, a, input, select, textarea`) : null
}

// What is pressed in the other pane, which is in front by that, is about its page. Whoever only closes a
// tab there goes on where he is, and what a press can drag begins with it.
function isForOtherPage(control: Element): boolean {
  const pane = control.closest('[data-workspace-pane]')
  const writtenIn = focusedText()?.closest('[data-workspace-pane]')
  if (!pane || !writtenIn || pane === writtenIn || !control.matches(CONTROL)) return false
  return !control.closest('[draggable=true], [data-tab-close], [data-workspace-close]')
}

// It would be added when it is left, half typed, or its field would close.
function newEntry(): Element | null {
  const { activeElement } = document
  return activeElement?.matches('[data-checklist-add], [data-event-add]') ? activeElement : null
}

// Whoever has set a time in a panel goes on where he wrote before it. A menu has keys of its own, and
// a field for words is written in.
function textLeftForPanel(control: Element): Element | null {
  const { activeElement } = document
  const takesWords =
    activeElement instanceof HTMLInputElement && activeElement.selectionEnd !== null
  if (takesWords || focusedText() || !control.matches(CONTROL)) return null
  return control.closest('[role=menu], [role=listbox]') ? null : textBehind(control)
}

const isOnRow = (pressed: Element) => pressed.closest(`[${OWN_KEYS_ATTR}]`) !== null

// Whoever types a new card puts others in order meanwhile.
function isHeldBeside(pressed: Element): boolean {
  const text = focusedText() ?? (isOnRow(pressed) ? newEntry() : null)
  // A page of the tree takes the keyboard.
  if (pressed.closest('[data-open-item], button')) return false
  const isBeside = text && !text.contains(pressed) && !text.closest('[data-workspace-pane]')
  return Boolean(isBeside) && useDragContext.getState().held !== null
}

function isKeptFrom(control: Element): boolean {
  if (!control.matches(CONTROL)) return false
  // Nobody turns to a message: it comes and goes.
  if (control.closest(`[${TOAST_BAND_ATTR}]`)) return isInText()
  const text = focusedText() ?? newEntry()
  // The rows of the tree have keys of their own, and what a press can drag begins with it.
  const isTaking = control.matches(`[${OWN_KEYS_ATTR}]`) || control.closest('[draggable=true]')
  if (!text || isTaking || text.contains(control)) return false
  if (!isInPane(text)) {
    // A dialog may take over what was typed only when the field is left.
    if (isAnyModalOpen()) return control.matches(BOX) || isInsideFloatingPopover(control)
    // The button may lead into a page.
    lendKeyboard(text)
    return true
  }
  // Another page, or the tools of a drawing, which end a text there.
  const pane = control.closest('[data-workspace-pane]')
  return pane === null || (pane.contains(text) && !text.closest('[data-canvas-surface]'))
}
