/*
 * Shows a comparison as one node of the page with two code editors in it, and keeps them in step
 * with the node's html attribute. What is written in a pane becomes new markup for the whole
 * comparison and goes to the page in a transaction; ProseMirror then calls update, which finds the
 * markup already known. Markup that comes from elsewhere, as by undo, is parsed and passed on to
 * the panes. The tints are worked out from the editors' texts after each update.
 */
import type { Node } from 'prosemirror-model'
import type { EditorView, NodeView } from 'prosemirror-view'
import type { CodeBlockAttrs } from '../../../../shared/editor/schema/code-block'
import {
  type Comparison,
  comparisonHtml,
  emptyPane,
  parseComparison,
} from '../../../../shared/editor/schema/html-block'
import { letInLateEdits } from '../../core/late-edits'
import { CodePane } from './code-pane'
import { closeCodeCompare } from './compare-commands'
import { scrollToDiffLine, showDiffLines } from './diff-marks'
import { type CodeChangeKind, type CodePlace, markCodeChange } from './hooks'
import { computeNoteCodeLineDiff, NO_DIFFERENCES, type NoteCodeLineDiff } from './line-diff'
import {
  isNoteCodeMaximized,
  releaseNoteCodeMaximized,
  type Sheet,
  setNoteCodeMaximized,
} from './maximize'
import { NOTE_CODE_COMPARE_CLASS } from './names'
import { registerCodePanes } from './registry'

const SIDES = ['left', 'right'] as const

// Two panes of code side by side. The page keeps them as markup, which is only ever read as data
// and written anew: it may come from anywhere.
export class CompareView implements NodeView {
  readonly dom = document.createElement('div')
  private readonly panes: readonly [CodePane, CodePane]
  private readonly sheet: Sheet
  private readonly unregister: () => void
  private html: string
  private comparison: Comparison
  // Of the texts that were compared last.
  private compared: readonly string[] = []
  private differences: NoteCodeLineDiff = NO_DIFFERENCES

  constructor(
    private node: Node,
    private readonly view: EditorView,
    private readonly getPos: () => number | undefined,
  ) {
    this.dom.className = NOTE_CODE_COMPARE_CLASS
    this.html = node.attrs.html
    this.comparison = readComparison(this.html)
    const [left, right] = this.comparison.panes
    // The sheet needs the panes and so comes after them. What placeOf returns looks up both only
    // when it is called, so a pane must not write or ask about the sheet from its constructor.
    this.panes = [new CodePane(left, this.placeOf(0)), new CodePane(right, this.placeOf(1))]
    this.dom.append(...this.panes.map(({ dom }) => dom))
    this.sheet = { element: this.dom, panes: this.panes, remember() {} }
    this.unregister = registerCodePanes(this.dom, this.sheet)
    this.showDifferences()
  }

  /**
   * Returning false for another type makes ProseMirror drop this view and make a new one; true
   * keeps both editors alive.
   */
  update(node: Node): boolean {
    if (node.type !== this.node.type) return false
    this.node = node
    if (node.attrs.html !== this.html) {
      this.html = node.attrs.html
      // Undoing a word doesn't change how one looks at the texts.
      const { isDiffShown, diffIndex } = this.comparison
      this.comparison = { ...readComparison(this.html), isDiffShown, diffIndex }
    }
    this.panes.forEach((pane, index) => {
      const attrs = this.comparison.panes[index]
      if (attrs && attrs !== pane.attrs) pane.update(attrs)
    })
    this.showDifferences()
    return true
  }

  selectNode(): void {
    this.dom.classList.add('ProseMirror-selectednode')
  }

  deselectNode(): void {
    this.dom.classList.remove('ProseMirror-selectednode')
  }

  /**
   * The editors inside handle their own keys and clicks, and their DOM changes are not edits for
   * ProseMirror to read back.
   */
  stopEvent(): boolean {
    return true
  }

