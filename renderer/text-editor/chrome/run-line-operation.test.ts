// @vitest-environment jsdom
import { history, undo } from '@codemirror/commands'
import { EditorSelection, EditorState } from '@codemirror/state'
import { expect, it } from 'vitest'
import { viewOf } from '../editor/testing'
import { runLineOperation } from './run-line-operation'

/**
 * Line k, counted from 0, starts at offset 2k. So [2, 8] runs from the start of 5 to the start of
 * 2 and takes in 5, 4 and 3.
 */
const DOC = '6\n5\n4\n3\n2\n1\n'

function open(ranges: readonly (readonly [number, number])[]) {
  // CodeMirror keeps just the main range of a selection unless multiple selections are allowed.
  const view = viewOf({
    doc: DOC,
    extensions: [history(), EditorState.allowMultipleSelections.of(true)],
  })
  const selection = EditorSelection.create(
    ranges.map(([from, to]) => EditorSelection.range(from, to)),
  )
  view.dispatch({ selection })
  return view
}

it.each([
  ['the whole text without a selection', [[3, 3]], '1\n2\n3\n4\n5\n6\n'],
  ['no line that is only touched', [[2, 8]], '6\n3\n4\n5\n2\n1\n'],
  [
    'lines apart by themselves',
    [
      [0, 3],
      [8, 11],
    ],
    '5\n6\n4\n3\n1\n2\n',
  ],
  [
    'lines that adjoin together',
    [
      [0, 1],
      [2, 3],
    ],
    '5\n6\n4\n3\n2\n1\n',
  ],
] as const)('sorts %s', (_name, ranges, expected) => {
  const view = open(ranges)
  // Offset 12 is the end of the text. The space goes in and out again, so the sort starts from DOC
  // with edits already in the history.
  view.dispatch({ changes: { from: 12, insert: ' ' } })
  view.dispatch({ changes: { from: 12, to: 13 } })
  runLineOperation(view, 'sort')
  expect(view.state.doc.toString()).toBe(expected)
  undo(view)
  expect(view.state.doc.toString()).toBe(DOC)
  view.destroy()
})

it('the next operation takes the same lines, however little of them was selected', () => {
  // From the end of 5 to the end of 3. If the selection were lost after the first sort, the second
  // would take the whole text and put 1 first.
  const view = open([[3, 7]])
  runLineOperation(view, 'sort')
  runLineOperation(view, 'sort')
  expect(view.state.doc.toString()).toBe('6\n3\n4\n5\n2\n1\n')
  view.destroy()
})
