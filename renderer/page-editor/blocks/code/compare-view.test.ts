// @vitest-environment jsdom
import type { EditorView as CodeView } from '@codemirror/view'
import { afterAll, afterEach, beforeEach, expect, it, vi } from 'vitest'
import { EditorSession } from '../../editor/editor-session'
import { NO_SEARCH_FLAGS, replaceMatches, searchNote } from '../../search/note-search'
import type { CodePane } from './code-pane'
import { codePanesAt } from './registry'

let session: EditorSession

beforeEach(() => {
  // Time stands still unless a test advances it, so a test decides itself whether two edits are
  // made at one instant or a second apart.
  vi.useFakeTimers()
  Element.prototype.scrollIntoView = () => {}
  Element.prototype.checkVisibility = () => false
  // jsdom does no layout and lacks these methods of ranges, which CodeMirror calls when it
  // measures text. Empty results are enough, since the tests check texts and selections, not
  // positions on the screen.
  Range.prototype.getClientRects = () => [] as unknown as DOMRectList
  Range.prototype.getBoundingClientRect = () => new DOMRect()
})
afterEach(() => {
  session.destroy()
  document.body.replaceChildren()
  vi.useRealTimers()
})

// Grammars are on their way.
afterAll(() => vi.dynamicImportSettled())

function open(value: string): void {
  const place = document.createElement('div')
  document.body.append(place)
  session = new EditorSession(place, {
    itemId: null,
    value,
    baseFontPx: 14,
    undoCache: null,
    events: { onChange() {} },
    getScrollContainer: () => null,
  })
}

// Of the first block: one half, or two.
const panes = () => codePanesAt(session.view, 0)
const texts = () => panes().map(({ code }) => code.state.doc.toString())
const [LEFT, RIGHT] = [0, 1]

function codeOf(side: number): CodeView {
  return (panes()[side] as CodePane).code
}

/**
 * Inserts as a user's input and lets a second pass, so that timers due within it have run before
 * the texts are read.
 */
function write(side: number, insert: string, from = 0): void {
  codeOf(side).dispatch({ changes: { from, insert }, userEvent: 'input' })
  vi.advanceTimersByTime(1000)
}

function press(side: number, action: string): void {
  panes()[side]?.dom.querySelector<HTMLElement>(`.note-code-${action}-btn`)?.click()
}

/**
 * Builds a comparison through the button, as a user would. The left text goes in front of the two
 * line breaks an empty block starts with, so 'a' reads 'a\n\n' in the tests, while the right text
 * replaces them and 'b' stays 'b'.
 */
function compare(left: string, right: string, language = 'python'): void {
  open(
    `<div class="note-code-block" data-lang="${language}" data-lang-pinned="true"></div><p>x</p>`,
  )
  write(LEFT, left)
  press(LEFT, 'compare')
  codeOf(RIGHT).dispatch({ changes: { from: 0, to: 2, insert: right } })
}

const marked = (side: number) =>
  [...(panes()[side]?.dom.querySelectorAll('.cm-note-diff-line') ?? [])].map(
    line => line.textContent,
  )

it('puts a second text beside a block, which stays when the comparison is closed', () => {
  open('<div class="note-code-block" data-lang="python" data-source="x = 1"></div>')
  press(LEFT, 'compare')
  expect(texts()).toEqual(['x = 1', '\n\n'])
  expect(codeOf(RIGHT).state.selection.main).toMatchObject({ from: 0, to: 2 })
  write(RIGHT, 'x = 2')
  const stored = session.getValue()
  expect(stored.match(/note-code-source-store/g)).toHaveLength(2)

  press(RIGHT, 'compare')
  expect(texts()).toEqual(['x = 1'])
  expect(session.view.state.doc.firstChild?.attrs.language).toBe('python')
  session.undo()
  expect(texts()).toEqual(['x = 1', 'x = 2\n\n'])
  expect(session.getValue()).toBe(stored)
})

it('undoes what was written in each half, and nothing else', () => {
  compare('a', 'b')
  vi.advanceTimersByTime(1000)
  write(LEFT, 'один ')
  write(RIGHT, 'два ')
  session.undo()
  expect(texts()).toEqual(['один a\n\n', 'b'])
  session.undo()
  expect(texts()).toEqual(['a\n\n', 'b'])
  session.redo()
  session.redo()
  expect(texts()).toEqual(['один a\n\n', 'два b'])
})

it('undoes one place after the other, however quickly they were written', () => {
  compare('a', 'b')
  const type = (side: typeof LEFT | typeof RIGHT, from: number, insert: string) => {
    const code = codeOf(side)
    code.dispatch({ selection: { anchor: from } })
    const selection = { anchor: from + insert.length }
    code.dispatch({ changes: { from, insert }, selection, userEvent: 'input.type' })
  }
  // '1' and '2' follow each other in one place and make one step; '3' is in the other half and '4'
  // at another place, so each is a step of its own. Three undos thus take back 4, then 3, then 12.
  type(LEFT, 1, '1')
  type(LEFT, 2, '2')
  type(RIGHT, 1, '3')
  type(LEFT, 0, '4')
  session.undo()
  expect(texts()).toEqual(['a12\n\n', 'b3'])
  session.undo()
  expect(texts()).toEqual(['a12\n\n', 'b'])
  session.undo()
  expect(texts()).toEqual(['a\n\n', 'b'])
})

