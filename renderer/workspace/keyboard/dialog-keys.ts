import { isAnyModalOpen } from '../../ui'
import { writeAwaitedKeys, writeKeys } from './awaited-page'
import {
  type HeldKey,
  holdPaste,
  isPasteKey,
  KEYS_LEFT_TO_FOCUS,
  pressOf,
  writesText,
} from './key-holder'

// Whoever closes a dialog types on behind it, also while it still saves. Answers how to write the
// keys where the focus is by then.
export function holdKeysOfDialog(): () => Promise<void> {
  const keys: HeldKey[] = []
  let written: Promise<void> | null = null
  let tellEnd = (_written: Promise<void>) => {}
  const hasEnded = new Promise<void>(resolve => {
    tellEnd = resolve
  })
  dialogsEnd = dialogsEnd.then(() => hasEnded)

  function hold(key: HeldKey) {
    keys.push(key)
    // Escape has closed it before it was done.
    if (!isAnyModalOpen()) void end()
  }
  function press(event: KeyboardEvent) {
    // Others are held ones that a page gets now.
    if (!event.isTrusted || event.isComposing || KEYS_LEFT_TO_FOCUS.test(event.key)) return
    event.stopImmediatePropagation()
    if (isPasteKey(event)) return
    event.preventDefault()
    // The one that closed the dialog may still be down.
    if (event.repeat) return
    hold({ kind: 'key', press: pressOf(event), text: writesText(event) ? event.key : '' })
  }
  function paste(event: ClipboardEvent) {
    if (event.isTrusted) holdPaste(event, hold)
  }
  function end(): Promise<void> {
    window.removeEventListener('keydown', press, true)
    window.removeEventListener('paste', paste, true)
    written ??= writeKeys(keys)
    tellEnd(written)
    return written
  }
  window.addEventListener('keydown', press, true)
  window.addEventListener('paste', paste, true)
  return end
}

// What was typed behind dialogs is written by then.
let dialogsEnd = Promise.resolve()

// Before the program ends.
export async function writeHeldKeys(): Promise<void> {
  await dialogsEnd
  await writeAwaitedKeys()
}
