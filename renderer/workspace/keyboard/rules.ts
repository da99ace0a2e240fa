import { runFirstHotkey, runHotkey } from '../../shell'
import { followFocus } from '../../ui'
import { holdKeyOfDialog, holdPasteOfDialog } from './dialog-keys'
import * as keys from './key-rules'
import * as known from './known'
import * as presses from './press-rules'

// Who has a key or a press: of each list, from top to bottom, the first rule that answers true. What belongs
// to one menu or dialog stands there. What the rules go by is noted in between: those above it still ask what
// was before.
export function followKeysAndPresses(): () => void {
  const listening = new AbortController()
  function listen<Type extends keyof WindowEventMap>(
    type: Type,
    rules: readonly ((event: WindowEventMap[Type]) => unknown)[],
    capture = true,
  ) {
    const follow = (event: WindowEventMap[Type]) => void rules.some(rule => rule(event) === true)
    window.addEventListener(type, follow, { capture, signal: listening.signal })
  }

  const beforeFocused = [
    keys.nameByLetter,
    // Without a mouse there is no other way out of a text than Tab, right after an Escape.
    keys.leadOutOfText,
    // Whoever opens a page by two presses of a key, or holds it down, writes no line or blank into it.
    keys.dropSecond,
    known.noteKey,
    // Keys of the window that a drawing or a text would take for its own.
    runFirstHotkey,
    // Whoever closes a dialog types on behind it.
    holdKeyOfDialog,
    // Whoever takes something back means what he did last, wherever the keyboard is by now. When that was
    // writing, the text has the key.
    keys.takeBackNewest,
  ]
  const leftByFocused = [
    runHotkey,
    // Who has just named, moved or deleted a folder or project means no word of the page.
    keys.dropUndoOfRow,
    // Whoever types on after a press means the page.
    keys.goOnInPage,
    // Who selects all outside a field means the text that he reads, and not all that the window says.
    keys.selectAllInText,
  ]
  listen('keydown', beforeFocused)
  listen('keydown', leftByFocused, false)
  listen('paste', [holdPasteOfDialog])
  // Whoever takes a step back loses no word that he doesn't see.
  listen('beforeinput', [keys.keepUndoInSight])
  listen('input', [keys.passUndoByWriting])

  // Many people press twice. What closed a dialog or menu, or opened a page, gets the second press too.
  listen('pointerdown', [known.notePointer, presses.dropSecondPointer, known.noteText])
  // Whoever presses something while he writes goes on writing.
  listen('mousedown', [
    presses.dropSideButton,
    presses.dropSecond,
    known.notePress,
    presses.keepWriting,
  ])
  listen('mouseup', [presses.dropSecond])
  listen('click', [
    // What is pressed often ends the typing in a field, and moves by what goes or comes with that.
    presses.giveToWhatMoved,
    presses.dropSecond,
    known.notePress,
    presses.keepWritingByLabel,
  ])
  listen('dblclick', [presses.dropSecond])
  // A mouse can have two buttons at its side, for back and forward.
  listen('auxclick', [presses.goBySideButton], false)
  // A finger comes and presses at once, and means what it saw there.
  listen('mousemove', [presses.giveToWhatWasSeen])
  listen('pointerup', [known.noteRelease])
  listen('pointercancel', [known.noteRelease])
  const stopFocus = followFocus()
  listen('focusin', [known.noteFocus], false)
  return () => {
    listening.abort()
    stopFocus()
  }
}
