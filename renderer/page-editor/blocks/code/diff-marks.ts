/*
 * Holds the tinted lines in a state field of CodeMirror. showDiffLines sends a ready set in an
 * effect, which replaces the former one; with other transactions the tints move along with the
 * text. The extension has to be in the editor's state first: clearing reads the field, and
 * CodeMirror throws when it is missing.
 */
import { type Extension, StateEffect, StateField } from '@codemirror/state'
import { Decoration, type DecorationSet, EditorView } from '@codemirror/view'

// Tints the lines of a half that the other half doesn't have.

type Side = 'left' | 'right'

const setDiffLines = StateEffect.define<DecorationSet>()

const diffLines = StateField.define<DecorationSet>({
  create: () => Decoration.none,
  update(lines, { effects, changes }) {
    const shown = effects.find(effect => effect.is(setDiffLines))
    return shown ? shown.value : lines.map(changes)
  },
  provide: field => EditorView.decorations.from(field),
})

export const noteCodeDiffExtension: Extension = diffLines

export function showDiffLines(code: EditorView, side: Side, numbers: readonly number[]): void {
  if (numbers.length === 0 && code.state.field(diffLines).size === 0) return
  code.dispatch({ effects: setDiffLines.of(buildDiffDecorations(code, side, numbers)) })
}

function buildDiffDecorations(
  { state: { doc } }: EditorView,
  side: Side,
  numbers: readonly number[],
): DecorationSet {
  const mark = Decoration.line({ class: `cm-note-diff-line cm-note-diff-line--${side}` })
  // Numbers past the last line are dropped, as doc.line would throw. The rest must come in
  // ascending order, which Decoration.set expects of its ranges.
  const lines = numbers.filter(number => number <= doc.lines)
  return Decoration.set(lines.map(number => mark.range(doc.line(number).from)))
}

export function scrollToDiffLine(code: EditorView, number: number): void {
  if (number < 1 || number > code.state.doc.lines) return
  const { from } = code.state.doc.line(number)
  code.dispatch({
    selection: { anchor: from },
    effects: EditorView.scrollIntoView(from, { y: 'center' }),
  })
  code.focus()
}