it('keeps each half when both are written at once and the comparison is closed', () => {
  compare('a', 'b')
  for (const [side, insert] of [
    [LEFT, '1'],
    [RIGHT, '2'],
    [LEFT, '3'],
  ] as const) {
    codeOf(side).dispatch({ changes: { from: 0, insert }, userEvent: 'input.type' })
  }
  // No time has passed since the last letter. Closing must still carry over '1' and '3', each
  // inserted at the start, hence '31a', and one undo must bring back the right half with its '2'.
  press(LEFT, 'compare')
  expect(texts()).toEqual(['31a\n\n'])
  session.undo()
  expect(texts()).toEqual(['31a\n\n', '2b'])
})

it('marks the lines that differ, as they are written and undone', () => {
  compare('a\nb', 'a\nc\n\n')
  vi.advanceTimersByTime(1000)
  expect(marked(LEFT)).toEqual([])
  press(LEFT, 'diff')
  // The lines are a, b and two empty ones against a, c and two empty ones, so only the second
  // differs.
  expect([marked(LEFT), marked(RIGHT)]).toEqual([['b'], ['c']])
  write(RIGHT, '!', 1)
  expect([marked(LEFT), marked(RIGHT)]).toEqual([
    ['a', 'b'],
    ['a!', 'c'],
  ])
  session.undo()
  expect([marked(LEFT), marked(RIGHT)]).toEqual([['b'], ['c']])
  press(RIGHT, 'diff')
  expect(marked(LEFT)).toEqual([])
})

it('steps through the differences of each half, from where the other one was', () => {
  compare('1\n2\n3\n4\n5\n', 'a')
  press(LEFT, 'diff')
  const lineAfter = (side: number, action: string) => {
    press(side, action)
    const { doc, selection } = codeOf(side).state
    return doc.lineAt(selection.main.head).number
  }
  expect(lineAfter(LEFT, 'diff-prev')).toBe(8)
  expect(lineAfter(LEFT, 'diff-next')).toBe(1)
  expect(lineAfter(LEFT, 'diff-next')).toBe(2)
  expect(lineAfter(RIGHT, 'diff-prev')).toBe(1)
})

it('never lets an empty half take the other one with it', () => {
  compare('важное', '')
  const backspace = new KeyboardEvent('keydown', { key: 'Backspace', bubbles: true })
  // In a plain block this key, pressed at the start of an empty text, replaces the whole block by
  // a paragraph.
  codeOf(RIGHT).contentDOM.dispatchEvent(backspace)
  expect(texts()[LEFT]).toContain('важное')
})

it('is searched and replaced like the rest of the page', () => {
  compare('слово', 'и слово')
  const { doc, tr } = session.view.state
  const { matches } = searchNote(doc, 'слово', NO_SEARCH_FLAGS)
  expect(matches).toHaveLength(2)
  session.view.dispatch(replaceMatches(tr, matches, 'дело'))
  expect(texts()).toEqual(['дело\n\n', 'и дело'])
})

it('draws nothing of foreign markup but its texts', () => {
  const foreign = '<img src="x" onerror="alert(1)"><div class="note-code-block">код</div>'
  open(`<div class="note-code-compare" onclick="alert(1)">${foreign}</div>`)
  const { tr } = session.view.state
  const html = `<div class="note-code-compare">${foreign}${foreign}</div>`
  session.view.dispatch(tr.setNodeAttribute(0, 'html', html))
  expect(texts()).toEqual(['код', 'код'])
  expect(session.view.dom.querySelector('img, [onerror], [onclick]')).toBeNull()
})

it('gives the lines it offers for a pasted text, and tells JSON whatever was chosen', () => {
  compare('x', '')
  const { contentDOM } = codeOf(RIGHT)
  const clipboardData = { getData: () => '{"a": 1}' }
  // The caret stands between the two breaks, yet the pasted text must replace both and not leave
  // them around it.
  codeOf(RIGHT).dispatch({ changes: { from: 0, insert: '\n\n' }, selection: { anchor: 1 } })
  contentDOM.dispatchEvent(Object.assign(new Event('paste'), { clipboardData }))
  vi.advanceTimersByTime(20)
  expect(texts()[RIGHT]).toBe('{"a": 1}')
  const languages = () => panes().map(({ attrs }) => attrs.language)
  // The block was pinned to python, but the pasted JSON changes the language of its own half
  // alone.
  expect(languages()).toEqual(['python', 'json'])
  write(LEFT, 'y')
  expect(languages()).toEqual(['python', 'json'])

  // The next comparison overwrites the session variable, so the first session has to be destroyed
  // here; afterEach only sees the second.
  session.destroy()
  compare('x', '', 'kotlin')
  write(LEFT, 'y')
  expect(languages()).toEqual(['kotlin', 'kotlin'])
})
