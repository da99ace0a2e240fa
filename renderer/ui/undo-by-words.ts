// React also writes what is typed in a field of several lines into the element itself, and there the
// browser ends what one undo takes back: after every letter. Here it ends before each word, and
// between writing and erasing. In a field of one line it would never end: all words would go at once.
export function undoFieldsByWords(): void {
  let former = ''
  const onInput = ({ target, data, inputType, isComposing }: InputEvent) => {
    const isOneLine = target instanceof HTMLInputElement
    if (!isOneLine && !(target instanceof HTMLTextAreaElement)) return
    const isBlank = inputType === 'insertText' && data?.trim() === ''
    const kind = isBlank ? 'blank' : inputType
    const goesOn = kind === former || (isBlank && former === 'insertText')
    former = kind
    if (isOneLine) {
      if (!goesOn && !isComposing) endStep(target)
      return
    }
    if (!goesOn) {
      Reflect.deleteProperty(target, 'defaultValue')
      target.defaultValue = target.value
    }
    const written = { get: () => target.value, set() {} }
    Object.defineProperty(target, 'defaultValue', { ...written, configurable: true })
  }
  document.addEventListener('beforeinput', onInput, true)
}

// The browser ends it where the caret goes elsewhere.
function endStep(field: HTMLInputElement): void {
  const { selectionStart: start, selectionEnd: end, selectionDirection } = field
  // Of a number, say, it tells no caret.
  if (start === null) return
  const beside = start > 0 ? start - 1 : 1
  field.setSelectionRange(beside, beside)
  field.setSelectionRange(start, end, selectionDirection ?? 'none')
}
