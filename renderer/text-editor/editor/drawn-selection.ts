import { Compartment, EditorState, type Extension } from '@codemirror/state'
import { drawSelection } from '@codemirror/view'

const drawn = drawSelection()

// The browser shows neither several carets nor what is selected while another field has the
// keyboard: that is drawn. A single caret is the browser's own, since drawing it takes a sixth
// of the time of every letter.
export function selectionDrawing(): Extension {
  const drawing = new Compartment()
  return [
    drawing.of(drawn),
    EditorState.transactionExtender.of(({ startState, newSelection }) => {
      const { ranges, main } = newSelection
      const wanted = ranges.length > 1 || !main.empty ? drawn : []
      const isDrawn = drawing.get(startState) === drawn
      return isDrawn === (wanted === drawn) ? null : { effects: drawing.reconfigure(wanted) }
    }),
  ]
}
