import { isolateHistory } from '@codemirror/commands'
import { EditorSelection, type EditorState } from '@codemirror/state'
import type { EditorView } from '@codemirror/view'
import { applyLineOperation, type LineOperation } from '../../../shared/code/line-operations'
import { linesOf } from '../editor/lines'

// Works on the selected lines, or on all. Lines that lie apart are put in order apart.
export function runLineOperation(view: EditorView, operation: LineOperation): void {
  const { state } = view
  const lines = selectedLines(state)
  const changes = state.changes(
    lines.flatMap(({ from, to }) => {
      const text = state.doc.sliceString(from, to)
      const changed = applyLineOperation(text, operation)
      return changed === text ? [] : { from, to, insert: linesOf(changed) }
    }),
  )
  // The lines stay selected for the next operation, which would take all lines else.
  const kept = lines.map(({ from, to }) =>
    EditorSelection.range(changes.mapPos(from, -1), changes.mapPos(to, 1)),
  )
  if (!changes.empty) {
    view.dispatch({
      changes,
      ...(!isSelectionEmpty(state) && { selection: EditorSelection.create(kept) }),
      // A step of its own in the undo history.
      annotations: isolateHistory.of('full'),
    })
  }
  view.focus()
}

export function isSelectionEmpty({ selection }: EditorState): boolean {
  return selection.ranges.every(({ empty }) => empty)
}

interface LineRange {
  from: number
  to: number
}

function selectedLines(state: EditorState): LineRange[] {
  const { doc, selection } = state
  const ranges = isSelectionEmpty(state) ? [{ from: 0, to: doc.length }] : selection.ranges
  const blocks: LineRange[] = []
  // The ranges come in their order in the text.
  for (const { from, to } of ranges) {
    const start = doc.lineAt(from).from
    const last = doc.lineAt(to)
    // What ends where a line begins leaves that line out.
    const end = to > from && to === last.from ? to - 1 : last.to
    const block = blocks.at(-1)
    if (block && start <= block.to + 1) block.to = Math.max(block.to, end)
    else blocks.push({ from: start, to: end })
  }
  return blocks
}
