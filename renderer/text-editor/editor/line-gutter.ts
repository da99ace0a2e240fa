/*
 * Draws the gutter with line numbers and fold marks, and folds or unfolds a line when its mark is
 * clicked. The view plugin keeps the marks of the lines in view; the gutter reads them from it and
 * makes the numbers itself. Typing within a line moves the marks and starts a timer, whose
 * lookAgain effect comes back through update and has them found anew.
 */
import { foldable, foldEffect, foldedRanges, syntaxTree, unfoldEffect } from '@codemirror/language'
import { type EditorState, type Extension, RangeSet, StateEffect } from '@codemirror/state'
import {
  type BlockInfo,
  type EditorView,
  GutterMarker,
  gutter,
  ViewPlugin,
  type ViewUpdate,
} from '@codemirror/view'
import { isWithinLine } from './within-line'

// The numbers of the lines, and marks beside those that can be folded. One gutter has both: each
// is gone through at every letter. Finding the marks takes as long as drawing the letter: while a
// line is written they stay, and are looked for when the user rests.

const REST_MS = 300

class FoldMark extends GutterMarker {
  constructor(
    readonly sign: string,
    readonly phrase: string,
  ) {
    super()
  }
  override toDOM(view: EditorView): Node {
    const mark = document.createElement('span')
    mark.textContent = this.sign
    mark.title = view.state.phrase(this.phrase)
    return mark
  }
}

class LineNumber extends GutterMarker {
  constructor(readonly text: string) {
    super()
  }
  /**
   * The library compares markers by this and leaves an equal number in the DOM as it is.
   */
  override eq(other: LineNumber): boolean {
    return other.text === this.text
  }
  override toDOM(): Node {
    return document.createTextNode(this.text)
  }
}

const canFold = new FoldMark('▾', 'Fold line')
const canUnfold = new FoldMark('▸', 'Unfold line')
const lookAgain = StateEffect.define<null>()

const marks = ViewPlugin.fromClass(
  class {
    marks: RangeSet<GutterMarker>
    private timer: ReturnType<typeof setTimeout> | undefined

    constructor(private readonly view: EditorView) {
      this.marks = marksInView(view)
    }

    update(update: ViewUpdate): void {
      if (isWithinLine(update)) {
        // A typed letter shifts the lines after it by one position, and their marks must follow.
        this.marks = this.marks.map(update.changes)
        clearTimeout(this.timer)
        this.timer = setTimeout(() => this.view.dispatch({ effects: lookAgain.of(null) }), REST_MS)
      } else if (
        update.docChanged ||
        update.viewportChanged ||
        syntaxTree(update.startState) !== syntaxTree(update.state) ||
        hasEffect(update)
      ) {
        this.marks = marksInView(update.view)
      }
    }

    destroy(): void {
      // A timer still running would dispatch to a view that is gone.
      clearTimeout(this.timer)
    }
  },
)

export const lineGutter: Extension = [
  marks,
  gutter({
    class: 'cm-lineNumbers cm-foldGutter',
    // A folded block spans several lines of the document; its number is that of the first.
    lineMarker: ({ state }, line) => new LineNumber(String(state.doc.lineAt(line.from).number)),
    markers: view => view.plugin(marks)?.marks ?? RangeSet.empty,
    initialSpacer: ({ state }) => widestNumber(state),
    updateSpacer: (spacer, { state }) => {
      const widest = widestNumber(state)
      // Giving back the same spacer tells the library that nothing has to be redrawn.
      return widest.eq(spacer as LineNumber) ? spacer : widest
    },
    domEventHandlers: {
      // What is typed next would be lost beside the text.
      mousedown(view) {
        view.focus()
        return true
      },
      click(view, line, { target }) {
        // A number is a bare text node, so a span here is a fold mark.
        if (!(target instanceof HTMLSpanElement)) return false
        const folded = foldIn(view.state, line)
        const range = folded ?? foldable(view.state, line.from, line.to)
        if (!range) return false
        view.dispatch({ effects: folded ? unfoldEffect.of(folded) : foldEffect.of(range) })
        return true
      },
    },
  }),
]

function widestNumber({ doc }: EditorState): LineNumber {
  // 120 lines give 999: the reserved width changes only when the count gains or loses a digit.
  return new LineNumber('9'.repeat(String(doc.lines).length))
}

function hasEffect({ transactions }: ViewUpdate): boolean {
  return transactions.some(({ effects }) =>
    effects.some(each => each.is(lookAgain) || each.is(foldEffect) || each.is(unfoldEffect)),
  )
}

function marksInView({ state, viewportLineBlocks }: EditorView): RangeSet<GutterMarker> {
  const found = viewportLineBlocks.flatMap(line => {
    if (foldIn(state, line)) return canUnfold.range(line.from)
    return foldable(state, line.from, line.to) ? canFold.range(line.from) : []
  })
  // RangeSet.of wants its ranges in order, and the blocks come in the order of the text.
  return RangeSet.of(found)
}

// The first one of the line.
function foldIn(state: EditorState, { from, to }: BlockInfo): { from: number; to: number } | null {
  // Several folds can begin in one line; the smallest start wins, in whatever order they come.
  let found: { from: number; to: number } | null = null
  foldedRanges(state).between(from, to, (start, end) => {
    if (!found || start < found.from) found = { from: start, to: end }
  })
  return found
}
