import { Plugin, TextSelection } from 'prosemirror-state'
import type { EditorView } from 'prosemirror-view'

// In the gap below a line, the browser takes the end of the picture, section or code that follows for the
// nearest place. Whoever presses at the end of the line, and moves the mouse a little, would have that
// selected, and type over it.
export function unreachedBlocksPlugin(): Plugin {
  return new Plugin({
    view(view) {
      let before = view.state.selection
      // On the window: the editor has let go of the mouse by then.
      const release = ({ clientY, target }: MouseEvent) => {
        if (view.isDestroyed || !view.dom.contains(target as Node)) return
        // A press in what is selected goes on with that, or leaves it.
        if (!view.state.selection.eq(before)) leaveUnreached(view, clientY)
      }
      const press = () => {
        before = view.state.selection
        window.addEventListener('mouseup', release, { once: true })
      }
      view.dom.addEventListener('mousedown', press)
      return { destroy: () => view.dom.removeEventListener('mousedown', press) }
    },
  })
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
