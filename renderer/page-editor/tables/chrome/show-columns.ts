import { Plugin } from 'prosemirror-state'
import { Decoration, DecorationSet } from 'prosemirror-view'

// A table has no vertical lines at rest. The one that is written in shows its columns, which
// nothing else would tell while its cells are empty.
export function showColumnsPlugin(): Plugin {
  return new Plugin({
    props: {
      decorations({ doc, selection: { $from } }) {
        for (let { depth } = $from; depth > 0; depth--) {
          if ($from.node(depth).type.spec.tableRole !== 'table') continue
          const look = { class: 'note-table-written' }
          const table = Decoration.node($from.before(depth), $from.after(depth), look)
          return DecorationSet.create(doc, [table])
        }
        return null
      },
    },
  })
}
