// React also writes what is typed in a field of several lines into the element itself, and there the
// browser ends what one undo takes back: after every letter. It gets to do so after a word.
export function undoFieldsByWords(): void {
  const onInput = ({ target, data }: InputEvent) => {
    if (!(target instanceof HTMLTextAreaElement)) return
    if (data === null || /\s/.test(data)) {
      Reflect.deleteProperty(target, 'defaultValue')
      return
    }
    const written = { get: () => target.value, set() {} }
    Object.defineProperty(target, 'defaultValue', { ...written, configurable: true })
  }
  document.addEventListener('beforeinput', onInput, true)
}
