// @vitest-environment jsdom
import { EditorView } from '@codemirror/view'
import { expect, it, vi } from 'vitest'
import type { CodeHistoryState, UndoCache } from '../workspace'
import { createTextView, type TextView } from './text-view'

// There is no layout to measure.
Range.prototype.getClientRects = () => [] as unknown as DOMRectList

function open(body: string, kept?: CodeHistoryState) {
  const place = document.createElement('div')
  const histories: CodeHistoryState[] = kept ? [kept] : []
  const onStatsChange = vi.fn()
  const text: TextView = createTextView(place, {
    body,
    language: 'plain',
    undoCache: {
      getCodeHistory: () => histories.at(-1),
      setCodeHistory: (state: CodeHistoryState) => histories.push(state),
      loadPersisted: async () => null,
      onFlush: () => () => {},
    } as unknown as UndoCache, // a text page uses no more of it
    onEdit: vi.fn(),
    onBody: vi.fn(),
    onHistory: vi.fn(),
    onStatsChange,
  })
  const view = EditorView.findFromDOM(place)!
  const type = (insert: string, at = view.state.doc.length) =>
    view.dispatch({ changes: { from: at, insert } })
  return { text, view, type, histories, onStatsChange }
}

it('tells its numbers as soon as it is open', () => {
  const { onStatsChange } = open('раз\nдва')
  expect(onStatsChange).toHaveBeenCalledWith(expect.objectContaining({ lines: 2, words: 2 }))
})

it('a text from outside never takes the place of what is being typed', () => {
  const { text, type } = open('раз')
  type(' два')
  text.showBody('чужое')
  expect(text.readBody()).toBe('раз два')
})

it('a text from outside leaves the caret in its line, and its change to nobody’s undo', () => {
  const { text, view, type } = open('один\nдва')
  type('!')
  view.dispatch({ selection: { anchor: view.state.doc.length } })
  text.readBody()
  text.showBody('ноль\nодин\nдва!')
  expect(view.state.selection.main.head).toBe('ноль\nодин\nдва!'.length)
  text.undo()
  expect(text.readBody()).toBe('ноль\nодин\nдва')
})

it.each([
  ['a file from Windows keeps its line breaks', 'a\r\nb', 'a\r\nb!'],
  ['mixed line breaks become one kind', 'a\r\nb\nc', 'a\nb\nc!'],
])('%s', (_name, body, edited) => {
  const { text, type } = open(body)
  expect(text.readBody()).toBe(body)
  type('!')
  expect(text.readBody()).toBe(edited)
})

it('the undo history comes back for the same text only', () => {
  const first = open('раз')
  first.type(' два')
  const body = first.text.readBody()
  first.text.destroy()
  const kept = first.histories.at(-1)

  const same = open(body, kept)
  same.text.undo()
  expect(same.text.readBody()).toBe('раз')
  const other = open('другое', kept)
  other.text.undo()
  expect(other.text.readBody()).toBe('другое')
})
