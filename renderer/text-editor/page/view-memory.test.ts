// @vitest-environment jsdom
import { EditorView } from '@codemirror/view'
import { expect, it } from 'vitest'
import { rememberView } from './view-memory'

// There is no layout to measure.
Range.prototype.getClientRects = () => [] as unknown as DOMRectList
// jsdom reports no offset parent, which rememberView takes for a hidden editor whose place isn't
// worth keeping. Without this the caret would not be saved.
Object.defineProperty(HTMLElement.prototype, 'offsetParent', { get: () => document.body })

// "|" is where the caret was, and is.
it.each([
  ['above', 'один\nдва| три', 'ноль\nодин\nдва| три'],
  ['behind', 'один\nдва|', 'один\nдва| три'],
  ['in its word', 'один\nдва| три', 'один\nдвадцать| три'],
  ['by as many letters', 'один\nдва| три', 'одна\nдва| три'],
  ['by taking its line away', 'один\nдва|\nтри', 'один\n|три'],
  ['nowhere', 'один\nд|ва', 'один\nд|ва'],
])('a text that others changed %s opens where its words went', (name, before, now) => {
  // The case name serves as item id: both openings of a case share their memory, and the cases
  // don't mix. The bar is taken out and sets no caret.
  const open = (marked: string) => {
    const view = new EditorView({ doc: marked.replace('|', ''), parent: document.body })
    return { view, leave: rememberView(view, name) }
  }
  const left = open(before)
  left.view.dispatch({ selection: { anchor: before.indexOf('|') } })
  // Leaving saves caret and text, which the second opening compares with its own.
  left.leave()
  const { view } = open(now)
  const { head } = view.state.selection.main
  expect(`${view.state.sliceDoc(0, head)}|${view.state.sliceDoc(head)}`).toBe(now)
})
