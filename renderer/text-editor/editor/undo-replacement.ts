import type { Command, EditorView } from '@codemirror/view'

// After a replacement the key that undoes means it. The browser would take back letters in the fields
// of the search. Answers how to run what may replace.
export function undoReplacementFrom(
  panel: HTMLElement,
  getView: () => EditorView | null | undefined,
): (command: Command) => Command {
  let isNewest = false
  panel.addEventListener('input', () => {
    isNewest = false
  })
  panel.addEventListener('keydown', event => {
    const view = getView()
    if (!isNewest || !view || !isUndoKeyDown(event)) return
    isNewest = false
    event.preventDefault()
    view.focus()
    // A block of code has its undo from the page around it.
    view.contentDOM.dispatchEvent(new KeyboardEvent('keydown', event))
  })
  return command => view => {
    const { doc } = view.state
    const isDone = command(view)
    isNewest ||= view.state.doc !== doc
    return isDone
  }
}

export function isUndoKeyDown({ ctrlKey, metaKey, altKey, shiftKey, code }: KeyboardEvent) {
  return (ctrlKey || metaKey) && !altKey && !shiftKey && code === 'KeyZ'
}
