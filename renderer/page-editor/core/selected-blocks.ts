import { NodeSelection, Plugin } from 'prosemirror-state'
import { Decoration, DecorationSet } from 'prosemirror-view'

// The browser marks the selected text, and of a block of code or a line across the page next
// to nothing. What is about to be copied or deleted with them has to be seen.
export function selectedBlocksPlugin(): Plugin {
  return new Plugin({
    props: {
      decorations({ selection, doc }) {
        const { from, to, empty } = selection
        if (empty || selection instanceof NodeSelection) return null
        const marks: Decoration[] = []
        doc.nodesBetween(from, to, ({ isAtom, isBlock, inlineContent, nodeSize }, pos) => {
          if (isBlock && isAtom) {
            marks.push(Decoration.node(pos, pos + nodeSize, { class: 'note-selected-block' }))
          }
          return !inlineContent
        })
        return DecorationSet.create(doc, marks)
      },
    },
  })
}
