import { BOARD_ITEM_ID_ATTR } from '../../items'
import { hasMod } from '../../shell'
import {
  isAnyModalOpen,
  isFocusByKey,
  isLedAwayFrom,
  isUndoKey,
  newestUndo,
  OWN_KEYS_ATTR,
  passUndo,
  reachedIn,
  SECOND_KEY_MS,
} from '../../ui'
import { useEditorStore } from '../editor-store'
import { holdAwaitedKeys } from './awaited-page'
import {
  isHoldingKeys,
  isPasteKey,
  KEYS_LEFT_TO_FOCUS,
  pressAgain,
  pressHeldKey,
  pressOf,
  writesText,
} from './key-holder'
import { goOnWriting, isPressing, isTab, lastKey, press, wasWriting } from './known'
import { isInText, isPressedButton } from './place'

// The rules for keys. `rules.ts` has their order, and whom they serve.

export function drop(event: Event): true {
  event.preventDefault()
  event.stopImmediatePropagation()
  return true
}

// All commands go by the place of a key, so that they hold on a Russian layout. Where that gives another Latin
// letter than on an English keyboard, as on a French one, the letter is meant.
export function nameByLetter(event: KeyboardEvent): void {
  const { code, key } = event
  const meant = `Key${key.toUpperCase()}`
  if (hasMod(event) && /^[a-z]$/i.test(key) && code !== meant) {
    Object.defineProperty(event, 'code', { value: meant })
  }
}

export function leadOutOfText(event: KeyboardEvent): void {
  const { shiftKey, target } = event
  const way = lastKey?.tabLeads
  if (!way || !isTab(event) || !(target instanceof HTMLElement) || !target.isContentEditable) return
  // Not seen by the editor, the key does what it does everywhere else.
  event.stopImmediatePropagation()
  const next = way === 'past it' || shiftKey ? undefined : controlBehindCaret(target)
  if (!next) return
  event.preventDefault()
  next.focus()
}

// The browser would begin with the first one of the page, however far that is. The tools of a
// selected picture stand behind all of it.
function controlBehindCaret(text: HTMLElement): HTMLElement | undefined {
  const tools = text.closest('[data-note-editor-surface]')?.querySelector(':scope > [role=toolbar]')
  const selection = getSelection()
  if (tools) return reachedIn(tools)[0]
  if (!selection?.rangeCount) return
  const place = selection.getRangeAt(0)
  return reachedIn(document.body).find(
    control => place.comparePoint(control, 0) > 0 && !control.closest('[inert]'),
  )
}

// It would part the word where the caret of the page stands. Nor does the second press, for a row of a menu,
// open the card that it was about.
export function dropSecond(event: KeyboardEvent): boolean {
  const { isTrusted, key, repeat, target, timeStamp } = event
  // One that has waited for its page comes again.
  if (!isTrusted || !(target instanceof HTMLElement)) return false
  const { event: first, opens } = lastKey ?? {}
  const isForText = target.isContentEditable || target === document.body || isHoldingKeys()
  const isMeantElsewhere = isForText || (opens === 'from a menu' && target.closest(CARD) !== null)
  const isSoon = opens && first?.key === key && timeStamp - first.timeStamp < SECOND_KEY_MS
  const isHeld = repeat && isPressing(event) && target !== first?.target
  return ((isSoon && isMeantElsewhere) || isHeld) && drop(event)
}

export const CARD = `[${BOARD_ITEM_ID_ATTR}]`

// For a key that whatever has the focus has no use for.
function isStray(event: KeyboardEvent): boolean {
  const focused = document.activeElement
  const { editorMinimized } = useEditorStore.getState()
  // Above the board no command is meant for the text beside it.
  const isForBoard = editorMinimized && (hasMod(event) || !wasWriting())
  if (event.defaultPrevented || isAnyModalOpen() || isForBoard) return false
  if (KEYS_LEFT_TO_FOCUS.test(event.key)) return false
  return isOnRow() || isPressedButton(focused) || isFromNowhere(event) || isForPageAround(event)
}

