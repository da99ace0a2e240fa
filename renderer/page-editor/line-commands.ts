/*
 * Gives the editor commands for a break within a block and for a new line above or below the
 * current one. The two line commands come from one factory, which first looks for a place and
 * then, if a dispatch was passed, inserts there and puts the caret in the new line. Called without
 * dispatch, they just tell whether they could act.
 */
import type { Node } from 'prosemirror-model'
import { type Command, Selection } from 'prosemirror-state'
import { emptyParagraph } from './core/document-rules'
import { forLines } from './core/whole-lines'

// A break within the block. Where everything is selected it would leave nothing but itself.
export const insertHardBreak: Command = (state, dispatch) => {
  const { $from, $to } = state.selection
  const block = $from.parent
  if (!block.isTextblock || !$from.sameParent($to)) return false
  // An empty block is refused too: nothing selected and no text both have length 0. With a caret
  // in "abcd" it is 0 against 4, and the break goes in.
  const selected = block.textBetween($from.parentOffset, $to.parentOffset)
  if (selected.length === block.textContent.length) return false
  dispatch?.(state.tr.replaceSelectionWith(state.schema.node('hard_break'), true).scrollIntoView())
  return true
}

export const insertLineBelow: Command = insertLineAt('after')
export const insertLineAbove: Command = insertLineAt('before')

function insertLineAt(side: 'before' | 'after'): Command {
  return (state, dispatch) => {
    const place = findPlace()
    if (!place) return false
    if (dispatch) {
      const tr = state.tr.insert(place.pos, place.line)
      dispatch(tr.setSelection(Selection.near(tr.doc.resolve(place.pos + 1))).scrollIntoView())
    }
    return true

    function findPlace(): { pos: number; line: Node } | null {
      const { selection } = forLines(state)
      // Beside a picture there is no line to begin one like.
      const isLine = selection.$to.parent.isTextblock
      const $head = isLine ? selection.$head.min(selection.$to) : selection.$head
      const beside = (depth: number) =>
        side === 'after' ? $head.after(depth) : $head.before(depth)
      if ($head.parent.type.name === 'checklist_item') {
        return { pos: beside($head.depth), line: state.schema.node('checklist_item') }
      }
      const line = emptyParagraph(state.schema)
      // Climbs outward until an ancestor takes a paragraph beside the branch with the caret. For a
      // heading that is the third block of the page, index(0) is 2: below it asks for gap 3, above
      // it for gap 2.
      for (let depth = $head.depth; depth > 0; depth--) {
        const index = $head.index(depth - 1) + (side === 'after' ? 1 : 0)
        if ($head.node(depth - 1).canReplaceWith(index, index, line.type)) {
          return { pos: beside(depth), line }
        }
      }
      return null
    }
  }
}
