import type { EditorView } from 'prosemirror-view'
import { FLOATING_POPOVER_ATTR } from '../../ui'

const HIGHLIGHT = 'note-kept-selection'

// A window has one selection. When a field takes it, such as that for a link's address, the
// page goes on showing what the field is about.
export function keepSelectionInSight(view: EditorView, { relatedTarget }: FocusEvent): void {
  const { empty, from, to } = view.state.selection
  const panel =
    relatedTarget instanceof HTMLInputElement && relatedTarget.closest(`[${FLOATING_POPOVER_ATTR}]`)
  if (empty || !panel || !('highlights' in CSS)) return
  const [start, end] = [view.domAtPos(from), view.domAtPos(to)]
  const range = document.createRange()
  range.setStart(start.node, start.offset)
  range.setEnd(end.node, end.offset)
  CSS.highlights.set(HIGHLIGHT, new Highlight(range))

  const leave = (event: Event) => {
    const next = (event as FocusEvent).relatedTarget
    if (next instanceof Node && panel.contains(next)) return
    panel.removeEventListener('focusout', leave)
    CSS.highlights.delete(HIGHLIGHT)
  }
  panel.addEventListener('focusout', leave)
}

// The caret that the browser sets in a page which gets the focus stands before all that is
// in it. A picture or code coming to that place would leave it outside the text, where
// no key writes anything. A page that begins with one gets none at all.
export function settleCaret(view: EditorView): void {
  queueMicrotask(() => {
    const selection = getSelection()
    if (view.isDestroyed || !view.hasFocus() || !selection?.isCollapsed) return
    const { anchorNode, anchorOffset } = selection
    const isInText = anchorNode !== null && view.dom.contains(anchorNode)
    // A press brings the focus before the caret, which still stands in code or a caption: set there
    // once more, it would take the focus back.
    if (isInText && hostOf(anchorNode) !== view.dom) return
    const { node, offset } = isInText
      ? { node: anchorNode, offset: anchorOffset }
      : view.domAtPos(view.state.selection.head)
    selection.collapse(node, offset)
  })
}

function hostOf(node: Node): Element | null {
  const element = node instanceof Element ? node : node.parentElement
  return element?.closest('[contenteditable]') ?? null
}
