// @vitest-environment jsdom
import { json } from '@codemirror/lang-json'
import { ensureSyntaxTree } from '@codemirror/language'
import { EditorState } from '@codemirror/state'
import type { EditorView } from '@codemirror/view'
import { expect, it, vi } from 'vitest'
import { hexSwatchExtension } from './hex-swatches'
import { indentGuides } from './indent-guides'
import { lineGutter } from './line-gutter'
import { viewOf } from './testing'

const marksOf = (view: EditorView) => ({
  folds: [...view.dom.querySelectorAll('.cm-foldGutter .cm-gutterElement')]
    .slice(1)
    .map(({ textContent }) => textContent),
  levels: [...view.dom.querySelectorAll<HTMLElement>('.cm-line')].map(line =>
    line.style.getPropertyValue('--levels'),
  ),
  colors: view.dom.querySelectorAll('.cm-hex-swatch').length,
})

// A busy machine leaves the grammar no time. The next state has its result.
function parse(view: EditorView): void {
  ensureSyntaxTree(view.state, view.state.doc.length, 5000)
  view.dispatch({})
}

it.each([
  ['a letter within a line', '{\n  "a": [\n    "#abc|"\n  ]\n}', 'x'],
  ['a colour that comes to be', '{\n  "a": "#ab|"\n}', 'c'],
  ['a deeper line', '{\n  |"a": [\n  ]\n}', '  '],
  ['the bracket that opens a block', '{\n  "a": |\n    1\n  ]\n}', '['],
])('marks are after %s what they are in a text opened anew', (_name, marked, insert) => {
  vi.useFakeTimers()
  const at = marked.indexOf('|')
  const extensions = [json(), lineGutter, hexSwatchExtension(), indentGuides()]
  const open = (doc: string, anchor: number) => {
    const view = viewOf(EditorState.create({ doc, extensions, selection: { anchor } }))
    parse(view)
    return view
  }
  const view = open(marked.replace('|', ''), at)
  view.dispatch({
    changes: { from: at, insert },
    selection: { anchor: at + insert.length },
    userEvent: 'input.type',
  })
  parse(view)
  vi.advanceTimersByTime(1000)
  expect(marksOf(view)).toEqual(marksOf(open(marked.replace('|', insert), at + insert.length)))
  vi.useRealTimers()
})
