import { indentUnit } from '@codemirror/language'
import type { ChangeSpec, EditorState, Line, StateCommand } from '@codemirror/state'

// A tab where a line begins with one, else two blanks: some files are read by that.
const unitOf = (lines: readonly Line[]) =>
  lines.some(({ text }) => text.startsWith('\t')) ? '\t' : '  '

// What the next line begins with.
export const indentAsAbove = indentUnit.compute(['doc', 'selection'], ({ doc, selection }) =>
  unitOf([doc.lineAt(selection.main.from)]),
)

export const moveLinesIn = changeLines('input.indent', ({ from }, unit) => ({ from, insert: unit }))

export const moveLinesOut = changeLines('delete.dedent', ({ from, text }) => {
  const [first = ''] = /^(?:\t| {1,2})/.exec(text) ?? []
  return { from, to: from + first.length }
})

function changeLines(
  userEvent: string,
  change: (line: Line, unit: string) => ChangeSpec,
): StateCommand {
  return ({ state, dispatch }) => {
    if (state.readOnly) return false
    const lines = selectedLines(state)
    const unit = unitOf(lines)
    const changes = state.changes(lines.map(line => change(line, unit)))
    dispatch(state.update({ changes, selection: state.selection.map(changes, 1), userEvent }))
    return true
  }
}

function selectedLines({ doc, selection }: EditorState): Line[] {
  const lines = new Map<number, Line>()
  for (const { from, to, empty } of selection.ranges) {
    for (let line = doc.lineAt(from); ; line = doc.line(line.number + 1)) {
      // A line of which only the start is reached isn't selected.
      if (empty || line.from < to) lines.set(line.number, line)
      if (line.to >= to) break
    }
  }
  return [...lines.values()]
}
