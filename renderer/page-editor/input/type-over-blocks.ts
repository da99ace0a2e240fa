import { NodeSelection, Plugin, TextSelection } from 'prosemirror-state'
import { lineBesideBlockTr, replaceNodeSelectionWithCaret } from '../core/document-rules'

// Letters that come without a key press (from an emoji panel, by voice) go past the editor.
// Over a selection of several blocks the browser would join these itself, and dress what
// is left of them in fonts and sizes.
export function typeOverBlocksPlugin(): Plugin {
  return new Plugin({
    props: {
      // Arrows select a picture on their way. A letter goes behind it, not into its place.
      handleTextInput(view, _from, _to, text) {
        const { selection, tr } = view.state
        const isOnBlock = selection instanceof NodeSelection && selection.node.isBlock
        if (isOnBlock) {
          const behind = lineBesideBlockTr(view.state, selection.from, 1)
          const caret = behind ?? replaceNodeSelectionWithCaret(tr)
          view.dispatch(caret.insertText(text).scrollIntoView())
        }
        return isOnBlock
      },
      handleDOMEvents: {
        beforeinput(view, event) {
          const { selection, tr } = view.state
          const { $from, $to, from, to } = selection
          const text = event.inputType === 'insertText' && !view.composing ? event.data : null
          const isInOneBlock = selection instanceof TextSelection && $from.sameParent($to)
          // A block of code in the page has a focus and a selection of its own.
          if (!text || isInOneBlock || !event.cancelable || !view.hasFocus()) return false
          event.preventDefault()
          const insert = () => tr.insertText(text).scrollIntoView()
          if (!view.someProp('handleTextInput', handle => handle(view, from, to, text, insert))) {
            view.dispatch(insert())
          }
          return true
        },
      },
    },
  })
}
