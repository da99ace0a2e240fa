/*
 * Shows a gutter with marks that fold and unfold lines at a click. A view plugin owns the set of
 * marks and the gutter only reads it. The plugin looks for marks anew when text, viewport, syntax
 * tree or folds change, and when its own timer dispatches an effect for that.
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

// Marks the lines that can be folded. The library's own gutter looks through all lines in view
// at each letter, for as long as drawing the letter takes. While a line is written the marks
// stay, and are looked through when the user rests.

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

const canFold = new FoldMark('▾', 'Fold line')
const canUnfold = new FoldMark('▸', 'Unfold line')
/**
 * Carries no value: dispatching it makes the view update, and that lets the plugin look again.
 */
const lookAgain = StateEffect.define<null>()

const marks = ViewPlugin.fromClass(
  class {
    marks: RangeSet<GutterMarker>
    private timer: ReturnType<typeof setTimeout> | undefined

    constructor(private readonly view: EditorView) {
      this.marks = marksInView(view)
    }

    update(update: ViewUpdate): void {
      // Has to come before the next case, which any change of the text meets as well. Each further
      // letter starts the wait anew.
      if (isWithinLine(update)) {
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

    /**
     * A timer left running would dispatch to a view that is gone.
     */
    destroy(): void {
      clearTimeout(this.timer)
    }
  },
)

export const foldGutter: Extension = [
  marks,
  gutter({
    class: 'cm-foldGutter',
    markers: view => view.plugin(marks)?.marks ?? RangeSet.empty,
    // Keeps the gutter as wide as a mark even when no line has one.
    initialSpacer: () => canUnfold,
    domEventHandlers: {
      click(view, line) {
        // What is folded goes first: unfolding has to name the very range that was folded, and
        // `foldable` may find another.
        const folded = foldIn(view.state, line)
        const range = folded ?? foldable(view.state, line.from, line.to)
        // Leaves the click to other handlers.
        if (!range) return false
        view.dispatch({ effects: folded ? unfoldEffect.of(folded) : foldEffect.of(range) })
        return true
      },
    },
  }),
]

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
  // The blocks come in the order of the text, which `RangeSet.of` relies on unless told to sort.
  return RangeSet.of(found)
}

// The first one of the line.
function foldIn(state: EditorState, { from, to }: BlockInfo): { from: number; to: number } | null {
  let found: { from: number; to: number } | null = null
  foldedRanges(state).between(from, to, (start, end) => {
    if (!found || start < found.from) found = { from: start, to: end }
  })
  return found
}
