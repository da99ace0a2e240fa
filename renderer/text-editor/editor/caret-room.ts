import { type Extension, Prec } from '@codemirror/state'
import { EditorView, ViewPlugin, type ViewUpdate } from '@codemirror/view'

// With each letter the editor makes sure that the caret is in sight: it asks everything around it
// up to the window, and measures its lines a second time. Where there is room around the caret,
// the next letters can't leave it.

const LETTERS = 16
// What the editor itself keeps free around the caret.
const MARGIN_PX = 5

class CaretRoom {
  // How many more letters stay in sight for certain.
  private letters = 0
  private isTyping = false

  constructor(private readonly view: EditorView) {}

  // Answers whether the letter is written.
  take(from: number, to: number, text: string): boolean {
    const { view } = this
    const { readOnly, selection } = view.state
    const isPlain =
      /^[^\n]$/.test(text) &&
      from === to &&
      selection.ranges.length === 1 &&
      selection.main.empty &&
      selection.main.head === from
    if (!isPlain || readOnly || view.composing) return false
    if (this.letters === 0) {
      view.requestMeasure({ key: this, read: () => this.measure() })
      return false
    }
    this.letters -= 1
    this.isTyping = true
    try {
      const changes = { from, insert: text }
      view.dispatch({ changes, selection: { anchor: from + 1 }, userEvent: 'input.type' })
    } finally {
      this.isTyping = false
    }
    return true
  }

  update({ docChanged, selectionSet, geometryChanged, focusChanged }: ViewUpdate): void {
    if (!this.isTyping && (docChanged || selectionSet || geometryChanged || focusChanged)) {
      this.forget()
    }
  }

  forget(): void {
    this.letters = 0
  }

  private measure(): void {
    const { view } = this
    const caret = view.coordsAtPos(view.state.selection.main.head)
    if (!caret) return
    const box = view.scrollDOM.getBoundingClientRect()
    const page = view.dom.closest('.note-doc-desk')?.getBoundingClientRect() ?? box
    const top = Math.max(box.top, page.top)
    const bottom = Math.min(box.bottom, page.bottom)
    // Some letters are twice as wide as the others. They lead into the next line at most.
    const width = LETTERS * 2 * view.defaultCharacterWidth + MARGIN_PX
    const isWideEnough = (view.lineWrapping ? box.left : caret.right) + width < box.right
    const lowest = caret.bottom + view.defaultLineHeight + MARGIN_PX
    if (isWideEnough && caret.top >= top && lowest < bottom) this.letters = LETTERS
  }
}

export function caretRoom(): Extension {
  const room = ViewPlugin.fromClass(CaretRoom, {
    eventObservers: {
      // Also of what lies around the editor.
      scroll() {
        this.forget()
      },
    },
  })
  const takeLetter: Parameters<typeof EditorView.inputHandler.of>[0] = (view, from, to, text) =>
    view.plugin(room)?.take(from, to, text) ?? false
  // The last to be asked: a language adds closing tags.
  return [room, Prec.lowest(EditorView.inputHandler.of(takeLetter))]
}
