import {
  NodeSelection,
  Plugin,
  type Selection,
  TextSelection,
  type Transaction,
} from 'prosemirror-state'
import { CellSelection } from 'prosemirror-tables'
import type { EditorView } from 'prosemirror-view'
import { lineBesideBlockTr, replaceNodeSelectionWithCaret } from '../core/document-rules'
import { composeInBlock, leadCaretAlone, leadCaretIntoWord } from '../core/late-caret'
import { PASTE_ROOM_TR } from '../core/transaction-metas'

// Letters that come without a key press (from an emoji panel, by voice, from an input method) go
// past the editor. Over a selection of several blocks the browser would join these itself, and
// dress what is left of them in fonts and sizes.
export function typeOverBlocksPlugin(): Plugin {
  return new Plugin({
    props: {
      // Held a moment too long, the key that has selected a block would delete it, too.
      handleKeyDown: ({ state }, { key, repeat }) =>
        repeat && (key === 'Backspace' || key === 'Delete') && isBlock(state.selection),
      // Arrows select a picture on their way. A letter goes behind it, not into its place.
      handleTextInput(view, from, _to, text) {
        if (view.composing) leadCaretIntoWord(view, from)
        const { selection, tr } = view.state
        const isOnBlock = isBlock(selection)
        if (isOnBlock) {
          const behind = lineBesideBlockTr(view.state, selection.from, 1)
          const caret = behind ?? replaceNodeSelectionWithCaret(tr)
          view.dispatch(caret.insertText(text).scrollIntoView())
        }
        return isOnBlock
      },
      handleDOMEvents: {
        keydown(view, { keyCode }) {
          const { selection } = view.state
          // An input method has the key. The browser counts from its own selection where the word will
          // stand, before it tells of it, and of cells it has only the last one selected.
          if (keyCode === 229 && selection instanceof CellSelection) {
            leadCaretAlone(view, selection.$anchorCell.pos + 2)
          }
        },
        beforeinput(view, event) {
          const text = event.inputType === 'insertText' && !view.composing ? event.data : null
          // Behind lines that come at once, as from dictation, the browser leaves the caret too early.
          const isGoneWrong = !isInOneBlock(view.state.selection) || text?.includes('\n')
          // A block of code in the page has a focus and a selection of its own.
          if (!text || !isGoneWrong || !event.cancelable || !view.hasFocus()) return false
          event.preventDefault()
          for (const [place, line] of text.split('\n').entries()) {
            if (place > 0) pressEnter(view)
            if (line) typeOver(view, line)
          }
          return true
        },
        compositionstart(view) {
          if (!view.hasFocus()) return
          if (!view.state.selection.empty) makeRoom(view)
          composeInBlock(view)
        },
      },
    },
  })
}

function isBlock(selection: Selection): boolean {
  return selection instanceof NodeSelection && selection.node.isBlock
}

function isInOneBlock(selection: Selection): boolean {
  return selection instanceof TextSelection && selection.$from.sameParent(selection.$to)
}

export function typeOver(view: EditorView, text: string): void {
  const { selection, tr } = view.state
  const { from, to } = selection
  const insert = () => tr.insertText(text).scrollIntoView()
  if (!view.someProp('handleTextInput', handle => handle(view, from, to, text, insert))) {
    view.dispatch(insert())
  }
}

function pressEnter(view: EditorView): void {
  const press = new KeyboardEvent('keydown', { key: 'Enter' })
  view.someProp('handleKeyDown', handle => handle(view, press))
}

// What is being composed can't be held back. It comes to the place that a typed letter would take.
function makeRoom(view: EditorView): void {
  const dispatch = (tr: Transaction) => {
    if (tr.getMeta(PASTE_ROOM_TR)) return view.dispatch(tr)
    const { $head, head } = tr.selection
    const marks = $head.marks()
    view.dispatch(tr.delete(head - 1, head).ensureMarks(marks))
  }
  typeOver(Object.create(view, { dispatch: { value: dispatch } }), 'x')
}
