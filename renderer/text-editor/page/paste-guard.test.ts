// @vitest-environment jsdom
import { EditorState } from '@codemirror/state'
import { beforeEach, expect, it } from 'vitest'
import { MAX_EDIT_TEXT_BYTES } from '../../../shared/limits'
import { useToastStore } from '../../ui'
import { viewOf } from '../editor/testing'
import { insertedBytes, pasteGuard } from './paste-guard'

const toasts = () => useToastStore.getState().toasts.length
/**
 * This letter takes two bytes in UTF-8, so half as many letters as the cap has bytes fill it, and
 * one more dot goes over.
 */
const full = 'я'.repeat(MAX_EDIT_TEXT_BYTES / 2)

// The toast store outlives a test, and the counts below start from zero.
beforeEach(() => useToastStore.setState({ toasts: [] }))

// With three carets, `a\nb\nc` has a line for each: its 5 bytes lose the two line breaks, which
// leaves 3. `a\nb` doesn't match and goes in whole three times, 3 × 3 = 9.
it.each([
  ['one caret', 'ab\nc', 1, 4],
  ['as many lines as carets', 'a\nb\nc', 3, 3],
  ['fewer lines', 'a\nb', 3, 9],
  ['more lines', 'a\nb\nc\n', 3, 18],
])('a paste of %s is counted as it goes in', (_name, text, carets, bytes) => {
  expect(insertedBytes(text, carets)).toBe(bytes)
})

it.each([
  ['a paste up to the cap', 'input.paste', full, true],
  ['a paste over it', 'input.paste', `${full}.`, false],
  ['a drop over it', 'input.drop', `${full}.`, false],
  ['typing over it', 'input.type', `${full}.`, true],
])('%s', (_name, userEvent, insert, isTaken) => {
  // There is no view here, so the transaction filter is tested without the paste handler.
  const state = EditorState.create({ extensions: pasteGuard() })
  const { doc } = state.update({ changes: { from: 0, insert }, userEvent }).state
  expect(doc.length).toBe(isTaken ? insert.length : 0)
  expect(toasts()).toBe(isTaken ? 0 : 1)
})

it('what is replaced makes room', () => {
  const view = viewOf(EditorState.create({ doc: full, extensions: pasteGuard() }))
  const paste = (text: string) => {
    // A plain event gets its clipboard data by hand, and goes through the handler of a real view.
    const event = new Event('paste', { bubbles: true, cancelable: true })
    const getData = (type: string) => (type === 'text/plain' ? text : '')
    view.contentDOM.dispatchEvent(Object.assign(event, { clipboardData: { getData } }))
  }
  paste('ё')
  expect([view.state.doc.length, toasts()]).toEqual([full.length, 1])
  // Two selected letters free 4 bytes and the pasted one takes 2, so the text ends one letter
  // shorter.
  view.dispatch({ selection: { anchor: 0, head: 2 } })
  paste('ё')
  expect(view.state.doc.length).toBe(full.length - 1)
})
