import { Slice } from 'prosemirror-model'
import { Plugin } from 'prosemirror-state'
import { withoutPaperLook } from '../../../shared/editor/foreign/paper-look'

export function paperLookPlugin(): Plugin {
  let isOurs = false
  return new Plugin({
    props: {
      // Comes before the other: only the HTML tells whose text it is.
      transformPastedHTML(html) {
        isOurs = html.includes('data-pm-slice')
        return html
      },
      // Plain text takes the look of the place; what is dragged within the page keeps its own.
      transformPasted: (slice, view, isPlain) =>
        isOurs || isPlain || view.dragging
          ? slice
          : new Slice(withoutPaperLook(slice.content), slice.openStart, slice.openEnd),
    },
  })
}
