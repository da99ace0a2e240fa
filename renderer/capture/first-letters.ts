// The window for a quick note takes a moment to come, and people don't wait for it. What they type
// meanwhile in the page that asked for it is handed over from page to page, and written nowhere.
// When it doesn't come, as on a full disk, the letters stand where they were typed.

type Message = 'has-letters' | 'wants-letters' | { letters: string }

const NAME = 'zelkora-first-letters'

let letters = ''
let way: BroadcastChannel | null = null

// `opens` resolves when the window is there.
export async function catchLettersWhile(opens: () => Promise<unknown>): Promise<void> {
  way ??= openWay(message => {
    if (message === 'wants-letters') handOver()
  })
  window.addEventListener('keydown', take, true)
  const patience = setTimeout(giveBack, LONGEST_OPENING_MS)
  try {
    await opens()
    // The keyboard follows it, unless it had it before or the system keeps it here.
    if (document.hasFocus()) await focusLost()
  } catch (error) {
    giveBack()
    throw error
  } finally {
    clearTimeout(patience)
    window.removeEventListener('keydown', take, true)
    if (letters !== '') way.postMessage('has-letters' satisfies Message)
  }
}

// In the window for the note. Each letter comes once.
export function receiveLetters(add: (letters: string) => void): () => void {
  const from = openWay(message => {
    if (message === 'has-letters') ask()
    else if (typeof message === 'object') add(message.letters)
  })
  const ask = () => from.postMessage('wants-letters' satisfies Message)
  ask()
  return () => from.close()
}

function openWay(hear: (message: Message) => void): BroadcastChannel {
  const opened = new BroadcastChannel(NAME)
  opened.onmessage = ({ data }) => hear(data)
  return opened
}

function handOver(): void {
  if (letters === '') return
  way?.postMessage({ letters } satisfies Message)
  letters = ''
}

function giveBack(): void {
  window.removeEventListener('keydown', take, true)
  // Where nothing can be written they wait for the next window.
  if (letters !== '' && document.execCommand('insertText', false, letters)) letters = ''
}

function take(event: KeyboardEvent): void {
  const { key } = event
  const isCommand = event.ctrlKey || event.metaKey || event.altKey
  if (isCommand && !event.getModifierState('AltGraph')) return
  if (key === 'Backspace') letters = [...letters].slice(0, -1).join('')
  else if (key === 'Enter') letters += '\n'
  else if ([...key].length === 1) letters += key
  else return
  event.preventDefault()
  event.stopImmediatePropagation()
}

function focusLost(): Promise<void> {
  return new Promise(resolve => {
    window.addEventListener('blur', () => resolve(), { once: true })
    setTimeout(resolve, LONGEST_WAIT_MS)
  })
}

const LONGEST_OPENING_MS = 10_000
const LONGEST_WAIT_MS = 500
