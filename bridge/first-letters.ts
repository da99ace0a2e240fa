// People type as soon as they see the window: the password of a locked store, or on in the page that
// they left. Until the page can take the letters they wait here, and are written nowhere.

// Answers how to take them, once. From then on the page hears its keys itself.
export function holdFirstLetters(): () => string {
  let letters = ''
  let typedAt = Number.NEGATIVE_INFINITY
  const stop = () => {
    window.removeEventListener('keydown', holdBefore, true)
    window.removeEventListener('keydown', holdAfter)
    window.removeEventListener('paste', holdPaste, true)
  }
  // Behind the greeting the program hears them first: a dialog that was asked for there, and is on its way.
  function holdBefore(event: KeyboardEvent) {
    if (!isGreeted()) hold(event)
  }
  function holdAfter(event: KeyboardEvent) {
    if (isGreeted()) hold(event)
  }
  function hold(event: KeyboardEvent) {
    const { key } = event
    if (!event.isTrusted || MODIFIERS.has(key)) return
    if (key === 'Tab') typedAt = Number.NEGATIVE_INFINITY
    const pauseMs = event.timeStamp - typedAt
    // After a word a blank belongs to the text, however late it comes.
    const isPress =
      (key === ' ' && pauseMs === Infinity) || (key === 'Enter' && pauseMs > TYPING_MS)
    const isFree = isNobodyFocused() || (isGreeted() && !isPress)
    // What it brings comes with an event of its own.
    if (isFree && isPaste(event)) return
    // It may close something that is there already. Where nobody writes, it ends nothing else.
    if (key === 'Escape' && isNobodyFocused()) return
    const isCommand = event.ctrlKey || event.metaKey || event.altKey
    const isText = !isCommand || event.getModifierState('AltGraph')
    // In a new page there is nothing more to delete.
    if (isFree && key === 'Backspace') letters = letters.replace(/[^\f]$/u, '')
    else if (isFree && key === 'Enter') letters += '\n'
    else if (isFree && isText && [...key].length === 1) letters += key
    else if (isFree && asksForPage(event)) letters += isGreeted() ? '' : '\f'
    // Behind the greeting, the user comes back from whatever he turns to.
    else if (isGreetingOpen()) return
    else if (!isFree || isCommand || !WRITES_ON.test(key)) return stop()
    typedAt = event.timeStamp
    event.preventDefault()
    event.stopImmediatePropagation()
  }
  function holdPaste(event: ClipboardEvent) {
    const text = event.clipboardData?.getData('text/plain') ?? ''
    const isFree = isNobodyFocused() || isGreeted()
    if (!event.isTrusted || !isFree || text.length > MOST_PASTED) return
    letters += text.replaceAll(/[\r\f]/g, '')
    event.preventDefault()
    event.stopImmediatePropagation()
  }
  window.addEventListener('keydown', holdBefore, true)
  window.addEventListener('keydown', holdAfter)
  window.addEventListener('paste', holdPaste, true)
  return () => {
    stop()
    const held = letters
    letters = ''
    return held
  }
}

function isNobodyFocused(): boolean {
  const focused = document.activeElement
  return !focused || focused === document.body
}

// The first start greets its user, and a button there takes the keyboard, or one behind it by Tab. They have no
// use for letters, and who is typing presses none by a blank: all of it is for the first page, which follows.
function isGreeted(): boolean {
  const isOnButton = document.activeElement?.matches(
    `${GREETING} button, button:focus-visible:not([role], [aria-modal] *)`,
  )
  return isOnButton === true && isGreetingOpen()
}

const GREETING = '[role=dialog]:not([aria-modal])'

const isGreetingOpen = () => document.querySelector(GREETING) !== null

function isPaste({ altKey, code, ctrlKey, metaKey }: KeyboardEvent): boolean {
  return (ctrlKey || metaKey) && !altKey && code === 'KeyV'
}

// What follows is for that page. Once the program has drawn itself it hears the key, except behind the
// greeting, which a page follows anyway.
function asksForPage({ altKey, code, ctrlKey, metaKey, shiftKey }: KeyboardEvent): boolean {
  const isKey = (ctrlKey || metaKey) && !altKey && !shiftKey && code === 'KeyN'
  return isKey && (isGreeted() || !document.querySelector('#root > *'))
}

// The page gets all of it letter by letter.
const MOST_PASTED = 1000

// Whoever presses these goes on writing: an accent that waits for its letter, the keys of an input
// method, and those that move a caret which isn't there yet.
const WRITES_ON = /^(Dead|Process|Unidentified|Arrow.*|Home|End|Delete)$/

const TYPING_MS = 700

const MODIFIERS = new Set(['Shift', 'Control', 'Alt', 'AltGraph', 'Meta', 'CapsLock'])
