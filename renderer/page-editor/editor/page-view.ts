import { EditorView } from 'prosemirror-view'

export class PageView extends EditorView {
  // A picture or other block that is dragged comes above the line in whose upper half it is dropped. The
  // library goes by the letters: right of the last one that would always be below.
  override posAtCoords(point: {
    left: number
    top: number
  }): ReturnType<EditorView['posAtCoords']> {
    const found = super.posAtCoords(point)
    const dragged = this.dragging?.slice
    const block = dragged?.openStart === 0 ? dragged.content.firstChild : null
    if (!found || !block?.isBlock || block.isTextblock) return found
    const $pos = this.state.doc.resolve(found.pos)
    const line = $pos.parent.isTextblock && this.nodeDOM($pos.before())
    if (!(line instanceof HTMLElement)) return found
    const { top, height } = line.getBoundingClientRect()
    return { ...found, pos: point.top < top + height / 2 ? $pos.start() : $pos.end() }
  }
}