const isOnRow = () => document.activeElement?.matches(`[${OWN_KEYS_ATTR}]`) === true

// Who selects all from nowhere means what he reads.
const isFromNowhere = (event: KeyboardEvent) =>
  document.activeElement === document.body && !(hasMod(event) && event.code === 'KeyA')

// A drawing or page that is only shown in the page has no use for letters, nor for what is pasted. The
// page's caret stands right behind it.
function isForPageAround(event: KeyboardEvent): boolean {
  const shown = document.activeElement?.closest('.note-diagram-embed, .note-page-embed')
  const writes = (writesText(event) && event.key !== ' ') || isPasteKey(event)
  return Boolean(shown) && !isInText() && writes
}

// Held down, the key takes back that alone, and no words after it.
let isTakenBack = false

export function takeBackNewest(event: KeyboardEvent): boolean {
  if (!isUndoKey(event)) return false
  if (!event.repeat) {
    const undo = isAnyModalOpen() ? null : newestUndo()
    isTakenBack = undo !== null
    undo?.()
  }
  return isTakenBack && drop(event)
}

// Writing is a thing done, also what a menu pastes or corrects. What is typed into a dialog is none yet.
export function passUndoByWriting(event: Event): void {
  if (event instanceof InputEvent && !isAnyModalOpen()) passUndo()
}

// The row has its keys back from that, or is gone. The browser would undo in the text that has the selection.
export function dropUndoOfRow(event: KeyboardEvent): boolean {
  if (!isUndoKey(event) || !isStray(event) || !(isOnRow() || isFromNowhere(event))) return false
  const [pressed] = press?.isLeft ? [] : (press?.path ?? [])
  if (document.activeElement?.contains(pressed as Node)) return false
  event.preventDefault()
  return true
}

export function goOnInPage(event: KeyboardEvent): void {
  if (!isStray(event)) return
  // Whoever has come to a row by keys stays there: at the last one an arrow leads nowhere, and what he
  // wants back is no word of the page. Only to find something he means that.
  if (isOnRow() && isFocusByKey && !(hasMod(event) && event.code === 'KeyF')) return
  const focused = document.activeElement
  // Whoever has given a name there doesn't mean what was selected before.
  if (!holdAwaitedKeys()) goOnWriting(isOnRow() && writesText(event) ? 'caret' : undefined)
  const next = document.activeElement
  if (!next || next === focused) return
  const held = pressOf(event)
  if (writesText(event)) {
    // A button would keep a space for itself.
    event.preventDefault()
    pressHeldKey({ kind: 'key', press: held, text: event.key })
  } else if (!next.dispatchEvent(pressAgain(held))) {
    // Otherwise the browser goes on with the key where the focus is by now.
    event.preventDefault()
  }
}

export function selectAllInText(event: KeyboardEvent): void {
  const { altKey, code, defaultPrevented, shiftKey, target } = event
  const isOurs = hasMod(event) && !altKey && !shiftKey && code === 'KeyA'
  const isInField =
    target instanceof HTMLElement && (target.isContentEditable || target.matches('input, textarea'))
  if (!isOurs || isInField || defaultPrevented) return
  event.preventDefault()
  const selection = getSelection()
  const text = selection?.anchorNode?.parentElement?.closest('.select-text, .note-doc')
  if (text && !isLedAwayFrom(text)) selection?.selectAllChildren(text)
}

// The browser has one history of typing for the whole window. Where the focus has nothing to undo,
// it would take words from a page behind the board, a dialog or another field, and not give them
// back.
export function keepUndoInSight(event: InputEvent): boolean {
  if (event.inputType !== 'historyUndo' && event.inputType !== 'historyRedo') return false
  const focused = document.activeElement
  const target = event.target as Element
  if (target.contains(focused)) return false
  const isInSight = !target.closest('[inert]') && !isAnyModalOpen() && !isLedAwayFrom(target)
  const isFree = !focused?.matches('input, textarea, [contenteditable]')
  return !(isInSight && isFree) && drop(event)
}
