import type { Node } from 'prosemirror-model'
import { Plugin, PluginKey, type Transaction } from 'prosemirror-state'
import { Decoration, DecorationSet } from 'prosemirror-view'
import type { NoteMatch } from './note-search'

// Shows where the sought text stands.

const searchMarksKey = new PluginKey<DecorationSet>('zelkora-search-marks')

interface ShownMatches {
  matches: readonly NoteMatch[]
  active: number
}

export function showMatches(tr: Transaction, shown: ShownMatches): Transaction {
  return tr.setMeta(searchMarksKey, shown)
}

export function searchMarksPlugin(): Plugin {
  return new Plugin({
    key: searchMarksKey,
    state: {
      init: () => DecorationSet.empty,
      apply(tr, marks) {
        const shown: ShownMatches | undefined = tr.getMeta(searchMarksKey)
        if (shown) return marksOf(tr.doc, shown)
        return marks === DecorationSet.empty ? marks : marks.map(tr.mapping, tr.doc)
      },
    },
    props: { decorations: state => searchMarksKey.getState(state) },
  })
}

function marksOf(doc: Node, { matches, active }: ShownMatches): DecorationSet {
  if (matches.length === 0) return DecorationSet.empty
  const marks = matches.map(({ from, to, inCode }, index) => {
    const look = { class: index === active ? 'note-match note-match-active' : 'note-match' }
    return inCode ? Decoration.node(from, to, look) : Decoration.inline(from, to, look)
  })
  return DecorationSet.create(doc, marks)
}
