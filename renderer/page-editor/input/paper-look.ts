import { Slice } from 'prosemirror-model'
import { Plugin } from 'prosemirror-state'
import { withoutPaperLook } from '../../../shared/editor/foreign/paper-look'

// Our mark on it stays when another editor copies our text. Pages name no font.
const COPIED_ELSEWHERE = /data-pm-slice="[^"]*"[^>]*font-family/

export function paperLookPlugin(): Plugin {
  let isOurs = false
  return new Plugin({
    props: {
      // Comes before the other: only the HTML tells whose text it is.
      transformPastedHTML(html) {
        isOurs = html.includes('data-pm-slice') && !COPIED_ELSEWHERE.test(html)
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
