// React also writes what is typed in a field of several lines into the element itself, and there the
// browser ends what one undo takes back: after every letter. Here it ends before each word, and
// between writing and erasing.
export function undoFieldsByWords(): void {
  let former = ''
  const onInput = ({ target, data, inputType }: InputEvent) => {
    if (!(target instanceof HTMLTextAreaElement)) return
    const isBlank = inputType === 'insertText' && data?.trim() === ''
    const kind = isBlank ? 'blank' : inputType
    const goesOn = kind === former || (isBlank && former === 'insertText')
    former = kind
    if (!goesOn) {
      Reflect.deleteProperty(target, 'defaultValue')
      target.defaultValue = target.value
    }
    const written = { get: () => target.value, set() {} }
    Object.defineProperty(target, 'defaultValue', { ...written, configurable: true })
  }
  document.addEventListener('beforeinput', onInput, true)
}
