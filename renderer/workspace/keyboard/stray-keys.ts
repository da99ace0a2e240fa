import { hasMod } from '../../shell'
import { GOES_WHEN_LEFT_ATTR, isFocusByKey, isUndoKey, newestUndo, OWN_KEYS_ATTR } from '../../ui'
import { useEditorStore } from '../editor-store'
import { focusActivePage, type WritingPlace } from '../save/pane-registry'
import { holdAwaitedKeys, placeOfKeys } from './awaited-page'
import {
  isPasteKey,
  KEYS_LEFT_TO_FOCUS,
  pressAgain,
  pressHeldKey,
  pressOf,
  writesText,
} from './key-holder'
import { isInText, isPressedButton, type Place } from './place'

// A key that whatever has the focus has no use for belongs to the page as well.
export function passKeyOn(event: KeyboardEvent): void {
  const focused = document.activeElement
  const { editorMinimized } = useEditorStore.getState()
  const isOnRow = focused?.matches(`[${OWN_KEYS_ATTR}]`)
  // Who selects all from nowhere means what he reads.
  const isFromNowhere = focused === document.body && !(hasMod(event) && event.code === 'KeyA')
  const isStray =
    (isOnRow || isPressedButton(focused) || isFromNowhere || isForPageAround(event)) &&
    !event.defaultPrevented
  if (!isStray || KEYS_LEFT_TO_FOCUS.test(event.key)) return
  // On the board Ctrl+Z takes back what was done there.
  if (editorMinimized && (hasMod(event) || !wasWriting())) return
  // Who has just deleted or moved something in the tree wants that back, and no word of the page.
  const undo = isUndoKey(event) ? newestUndo() : null
  if (undo) {
    event.preventDefault()
    undo.run()
    return
  }
  // Nor does he mean the page who has just named, moved or deleted a folder or project: the row has its
  // keys back from that, or is gone. The browser would undo in the text that has the selection.
  if ((isOnRow || isFromNowhere) && isUndoKey(event) && !focused?.contains(pressed)) {
    event.preventDefault()
    return
  }
  // Whoever has come to a row by keys stays there: at the last one an arrow leads nowhere, and what he
  // wants back is no word of the page. Only to find something he means that.
  if (isOnRow && isFocusByKey && !(hasMod(event) && event.code === 'KeyF')) return
  // Whoever has given a name there doesn't mean what was selected before.
  if (!holdAwaitedKeys()) goOnWriting(isOnRow && writesText(event) ? 'caret' : undefined)
  const next = document.activeElement
  if (!next || next === focused) return
  const press = pressOf(event)
  if (writesText(event)) {
    // A button would keep a space for itself.
    event.preventDefault()
    pressHeldKey({ kind: 'key', press, text: event.key })
  } else if (!next.dispatchEvent(pressAgain(press))) {
    // Otherwise the browser goes on with the key where the focus is by now.
    event.preventDefault()
  }
}

// A drawing or page that is only shown in the page has no use for letters, nor for what is pasted. The
// page's caret stands right behind it.
function isForPageAround(event: KeyboardEvent): boolean {
  const shown = document.activeElement?.closest('.note-diagram-embed, .note-page-embed')
  const writes = (writesText(event) && event.key !== ' ') || isPasteKey(event)
  return Boolean(shown) && !isInText() && writes
}

// Where one was writing when a press took the keyboard away.
let textBeforePress: (Place & { text: Element | null }) | null = null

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

// What was pressed last, unless the keyboard went elsewhere since.
let pressed: Node | null = null

export function followPresses(): () => void {
  let isPressing = false
  // After a name one goes on where he wrote before it.
  const isWriting = () => isInText() && !document.activeElement?.matches(`[${GOES_WHEN_LEFT_ATTR}]`)
  const note = ({ target }: PointerEvent) => {
    isPressing = true
    pressed = target instanceof Node ? target : null
    if (isWriting()) textBeforePress = { ...placeOfKeys(), text: document.activeElement }
  }
  const release = () => {
    isPressing = false
  }
  const forget = () => {
    if (!isPressing) pressed = null
    if (isWriting()) textBeforePress = null
  }
  window.addEventListener('pointerdown', note, true)
  window.addEventListener('pointerup', release, true)
  window.addEventListener('pointercancel', release, true)
  window.addEventListener('focusin', forget)
  return () => {
    window.removeEventListener('pointerdown', note, true)
    window.removeEventListener('pointerup', release, true)
    window.removeEventListener('pointercancel', release, true)
    window.removeEventListener('focusin', forget)
  }
}
