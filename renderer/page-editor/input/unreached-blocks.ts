import { AllSelection, Plugin, Selection, TextSelection } from 'prosemirror-state'
import type { EditorView } from 'prosemirror-view'
import { readCaretAlone } from '../core/late-caret'

const TREMBLE_PX = 5

// In the gap below a line, the browser takes the end of the picture, section or code that follows for the
// nearest place. Whoever presses at the end of the line, and moves the mouse a little, would have that
// selected, and type over it.
export function unreachedBlocksPlugin(): Plugin {
  return new Plugin({
    view(view) {
      let before = view.state.selection
      let pressed: MouseEvent | null = null
      let pressedTop = 0
      // What the press has selected, before the mouse moves.
      let placed: Selection | null = null
      // Also beside the page: what is dragged out of it ends without being let go.
      const press = (event: MouseEvent) => {
        before = view.state.selection
        pressed = view.dom.contains(event.target as Node) ? event : null
        pressedTop = topIn(view.dom, event)
        placed = null
      }
      const move = () => {
        if (pressed) placed ??= view.state.selection
      }
      // On the window: the editor has let go of the mouse by then.
      const release = (event: MouseEvent) => {
        if (!pressed) return
        const isShifted = topIn(view.dom, pressed) !== pressedTop && isPressInPlace(pressed, event)
        if (isShifted && placed && !placed.eq(before)) stayAtPress(view, placed)
        else if (!view.state.selection.eq(before)) leaveUnreached(view, event.clientY)
        else if (isPressInPlace(pressed, event)) leaveSelected(view, event)
        pressed = null
      }
      window.addEventListener('mousedown', press, true)
      window.addEventListener('mousemove', move, true)
      window.addEventListener('mouseup', release)
      return {
        destroy() {
          window.removeEventListener('mousedown', press, true)
          window.removeEventListener('mousemove', move, true)
          window.removeEventListener('mouseup', release)
        },
      }
    },
  })
}

// Who turns the wheel while he holds the button selects what comes by: the page moves as a whole then.
function topIn(page: Element, { target }: MouseEvent): number {
  const top = target instanceof Element ? target.getBoundingClientRect().top : 0
  return Math.round(top - page.getBoundingClientRect().top)
}

// A row that no longer fits its filter goes when one leaves it, and so does an empty caption. With the
// slightest move the browser then puts the caret into what has come under the mouse.
function stayAtPress(view: EditorView, placed: Selection): void {
  readCaretAlone(view)
  const { doc, selection, tr } = view.state
  const isText = selection instanceof TextSelection && placed.$head.doc === doc
  if (isText && !selection.eq(placed)) view.dispatch(tr.setSelection(placed))
}

function isPressInPlace(press: MouseEvent, { clientX, clientY }: MouseEvent): boolean {
  const { button, ctrlKey, defaultPrevented, detail, metaKey, shiftKey } = press
  const isPlain = button === 0 && detail === 1 && !ctrlKey && !metaKey && !shiftKey
  const distance = Math.hypot(clientX - press.clientX, clientY - press.clientY)
  return isPlain && !defaultPrevented && distance <= TREMBLE_PX
}

// Of a press in what is selected the browser makes a caret only when the mouse stands quite still.
function leaveSelected(view: EditorView, { clientX, clientY }: MouseEvent): void {
  const { doc, selection, tr } = view.state
  const isText = selection instanceof TextSelection || selection instanceof AllSelection
  if (selection.empty || !isText || !view.hasFocus()) return
  const pos = view.posAtCoords({ left: clientX, top: clientY })?.pos
  if (pos !== undefined) view.dispatch(tr.setSelection(Selection.near(doc.resolve(pos))))
}

function leaveUnreached(view: EditorView, pointerY: number): void {
  const { doc, selection, tr } = view.state
  if (!(selection instanceof TextSelection)) return
  const { $anchor, $head } = selection
  const depth = $anchor.sharedDepth($head.pos)
  const container = $anchor.node(depth)
  if ($head.pos <= $anchor.pos || container.isTextblock) return
  let end: number | null = null
  for (let index = $head.index(depth); index > $anchor.index(depth); index--) {
    const place = $head.posAtIndex(index, depth)
    const dom = view.nodeDOM(place)
    if (!(dom instanceof Element) || dom.getBoundingClientRect().top <= pointerY) break
    if (!container.child(index).isTextblock) end = place
  }
  if (end === null) return
  view.dispatch(tr.setSelection(TextSelection.between($anchor, doc.resolve(end), -1)))
}