  ignoreMutation(): boolean {
    return true
  }

  destroy(): void {
    releaseNoteCodeMaximized(this.sheet)
    this.unregister()
    for (const pane of this.panes) pane.destroy()
  }

  private placeOf(index: 0 | 1): CodePlace {
    const { view, getPos } = this
    return {
      page: view,
      getPos,
      write: (attrs, kind) => this.write(index, attrs, kind),
      toggleCompare: () => {
        // This comes first because the left pane is read right after it: an edit that arrives
        // through write is then part of what stays.
        letInLateEdits(view)
        closeCodeCompare(view, getPos(), this.comparison.panes[0])
      },
      isMaximized: () => isNoteCodeMaximized(this.sheet),
      setMaximized: isWanted => setNoteCodeMaximized(this.sheet, isWanted),
      differences: {
        toggle: () => {
          const isDiffShown = !this.comparison.isDiffShown
          // The row starts anew with each toggle. Nothing is dispatched, so showing the
          // differences makes no step in the history.
          this.comparison = { ...this.comparison, isDiffShown, diffIndex: null }
          this.showDifferences()
        },
        step: dir => this.stepTo(index, dir),
      },
    }
  }

  private write(index: 0 | 1, attrs: Partial<CodeBlockAttrs>, kind: CodeChangeKind): void {
    const pos = this.getPos()
    const [left, right] = this.comparison.panes
    const comparison: Comparison = {
      ...this.comparison,
      panes: index === 0 ? [{ ...left, ...attrs }, right] : [left, { ...right, ...attrs }],
    }
    const html = comparisonHtml(comparison)
    if (pos === undefined || html === this.html) return
    // Before the page has it: it comes back as known.
    this.comparison = comparison
    this.html = html
    const { tr } = this.view.state
    const { run } = this.panes[index]
    this.view.dispatch(markCodeChange(tr.setNodeAttribute(pos, 'html', html), kind, run))
  }

  private showDifferences(): void {
    const { isDiffShown } = this.comparison
    if (isDiffShown) this.compare()
    this.panes.forEach((pane, index) => {
      const side = SIDES[index] ?? 'left'
      pane.showDifferences(isDiffShown)
      showDiffLines(pane.code, side, isDiffShown ? this.differences[side] : [])
    })
  }

  private compare(): void {
    const texts = this.panes.map(({ code }) => code.state.doc.toString())
    const [left = '', right = ''] = texts
    // At first nothing is remembered, and undefined equals no text, so even two empty halves are
    // compared once.
    if (left === this.compared[0] && right === this.compared[1]) return
    this.compared = texts
    this.differences = computeNoteCodeLineDiff(left, right)
  }

  // The halves share the place in the row of differences, and each has a row of its own.
  private stepTo(index: 0 | 1, dir: -1 | 1): void {
    const lines = this.differences[SIDES[index]]
    const { isDiffShown, diffIndex } = this.comparison
    if (!isDiffShown || lines.length === 0) return
    const now = diffIndex ?? -1
    // The other half may have left a place past the end of this row. With three lines here, a step
    // back from no place, 0 or 7 goes to index 2, and from 2 to 1; a step on from 2 wraps to 0,
    // and from 7 it goes to 8 % 3 = 2.
    const isBeyond = now <= 0 || now > lines.length
    const next = dir > 0 ? (now + 1) % lines.length : isBeyond ? lines.length - 1 : now - 1
    this.comparison = { ...this.comparison, diffIndex: next }
    scrollToDiffLine(this.panes[index].code, lines[next] ?? 0)
  }
}

function readComparison(html: string): Comparison {
  // Markup that can't be parsed shows two empty panes instead of failing. One object can serve
  // both, as write copies a pane before changing it.
  const nothing = emptyPane('plaintext')
  return (
    parseComparison(html, document) ?? {
      panes: [nothing, nothing],
      isDiffShown: false,
      diffIndex: null,
    }
  )
}
