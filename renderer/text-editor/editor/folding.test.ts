// @vitest-environment jsdom

import { javascript } from '@codemirror/lang-javascript'
import { json } from '@codemirror/lang-json'
import { ensureSyntaxTree, foldable, StreamLanguage } from '@codemirror/language'
import { shell } from '@codemirror/legacy-modes/mode/shell'
import { EditorState, type Extension } from '@codemirror/state'
import { expect, it, vi } from 'vitest'
import {
  applyStoredFolds,
  braceFoldService,
  codeFoldingWithPlaceholder,
  moveFoldedDown,
  moveFoldedUp,
  noteCodeFoldListener,
  serializeCodeFolds,
} from './folding'
import { viewOf } from './testing'

/**
 * A stream grammar tells strings and comments apart but knows no blocks, so here it is the brace
 * service that has to fold.
 */
const bash = StreamLanguage.define(shell)

// The last column is the text that gets hidden, without its braces, or null where the first line
// doesn't fold. In the fourth case the closing brace stands 50,003 letters after the opening one,
// beyond the 50,000 that are scanned.
it.each<[string, Extension, string, string | null]>([
  ['a block of braces without a grammar', [], 'a {\nb\n}', '\nb\n'],
  ['one that never closes', [], 'a {\nb', null],
  ['one that closes in its own line', [], 'a {}\n', null],
  ['one of 50,001 letters', [], `a {\n${'b'.repeat(50_000)}\n}`, null],
  ['in a shell script', bash, 'f() {\n  ls\n}', '\n  ls\n'],
  ['in a string', bash, 'echo "a {\nb }"', null],
  ['in a comment', bash, '# a {\nb\n}', null],
  ['an object of JSON, by its own grammar', json(), '{\n"a": 1\n}', '\n"a": 1\n'],
  ['a block of JavaScript, by its own grammar', javascript(), 'if (a) {\nb\n}', '\nb\n'],
])('folds %s', (_name, language, doc, hidden) => {
  const first = EditorState.create({ doc, extensions: [language, braceFoldService] })
  // On a busy machine the grammar may not be through by itself. The next state has its result.
  ensureSyntaxTree(first, doc.length, 5000)
  const { state } = first.update({})
  const { from, to } = state.doc.line(1)
  const range = foldable(state, from, to)
  expect(range && state.sliceDoc(range.from, range.to)).toBe(hidden)
})

it('what is folded tells how much, and begins to tell what', () => {
  const view = viewOf({ doc: 'a {\n  first\nb\n}', extensions: codeFoldingWithPlaceholder })
  applyStoredFolds(view, '[{"from":3,"to":14}]')
  const placeholder = view.dom.querySelector<HTMLElement>('.cm-foldPlaceholder')
  expect(placeholder?.textContent).toBe('⋯ 3 строки')
  expect(placeholder?.dataset.tip).toBe('Развернуть · first')
  placeholder?.click()
  // With nothing folded the list is empty text, not `[]`.
  expect(serializeCodeFolds(view.state)).toBe('')
})

// The text has 8 letters, so 99 lies outside it. A wrong range is dropped alone, while an entry
// that is no object, such as null, drops the whole list.
it.each([
  ['both', '[{"from":0,"to":2},{"from":3,"to":5}]', '[{"from":0,"to":2},{"from":3,"to":5}]'],
  ['the one that is in the text', '[{"from":0,"to":2},{"from":3,"to":99}]', '[{"from":0,"to":2}]'],
  ['none of turned ranges and words', '[{"from":2,"to":1},{"from":"0","to":2}]', ''],
  ['nothing from null among them', '[{"from":0,"to":2},null]', ''],
  ['nothing from another record', '{"from":0,"to":2}', ''],
  ['nothing from broken text', '[{"from":0', ''],
  ['nothing from nothing', ' ', ''],
])('a stored list folds %s', (_name, stored, folded) => {
  const onFolds = vi.fn()
  const extensions = [codeFoldingWithPlaceholder, noteCodeFoldListener(onFolds)]
  const view = viewOf({ doc: 'ab\ncd\nef', extensions })
  applyStoredFolds(view, stored)
  expect(serializeCodeFolds(view.state)).toBe(folded)
  // All restored folds go out in one transaction, so the listener hears one list, and none when no
  // fold was valid.
  expect(onFolds.mock.calls).toEqual(folded ? [[folded]] : [])
})

// The numbers are places of the caret: 0 is before `A`, 9 just after `B`, and 16 before `end`. At
// either edge of the text nothing moves.
it.each([
  ['down past a folded one', moveFoldedDown, 0, 'B\n b\n b\nA\n a\n a\nend'],
  ['up past a folded one', moveFoldedUp, 9, 'B\n b\n b\nA\n a\n a\nend'],
  ['up past one line', moveFoldedUp, 16, 'A\n a\n a\nend\nB\n b\n b'],
  ['down from the last line', moveFoldedDown, 16, 'A\n a\n a\nB\n b\n b\nend'],
  ['up from the first line', moveFoldedUp, 0, 'A\n a\n a\nB\n b\n b\nend'],
])('a line moves %s, and each keeps its folded text', (_name, move, caret, moved) => {
  const view = viewOf({ doc: 'A\n a\n a\nB\n b\n b\nend', extensions: codeFoldingWithPlaceholder })
  // Each fold begins at the end of its heading, at 1 and 9, and hides the two lines below.
  applyStoredFolds(view, '[{"from":1,"to":7},{"from":9,"to":15}]')
  view.dispatch({ selection: { anchor: caret } })
  move(view)
  expect(view.state.doc.toString()).toBe(moved)
  // One letter before the fold is its heading, so each piece shows which lines that heading hides.
  const hidden = JSON.parse(serializeCodeFolds(view.state)).map(
    ({ from, to }: { from: number; to: number }) => view.state.sliceDoc(from - 1, to),
  )
  // Sorted, since a move may change which fold comes first.
  expect(hidden.sort()).toEqual(['A\n a\n a', 'B\n b\n b'])
})
