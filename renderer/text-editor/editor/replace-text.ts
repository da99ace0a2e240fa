import { isolateHistory } from '@codemirror/commands'
import type { StateEffect } from '@codemirror/state'
import type { EditorView } from '@codemirror/view'
import { changedRange } from '../text-change'
import { linesOf } from './lines'

// One step of the undo history. What stays the same keeps caret and folds.
export function replaceText(
  view: EditorView,
  text: string,
  effects: StateEffect<unknown>[] = [],
): void {
  const changes = changedRange(view.state.doc.toString(), linesOf(text).toString())
  if (!changes) return
  const { from, to, insert } = changes
  view.dispatch({
    changes: { from, to, insert: linesOf(insert) },
    effects,
    annotations: isolateHistory.of('full'),
    userEvent: 'input',
  })
}
