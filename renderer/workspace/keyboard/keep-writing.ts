import { useDragContext } from '../../dnd'
import {
  focusedText,
  giveFocusBack,
  isAnyModalOpen,
  isInsideFloatingPopover,
  OWN_KEYS_ATTR,
  TOAST_BAND_ATTR,
  textBehind,
} from '../../ui'
import { focusActivePage } from '../save/pane-registry'
import { isInPane, isInText, leaveKeyboard, lendKeyboard } from './place'

// Whoever presses something with the mouse while he writes goes on writing: the browser would give
// the keyboard to what was pressed. What opens a field or a page takes it by itself. Answers how to
// stop.
export function keepWriting(): () => void {
  // What is pressed may only be dragged.
  let awaitsClick = false
  const press = (event: MouseEvent) => {
    awaitsClick = false
    lendKeyboard(null)
    if (event.button !== 0 || !(event.target instanceof Element)) return
    const control = controlAround(event.target)
    const text = control && textLeftForPanel(control)
    if (text) giveFocusBack(text)
    if (control && isForOtherPage(control)) focusActivePage()
    if (control && isKeptFrom(control)) event.preventDefault()
    else if (isHeldBeside(event.target)) {
      event.preventDefault()
      // A project in the tree only chooses what the board shows, or leads into its page.
      if (isOnRow(event.target)) lendKeyboard(document.activeElement)
      else awaitsClick = true
    }
  }
  // After a drag none comes here, but for those that a key makes.
  const take = ({ detail }: MouseEvent) => {
    if (awaitsClick && detail > 0) leaveKeyboard()
  }
  // A label would give it to its box only now.
  const click = (event: MouseEvent) => {
    const control = controlAround(event.target)
    if (!(control instanceof HTMLLabelElement) || !isKeptFrom(control)) return
    event.preventDefault()
    control.control?.click()
  }
  const type = () => lendKeyboard(null)
  window.addEventListener('keydown', type, true)
  window.addEventListener('mousedown', press, true)
  window.addEventListener('click', click, true)
  document.addEventListener('click', take, true)
  return () => {
    window.removeEventListener('keydown', type, true)
    window.removeEventListener('mousedown', press, true)
    window.removeEventListener('click', click, true)
    document.removeEventListener('click', take, true)
  }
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
