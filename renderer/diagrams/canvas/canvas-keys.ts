import { CaptureUpdateAction } from '@excalidraw/excalidraw'
import type { ExcalidrawImperativeAPI } from '@excalidraw/excalidraw/types'
import type { KeyboardEvent, FocusEvent as ReactFocusEvent } from 'react'
import { isPrintHotkey, matchFocusPaneHotkey } from '../../shell'
import { isFocusByKey, isFocusLost, uiPlatform } from '../../ui'
import { writesText } from '../../workspace'

// What keys do on the whiteboard, where it has its own of them or the program needs them.

// The end of a text gives the whiteboard the keyboard, also when it ends because one goes on writing
// somewhere else. Answers how to stop.
export function leaveFocusElsewhere(host: HTMLElement): () => void {
  const leave = (event: FocusEvent) => {
    const { target, relatedTarget } = event
    if (!(target instanceof Element && target.matches('textarea'))) return
    // Whoever looks into another program comes back to it.
    if (target === document.activeElement) event.stopPropagation()
    if (!(relatedTarget instanceof Node) || host.contains(relatedTarget)) return
    // The whiteboard asks for the focus before this event is over, and gets none without the
    // attribute.
    const canvas = host.querySelector('.excalidraw-container')
    canvas?.removeAttribute('tabindex')
    setTimeout(() => canvas?.setAttribute('tabindex', '0'))
  }
  host.addEventListener('blur', leave, true)
  return () => host.removeEventListener('blur', leave, true)
}

// The whiteboard knows its keys by their letters. On a Russian keyboard it is told those that stand in
// the same places.
export function readInLatin({ key, code, shiftKey, nativeEvent, target }: KeyboardEvent): void {
  const letter = /^Key([A-Z])$/.exec(code)?.[1]
  if (!letter || /^[a-z]$/i.test(key) || isWriting({ target })) return
  const value = shiftKey ? letter : letter.toLowerCase()
  // The functions below define it once more for some keys.
  Object.defineProperty(nativeEvent, 'key', { value, configurable: true })
}

const WRITTEN_TEXT = '.excalidraw-wysiwyg'

// Colours are chosen by letters, too. Who has pressed them while he writes a text means that. True: it
// gets the key.
export function goOnWriting(event: KeyboardEvent, api: ExcalidrawImperativeAPI): boolean {
  const { currentTarget, key, nativeEvent, target } = event
  const text = currentTarget.querySelector<HTMLElement>(WRITTEN_TEXT)
  const isAtColours = target instanceof Element && target.closest('.color-picker-content button')
  const isForText = writesText(nativeEvent) || key === 'Backspace'
  if (!text || !isAtColours || !isForText || isFocusByKey) return false
  event.stopPropagation()
  // The browser writes where the focus is by then.
  text.focus()
  api.updateScene({ appState: { openPopup: null }, captureUpdate: CaptureUpdateAction.NEVER })
  return true
}

// The whiteboard takes the focus when its colours close, and would take the next letters for tools.
export function leaveFocusToText({ currentTarget, target }: ReactFocusEvent): void {
  if (!target.matches('.excalidraw-container')) return
  // One that has just ended is gone by then.
  setTimeout(() => {
    if (target === document.activeElement) {
      currentTarget.querySelector<HTMLElement>(WRITTEN_TEXT)?.focus()
    }
  })
}

// The whiteboard does again by it on Windows alone.
export function redoByY(event: KeyboardEvent): void {
  const { code, ctrlKey, shiftKey, altKey, metaKey, nativeEvent } = event
  if (code !== 'KeyY' || !ctrlKey || shiftKey || altKey || metaKey) return
  if (isWriting(event) || uiPlatform() === 'darwin') return
  Object.defineProperties(nativeEvent, { key: { value: 'z' }, shiftKey: { value: true } })
}

// The whiteboard would hint at a palette of commands that isn't there when one prints, and would draw
// another shape beside the chosen one when one goes to the other pane. The window knows these keys by
// their places.
export function hideWindowKeys({ nativeEvent }: KeyboardEvent): void {
  if (!isPrintHotkey(nativeEvent) && !matchFocusPaneHotkey(nativeEvent)) return
  // An arrow that is "Unidentified" would be told by its code.
  Object.defineProperty(nativeEvent, 'key', { value: 'None' })
}

// The key would open the whiteboard's own help, with keys that don't hold here.
export function stopHelpKey(event: KeyboardEvent): void {
  if (event.key === '?' && !isWriting(event)) event.stopPropagation()
}

// The whiteboard would ask in a dialog of its own, and take the background along.
export function isClearKey(event: KeyboardEvent): boolean {
  const isDelete = event.key === 'Delete' || event.key === 'Backspace'
  return isDelete && (event.ctrlKey || event.metaKey) && !isWriting(event)
}

// The whiteboard's own Escape ends what is being drawn or written, and leaves a selection as it is.
export function leaveSelection(event: KeyboardEvent, api: ExcalidrawImperativeAPI): void {
  if (event.key !== 'Escape' || isWriting(event)) return
  const now = api.getAppState()
  const isBusy =
    now.activeTool.type !== 'selection' ||
    [now.newElement, now.multiElement, now.editingTextElement, now.editingLinearElement].some(
      Boolean,
    ) ||
    [now.editingGroupId, now.croppingElementId, now.contextMenu, now.openPopup].some(Boolean)
  if (isBusy) return
  api.updateScene({
    appState: {
      selectedElementIds: {},
      selectedGroupIds: {},
      selectedLinearElement: null,
      // In a narrow drawing the looks of a shape are one.
      openMenu: null,
    },
    captureUpdate: CaptureUpdateAction.NEVER,
  })
}

// What has the keyboard can go or hide with it: the panel with the shape it is about, the field for a link when
// it is set, the search when it is closed. Who deletes a shape there, or right after he has coloured it, would
// have no key to take that back.
export function keepKeyboard({ target }: ReactFocusEvent<HTMLElement>, focus: () => void): void {
  const leave = ({ relatedTarget }: FocusEvent) => {
    // Whoever leaves a text for another field ends it, too.
    if (relatedTarget) return
    queueMicrotask(() => {
      if (!target.checkVisibility() && isFocusLost()) focus()
    })
  }
  target.addEventListener('focusout', leave, { once: true })
}

export function isWriting({ target }: { target: EventTarget | null }): boolean {
  return target instanceof Element && target.matches('input, textarea')
}
