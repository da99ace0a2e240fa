// People type as soon as they see the window: the password of a locked store, or on in the page that
// they left. Until the page can take the letters they wait here, and are written nowhere.

// Answers how to take them, once. From then on the page hears its keys itself.
export function holdFirstLetters(): () => string {
  let letters = ''
  const stop = () => window.removeEventListener('keydown', hold, true)
  function hold(event: KeyboardEvent) {
    const { key } = event
    if (!event.isTrusted || MODIFIERS.has(key)) return
    const focused = document.activeElement
    const isFree = !focused || focused === document.body
    const isCommand = event.ctrlKey || event.metaKey || event.altKey
    const isText = !isCommand || event.getModifierState('AltGraph')
    if (isFree && key === 'Backspace') letters = [...letters].slice(0, -1).join('')
    else if (isFree && key === 'Enter') letters += '\n'
    else if (isFree && isText && [...key].length === 1) letters += key
    // The user turns to something else.
    else return stop()
    event.preventDefault()
    event.stopImmediatePropagation()
  }
  window.addEventListener('keydown', hold, true)
  return () => {
    stop()
    const held = letters
    letters = ''
    return held
  }
}

const MODIFIERS = new Set(['Shift', 'Control', 'Alt', 'AltGraph', 'Meta', 'CapsLock'])
