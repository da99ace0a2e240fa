import { useAppStore } from '../../shell'
import { focusHeir, giveFocusBack, isAnyModalOpen } from '../../ui'
import { useEditorStore } from '../editor-store'
import { offerKeyboardInFront, writeAwaitedKeys, writeKeys } from './awaited-page'
import {
  type HeldKey,
  holdPaste,
  isPasteKey,
  KEYS_LEFT_TO_FOCUS,
  pressOf,
  writesText,
} from './key-holder'
import { leaveKeyboard } from './place'

// Whoever closes a dialog types on behind it, also while it still saves. Answers how to write the
// keys where the focus is by then.
export function holdKeysOfDialog(
  isForDialog?: (event: KeyboardEvent) => boolean,
  // Escape has closed it before it was done.
  isLeft = () => !isAnyModalOpen(),
): () => Promise<void> {
  const keys: HeldKey[] = []
  let written: Promise<void> | null = null
  let tellEnd = (_written: Promise<void>) => {}
  const hasEnded = new Promise<void>(resolve => {
    tellEnd = resolve
  })
  // A question can stand there for hours: the program ends without an answer.
  const isQuestion = isForDialog !== undefined
  if (!isQuestion) dialogsEnd = dialogsEnd.then(() => hasEnded)

  function hold(key: HeldKey) {
    keys.push(key)
    if (isLeft()) void end()
  }
  function press(event: KeyboardEvent): boolean {
    // Others are held ones that a page gets now.
    if (!event.isTrusted || event.isComposing) return false
    if (isForDialog?.(event) || KEYS_LEFT_TO_FOCUS.test(event.key)) return false
    event.stopImmediatePropagation()
    if (isPasteKey(event)) return true
    event.preventDefault()
    // The one that closed the dialog may still be down.
    if (event.repeat) return true
    hold({ kind: 'key', press: pressOf(event), text: writesText(event) ? event.key : '' })
    return true
  }
  function end(): Promise<void> {
    holders.delete(holder)
    written ??= writeKeys(keys)
    tellEnd(written)
    return written
  }
  const holder = { press, hold, keys, isQuestion }
  holders.add(holder)
  return end
}

// The first of them has the keys.
const holders = new Set<Holder>()

interface Holder {
  keys: HeldKey[]
  isQuestion: boolean
  press(event: KeyboardEvent): boolean
  hold(key: HeldKey): void
}

// None while a password is asked for: a locked store lies over all dialogs.
const holdersInSight = () => (useAppStore.getState().storageLocked ? [] : [...holders])

export function holdKeyOfDialog(event: KeyboardEvent): boolean {
  return holdersInSight().some(({ press }) => press(event))
}

export function holdPasteOfDialog(event: ClipboardEvent): void {
  const [holder] = holdersInSight()
  if (holder && event.isTrusted) holdPaste(event, holder.hold)
}

// A menu is closed at once, and what was chosen there comes later. Its button has had its use by then: a
// blank would open it again.
export function holdKeysOfMenu(): () => Promise<void> {
  const write = holdKeysOfDialog(undefined, () => false)
  return () => {
    const { activeTabId, editorMinimized } = useEditorStore.getState()
    const isOnButton = document.activeElement?.matches('button[aria-expanded]')
    if (isOnButton && activeTabId && !editorMinimized) {
      leaveKeyboard()
      offerKeyboardInFront()
    }
    return write()
  }
}

// A question that comes by itself meets somebody who types. His letters go on in the text, and no blank
// among them answers it: only once he has stopped, or gone to a button.
export function holdKeysOfQuestion(): () => Promise<void> {
  let typedAt = performance.now()
  return holdKeysOfDialog(event => {
    const { key, timeStamp } = event
    if (key === 'Tab') typedAt = Number.NEGATIVE_INFINITY
    const isTyping = timeStamp - typedAt < TYPING_MS
    const isTyped = /^(?: |Enter|Backspace)$/.test(key) ? isTyping : writesText(event)
    if (isTyped) typedAt = timeStamp
    return !isTyped && document.activeElement?.matches(ANSWERING) === true
  })
}

// Who has pressed into its text selects or scrolls that, and not the page behind it. Once it is answered
// its buttons are off.
const ANSWERING = 'button, [role=dialog]:has(button:enabled)'

const TYPING_MS = 700

// What was typed behind dialogs is written by then.
let dialogsEnd = Promise.resolve()

// Before the program ends.
export async function writeHeldKeys(): Promise<void> {
  await writeBehindQuestion()
  await dialogsEnd
  await writeAwaitedKeys()
}

// It may still be answered after a lock, or never.
async function writeBehindQuestion(): Promise<void> {
  const focused = document.activeElement
  const dialog = focused?.closest('[role=dialog]')
  if (!dialog) return
  const keys = [...holders].flatMap(({ isQuestion, keys }) => (isQuestion ? keys.splice(0) : []))
  if (keys.length === 0) return
  focusHeir(dialog)
  await writeKeys(keys)
  giveFocusBack(focused)
}
