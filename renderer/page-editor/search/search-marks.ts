/*
 * Keeps the current search matches in plugin state and shows them in two ways: those in the page's
 * lines as inline decorations, those in the texts of blocks as ranges in the CSS highlight
 * registry. showMatches puts a list and its active index on a transaction; apply rebuilds the
 * decorations from it, and the plugin's view then redraws the block ranges. Both ways read one
 * list, so the active index counts both kinds together.
 */
import type { Node } from 'prosemirror-model'
import { Plugin, PluginKey, type Transaction } from 'prosemirror-state'
import { Decoration, DecorationSet, type EditorView } from 'prosemirror-view'
import { CODE_DRAWN_EVENT } from '../blocks/code/names'
import { drawnBlockText } from './block-texts'
import type { NoteMatch } from './note-search'

// Shows where the sought text stands. In the page's own lines that is a decoration. The
// texts of blocks are drawn by others: the browser's highlights leave their elements alone.

const searchMarksKey = new PluginKey<SearchMarks>('zelkora-search-marks')
const MATCH = 'note-match'
const ACTIVE_MATCH = 'note-match-active'

interface ShownMatches {
  matches: readonly NoteMatch[]
  active: number
}

interface SearchMarks {
  shown: ShownMatches
  lines: DecorationSet
}

export function showMatches(tr: Transaction, shown: ShownMatches): Transaction {
  return tr.setMeta(searchMarksKey, shown)
}

export function searchMarksPlugin(): Plugin {
  return new Plugin<SearchMarks>({
    key: searchMarksKey,
    state: {
      init: () => ({ shown: { matches: [], active: -1 }, lines: DecorationSet.empty }),
      apply(tr, marks) {
        const shown: ShownMatches | undefined = tr.getMeta(searchMarksKey)
        if (shown) return { shown, lines: linesOf(tr.doc, shown) }
        // An edit moves the decorations but leaves shown as it was, old positions included, until
        // a new list is set. The empty set is recognised by identity, so linesOf has to return
        // that very object when it has no marks.
        if (!tr.docChanged || marks.lines === DecorationSet.empty) return marks
        return { ...marks, lines: marks.lines.map(tr.mapping, tr.doc) }
      },
    },
    props: { decorations: state => searchMarksKey.getState(state)?.lines },
    view(view) {
      const highlights = new BlockHighlights(view)
      const show = () => highlights.show(searchMarksKey.getState(view.state)?.shown)
      view.dom.addEventListener(CODE_DRAWN_EVENT, show)
      return {
        update(_view, before) {
          const { shown } = searchMarksKey.getState(view.state) ?? {}
          // Compared by identity: typing keeps the same shown object, so ranges are rebuilt only
          // for a new list or on the code event.
          if (shown !== searchMarksKey.getState(before)?.shown) show()
        },
        destroy() {
          view.dom.removeEventListener(CODE_DRAWN_EVENT, show)
          highlights.clear()
        },
      }
    },
  })
}

function linesOf(doc: Node, { matches, active }: ShownMatches): DecorationSet {
  // The index runs over the whole list before block matches are dropped: with a line, a block and
  // a line match and active 2, the last one gets both classes.
  const marks = matches.flatMap(({ from, to, inBlock }, index) => {
    const look = { class: index === active ? `${MATCH} ${ACTIVE_MATCH}` : MATCH }
    return inBlock ? [] : Decoration.inline(from, to, look)
  })
  return marks.length > 0 ? DecorationSet.create(doc, marks) : DecorationSet.empty
}

// The names are the window's: another pane can have a search of its own.
class BlockHighlights {
  private ranges: [Highlight, Range][] = []

  constructor(private readonly view: EditorView) {}

  show({ matches, active }: ShownMatches = { matches: [], active: -1 }): void {
    this.clear()
    matches.forEach(({ from, inBlock, drawn }, index) => {
      const range = drawn ?? (inBlock && drawnBlockText(this.view, from, inBlock))
      if (!range) return
      const highlight = highlightOf(index === active ? ACTIVE_MATCH : MATCH)
      highlight.add(range)
      this.ranges.push([highlight, range])
    })
  }

  clear(): void {
    // Deletes just the ranges added here, since the same Highlight objects may hold those of
    // another view.
    for (const [highlight, range] of this.ranges) highlight.delete(range)
    this.ranges = []
  }
}

function highlightOf(name: string): Highlight {
  const highlight = CSS.highlights.get(name) ?? new Highlight()
  CSS.highlights.set(name, highlight)
  return highlight
}
