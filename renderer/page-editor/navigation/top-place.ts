import type { EditorView } from 'prosemirror-view'
import { blockElement } from './anchor-reveal'

// How far a page is scrolled. Pixels alone don't tell: the heights of what was not drawn yet are
// guesses.
export interface TopPlace {
  // In the innermost block at the upper edge.
  pos: number
  // From the edge down to that block.
  distance: number
}

// Null: what stands above the text still shows.
export function placeAtTop(view: EditorView, scroller: HTMLElement): TopPlace | null {
  const edge = scroller.getBoundingClientRect().top
  const isReached = (element: Element) => {
    const { top, height } = element.getBoundingClientRect()
    // What is hidden has no height.
    return height > 0 && top <= edge
  }
  let pos = 0
  for (let isInText = false; !isInText; ) {
    // Of a block with tools of its own only what holds its text.
    const { node: holder } = view.domAtPos(pos)
    const reached = holder instanceof Element && [...holder.children].findLast(isReached)
    const inside = reached ? view.posAtDOM(reached, 0) : pos
    if (inside <= pos) break
    pos = inside
    isInText = view.state.doc.resolve(pos).parent.isTextblock
  }
  const block = pos > 0 ? blockAround(view, pos) : null
  return block && { pos, distance: block.getBoundingClientRect().top - edge }
}

// Null: there is no such block any more.
export function scrollTopAt(
  view: EditorView,
  scroller: HTMLElement,
  { pos, distance }: TopPlace,
): number | null {
  const block = blockAround(view, pos)
  if (!block) return null
  const edge = scroller.getBoundingClientRect().top
  return scroller.scrollTop + block.getBoundingClientRect().top - edge - distance
}

function blockAround(view: EditorView, pos: number): HTMLElement | null {
  const $pos = view.state.doc.resolve(Math.min(pos, view.state.doc.content.size))
  return blockElement(view, $pos.parent.isTextblock ? $pos.before() : $pos.pos)
}
