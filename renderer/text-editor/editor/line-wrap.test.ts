// @vitest-environment jsdom
import { Compartment, Text } from '@codemirror/state'
import { expect, it } from 'vitest'
import { WRAP_MAX_LINE_CHARS } from '../../../shared/limits'
import { buildWrapCompartment, wrapAllowed } from './line-wrap'
import { viewOf } from './testing'

const longest = 'x'.repeat(WRAP_MAX_LINE_CHARS)

it('lines wrap up to a million letters', () => {
  // A string and a Text are measured in different ways, so both are tried.
  for (const read of [(text: string) => text, (text: string) => Text.of(text.split('\n'))]) {
    expect(wrapAllowed(read(`a\n${longest}\nb`))).toBe(true)
    expect(wrapAllowed(read(`a\n${longest}x\nb`))).toBe(false)
  }
})

it('the edit that makes an endless line ends the wrapping, for good', () => {
  const wrap = new Compartment()
  // The whole text is over the limit from the start, so the edited lines themselves must be
  // measured.
  const doc = `${longest}\n${longest}`
  const view = viewOf({ doc, extensions: wrap.of(buildWrapCompartment(doc, wrap).extension) })
  const wraps = () => view.contentDOM.classList.contains('cm-lineWrapping')
  view.dispatch({ changes: { from: 0, insert: '\n' } })
  expect(wraps()).toBe(true)
  view.dispatch({ changes: { from: 1, insert: 'x' } })
  expect(wraps()).toBe(false)
  // The first line break and 99 letters go, and the line would fit again. But what watches the
  // edits went with the wrapping.
  view.dispatch({ changes: { from: 0, to: 100 } })
  expect(wraps()).toBe(false)
})
