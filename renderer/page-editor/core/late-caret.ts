import type { EditorView } from 'prosemirror-view'

// What the view does itself once the browser tells it of a change. Not among its types.
interface Told {
  domObserver: {
    flush(): void
    pendingRecords(): readonly unknown[]
    currentSelection: { clear(): void }
    setCurSelection(): void
    stop(): void
    start(): void
  }
  input: { lastFocus: number }
}

// The browser tells a moment later that it has moved the caret. While the window is busy the
// next key comes first, and would delete or split where the caret stood before.
export function readLateCaret(view: EditorView): void {
  const { domObserver, input } = view as EditorView & Told
  if (!view.composing) domObserver.flush()
  // Soon after the focus a caret at the very start counts as the browser's and is put back. Once
  // a key was pressed, it is the user's.
  input.lastFocus = 0
  leaveTickBox()
}

// A text from elsewhere can come first, too, and would put the caret back there. Letters that the
// view hasn't read yet wait: its owner would take them for an answer to that text.
export function readCaretAlone(view: EditorView): void {
  const { domObserver } = view as EditorView & Told
  if (!view.composing && domObserver.pendingRecords().length === 0) domObserver.flush()
}

// While others have the keyboard, a search or a title leads the caret of the page elsewhere. Whoever then
// presses just where he wrote before would not be heard: the view takes it for the place that it knows.
export function forgetCaret(view: EditorView): void {
  const { domObserver } = view as EditorView & Told
  domObserver.currentSelection.clear()
}

// The browser's caret goes there, and the view keeps what it has selected.
export function leadCaretAlone(view: EditorView, to: number): void {
  const { domObserver } = view as EditorView & Told
  const { node, offset } = view.domAtPos(to)
  getSelection()?.collapse(node, offset)
  domObserver.setCurSelection()
}

// Where an empty line isn't a block, as beside the button in a header, the browser loses the composition
// after the first letter, and that letter stays.
export function composeInBlock(view: EditorView): void {
  const { domObserver } = view as EditorView & Told
  const line = view.domAtPos(view.state.selection.head).node
  if (!(line instanceof Element) || line.textContent) return
  const mark = (isComposed: boolean) => {
    domObserver.stop()
    line.classList.toggle('note-composed-line', isComposed)
    domObserver.start()
  }
  mark(true)
  view.dom.addEventListener('compositionend', () => mark(false), { once: true })
}

// The browser counts where the first letter will stand before it tells of the word. When a line is made for
// that, its caret comes to the one above, and the composition would be lost.
export function leadCaretIntoWord(view: EditorView, pos: number): void {
  const line = view.domAtPos(pos).node
  const selection = getSelection()
  if (!(line instanceof Element) || line.contains(selection?.focusNode ?? line)) return
  selection?.selectAllChildren(line)
  selection?.collapseToEnd()
}

// Before the box of a task there is a place for the browser's caret too. The editor takes it for
// the beginning of the text, but what is written there is lost.
function leaveTickBox(): void {
  const selection = getSelection()
  const item = selection?.isCollapsed ? selection.anchorNode : null
  if (item instanceof Element && item.matches('.note-checklist > li') && item.lastChild) {
    selection?.collapse(item.lastChild, 0)
  }
}
