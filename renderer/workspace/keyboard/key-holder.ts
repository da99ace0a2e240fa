// A key that was pressed before the page it belongs to could take it.
export type HeldKey =
  // `text` is what it writes. Without a press it comes from an input method.
  | { kind: 'key'; press: KeyboardEventInit | null; text: string }
  | { kind: 'paste'; content: DataTransfer }

export interface KeyHolder {
  // Takes the focus. An input method needs something to write into.
  begin(): void
  // At once, or when the word that is being composed is finished.
  afterComposition(run: () => void): void
}

export function createKeyHolder(hold: (key: HeldKey) => void, giveUp: () => void): KeyHolder {
  const field = document.createElement('textarea')
  field.style.cssText = 'position: fixed; top: 50%; left: 50%; width: 1px; height: 1px; opacity: 0'
  field.tabIndex = -1
  field.dataset.heldKeys = ''

  let lastPress: KeyboardEventInit | null = null
  let isComposing = false
  let waiting: (() => void)[] = []

  field.addEventListener('blur', () => {
    // With its whole window it loses the focus only for a while.
    if (field !== document.activeElement) field.remove()
  })
  field.addEventListener('keydown', event => {
    // The keys of the whole window wait for their turn too.
    event.stopPropagation()
    lastPress = null
    if (event.isComposing || MODIFIERS.has(event.key) || isPasteKey(event)) return
    if (event.key === 'Escape') {
      event.preventDefault()
      giveUp()
    } else if (writesText(event) || UNFINISHED.has(event.key)) {
      // What it writes is known a moment later.
      lastPress = pressOf(event)
    } else {
      event.preventDefault()
      hold({ kind: 'key', press: pressOf(event), text: '' })
    }
  })
  field.addEventListener('beforeinput', event => {
    if (!event.cancelable) return
    event.preventDefault()
    if (event.data) hold({ kind: 'key', press: lastPress, text: event.data })
    lastPress = null
  })
  field.addEventListener('paste', event => holdPaste(event, hold))
  field.addEventListener('compositionstart', () => {
    isComposing = true
  })
  field.addEventListener('compositionend', ({ data }) => {
    isComposing = false
    if (data) hold({ kind: 'key', press: null, text: data })
    field.value = ''
    const runs = waiting
    waiting = []
    for (const run of runs) run()
  })

  return {
    begin() {
      // Moved, it would lose the focus and leave the page on its way.
      if (!field.isConnected) document.body.append(field)
      field.focus({ preventScroll: true })
    },
    afterComposition(run) {
      if (isComposing) waiting.push(run)
      else run()
    },
  }
}

export function isHoldingKeys(): boolean {
  return document.activeElement?.matches('[data-held-keys]') === true
}

export function holdPaste(event: ClipboardEvent, hold: (key: HeldKey) => void): void {
  event.preventDefault()
  event.stopImmediatePropagation()
  if (event.clipboardData) hold({ kind: 'paste', content: copyOf(event.clipboardData) })
}

// As if it were pressed now, where the focus is.
export function pressHeldKey(key: HeldKey): void {
  const target = document.activeElement ?? document.body
  const common = { bubbles: true, cancelable: true, composed: true }
  if (key.kind === 'paste') {
    target.dispatchEvent(new ClipboardEvent('paste', { ...common, clipboardData: key.content }))
    return
  }
  const { press, text } = key
  if (press && !target.dispatchEvent(pressAgain(press))) return
  if (!text) {
    if (press) actAsBrowser(press)
    return
  }
  const input = { ...common, inputType: 'insertText', data: text }
  if (target.dispatchEvent(new InputEvent('beforeinput', input))) {
    document.execCommand('insertText', false, text)
  }
}

export function writesText(event: KeyboardEvent): boolean {
  const isCommand = (event.ctrlKey || event.metaKey) && !event.getModifierState('AltGraph')
  return !isCommand && [...event.key].length === 1
}

export function pressAgain(press: KeyboardEventInit): KeyboardEvent {
  return new KeyboardEvent('keydown', { ...press, bubbles: true, cancelable: true, composed: true })
}

export function pressOf(event: KeyboardEvent): KeyboardEventInit {
  const { key, code, keyCode, location, repeat, ctrlKey, metaKey, altKey, shiftKey } = event
  return { key, code, keyCode, location, repeat, ctrlKey, metaKey, altKey, shiftKey }
}

// What editors leave to the browser, which does it for real keys only.
function actAsBrowser({ key = '', ctrlKey, metaKey, shiftKey }: KeyboardEventInit): void {
  const selection = getSelection()
  const isWide = Boolean(ctrlKey || metaKey)
  const [direction, ...units] = MOVES[key] ?? []
  if (direction) selection?.modify(shiftKey ? 'extend' : 'move', direction, units[Number(isWide)])
  if (key !== 'Backspace' && key !== 'Delete') return
  const isForward = key === 'Delete'
  if (isWide && selection?.isCollapsed) {
    selection.modify('extend', isForward ? 'forward' : 'backward', 'word')
  }
  document.execCommand(isForward ? 'forwardDelete' : 'delete')
}

// The direction, how far, and how far with Ctrl.
const MOVES: Partial<Record<string, [string, string, string]>> = {
  ArrowLeft: ['left', 'character', 'word'],
  ArrowRight: ['right', 'character', 'word'],
  ArrowUp: ['backward', 'line', 'paragraph'],
  ArrowDown: ['forward', 'line', 'paragraph'],
  Home: ['backward', 'lineboundary', 'documentboundary'],
  End: ['forward', 'lineboundary', 'documentboundary'],
}

// Never passed on to a page. Delete asks a row for something else.
export const KEYS_LEFT_TO_FOCUS =
  /^(Tab|Escape|Delete|ContextMenu|F\d+|Shift|Control|Alt|AltGraph|Meta|CapsLock)$/

const MODIFIERS: ReadonlySet<string> = new Set([
  'Shift',
  'Control',
  'Alt',
  'AltGraph',
  'Meta',
  'CapsLock',
])

// An accent that waits for its letter, and the keys of an input method.
const UNFINISHED: ReadonlySet<string> = new Set(['Dead', 'Process', 'Unidentified'])

// The browser answers it with an event that has the content.
export function isPasteKey(event: KeyboardEvent): boolean {
  return (event.ctrlKey || event.metaKey) && !event.altKey && event.code === 'KeyV'
}

// The browser empties the first one when its event is over.
function copyOf(content: DataTransfer): DataTransfer {
  const copy = new DataTransfer()
  for (const type of content.types) {
    if (type !== 'Files') copy.setData(type, content.getData(type))
  }
  for (const file of content.files) copy.items.add(file)
  return copy
}
