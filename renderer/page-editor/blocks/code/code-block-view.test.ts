// @vitest-environment jsdom
import { foldEffect } from '@codemirror/language'
import type { EditorView as CodeView } from '@codemirror/view'
import { act, createElement } from 'react'
import { createRoot } from 'react-dom/client'
import { afterAll, afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { PageBridge } from '../../../../bridge/page-bridge'
import { LocaleProvider } from '../../../ui'
import { EditorSession } from '../../editor/editor-session'
import { codeEditorAt } from './registry'

/**
 * Set by `open` and destroyed after each test, so a test that opens a page need not close it.
 */
let session: EditorSession

beforeEach(() => {
  // Delayed work, such as finding the language, runs only when a test moves the clock.
  vi.useFakeTimers()
  // jsdom has no layout, so what scrolls or measures gets a body that does nothing or finds
  // nothing.
  Element.prototype.scrollIntoView = () => {}
  Element.prototype.checkVisibility = () => false
  Range.prototype.getClientRects = () => [] as unknown as DOMRectList
})
afterEach(() => {
  // Some tests have destroyed their session themselves, so a second call must do no harm.
  session.destroy()
  document.body.replaceChildren()
  vi.useRealTimers()
})

// Grammars are on their way.
afterAll(() => vi.dynamicImportSettled())

/**
 * The source goes through `dataset` so that `outerHTML` escapes its quotes. The class and
 * attributes are then put behind the first `<div`: `open('x = 1', 'data-lang="python"')` gives a
 * div with that class, that language and `data-source="x = 1"`.
 */
function open(source: string, attributes = '', above = ''): CodeView {
  const place = document.createElement('div')
  document.body.append(place)
  const block = document.createElement('div')
  block.dataset.source = source
  session = new EditorSession(place, {
    itemId: null,
    value: above + block.outerHTML.replace('<div', `<div class="note-code-block" ${attributes}`),
    baseFontPx: 14,
    undoCache: null,
    events: { onChange() {} },
    getScrollContainer: () => null,
  })
  // A paragraph of one letter takes three positions: its start, the letter and its end. So `above`
  // has to be just that for the block to stand at 3.
  const code = codeEditorAt(session.view, above ? 3 : 0)
  if (!code) throw new Error('The page has no block of code')
  return code
}

/**
 * Reads the first node of the page anew with each call. With something above the block this would
 * not be the block.
 */
const stored = () => session.view.state.doc.firstChild?.attrs

/**
 * Types and then lets a second pass, so that what waits for a pause in the writing has run before
 * the test looks.
 */
function write(code: CodeView, insert: string, from = 0): void {
  code.dispatch({ changes: { from, insert }, userEvent: 'input' })
  vi.advanceTimersByTime(1000)
}

it('stores nothing for an empty block, and what is written with the lines it had', () => {
  const code = open('')
  // An empty block shows three lines, that is two line breaks, though its stored source is empty.
  expect(code.state.doc.lines).toBe(3)
  expect(stored()?.source).toBe('')
  write(code, 'привет')
  expect(stored()?.source).toBe('привет\n\n')
  // Takes out the six letters of "привет". Two bare line breaks remain, and they count as nothing
  // written.
  code.dispatch({ changes: { from: 0, to: 6 } })
  expect(stored()?.source).toBe('')
})

it('takes no paste with which the page could not be saved any more', () => {
  const code = open('x = 1')
  const paste = (text: string) => {
    // The handler needs only `getData`, so a plain event with that one method will do for a paste.
    const clipboardData = { getData: () => text }
    code.contentDOM.dispatchEvent(Object.assign(new Event('paste'), { clipboardData }))
  }
  // Refused as a whole, not cut short. The small paste after it shows that the block still takes
  // others.
  paste('x'.repeat(6_000_000))
  expect(stored()?.source).toBe('x = 1')
  paste('y')
  expect(stored()?.source).toBe('yx = 1')
})

it('takes in several lines that come at once', () => {
  const code = open('')
  const options = { inputType: 'insertText', data: 'a\nb', cancelable: true }
  // `dispatchEvent` returns false when the event was cancelled: the editor puts the text in itself
  // and the browser does not.
  expect(code.contentDOM.dispatchEvent(new InputEvent('beforeinput', options))).toBe(false)
  expect(stored()?.source).toBe('a\nb\n\n')
})

it('finds the language of what is written, and undoes both with one press', () => {
  const code = open('')
  write(code, '{"a": [1, 2]}')
  // Found and not chosen, so it isn't pinned.
  expect(stored()).toMatchObject({ language: 'json', langPinned: false })
  session.undo()
  expect(stored()).toMatchObject({ language: 'plaintext', source: '' })
  // Time passes over the undone state as well. A change made in that pause would take the redo
  // away.
  vi.advanceTimersByTime(1000)
  session.redo()
  expect(stored()).toMatchObject({ language: 'json', source: '{"a": [1, 2]}\n\n' })
  expect(code.state.doc.toString()).toBe('{"a": [1, 2]}\n\n')
})

it('gives back what was erased right after it was typed', () => {
  const code = open('')
  const edit = (from: number, to: number, insert = '') =>
    code.dispatch({ changes: { from, to, insert }, userEvent: insert ? 'input.type' : 'delete' })
  // No time passes between these edits. The two pieces of "слово" join into one step, and the
  // deletion is a step of its own, which the first undo takes back.
  edit(0, 0, 'сло')
  edit(3, 3, 'во')
  edit(0, 5)
  session.undo()
  expect(stored()?.source).toBe('слово\n\n')
  // Typing over the word and typing on make one step, "яма". One undo brings back "слово", the
  // next one the empty block.
  edit(0, 5, 'я')
  edit(1, 1, 'ма')
  session.undo()
  expect(stored()?.source).toBe('слово\n\n')
  session.undo()
  expect(stored()?.source).toBe('')
})

it('has the caret behind a word that comes back, so that one goes on writing there', () => {
  const code = open('let x')
  code.focus()
  // "let x" has 5 characters and " = 1" has 4, so the caret goes to 9, back to 5 with the undo and
  // to 9 again with the redo.
  code.dispatch({ changes: { from: 5, insert: ' = 1' }, selection: { anchor: 9 } })
  session.undo()
  expect(code.state.selection.main.head).toBe(5)
  session.redo()
  expect(code.state.selection.main.head).toBe(9)
})

it('leaves the caret in its line while others change those around it', () => {
  const code = open('eins\nzwei\ndrei')
  code.focus()
  // Position 9 is the end of "zwei". The new source adds " und" above and below it; the four
  // characters above move the caret to 13, still the end of that line.
  code.dispatch({ selection: { anchor: 9 } })
  const source = 'eins und\nzwei\ndrei und'
  session.view.dispatch(session.view.state.tr.setNodeAttribute(0, 'source', source))
  expect(code.state.doc.toString()).toBe(source)
  expect(code.state.selection.main.head).toBe(13)
})

it('is read and left with the letters that were typed a moment ago', () => {
  const code = open('')
  // Unlike `write`, this lets no time pass, so the change is still pending when the test reads the
  // page.
  const type = (insert: string) =>
    code.dispatch({ changes: { from: 0, insert }, userEvent: 'input.type' })
  const onChange = vi.fn()
  const onPendingEditChange = vi.fn()
  session.events = { onChange, onPendingEditChange }
  type('в')
  expect(onPendingEditChange).toHaveBeenLastCalledWith(true)
  expect(session.getValue()).toContain('>в\n')
  type('б')
  // Closing has to hand over what is pending. Both letters went in at 0, hence "бв".
  session.destroy()
  expect(onChange).toHaveBeenLastCalledWith(expect.stringContaining('>бв\n'))
})

it('keeps a language that the user has chosen', () => {
  // The same JSON changes the language of a block that isn't pinned.
  write(open('x = 1', 'data-lang="python" data-lang-pinned="true"'), '{"a": [1, 2]}\n')
  expect(stored()?.language).toBe('python')
})

it('folds the same lines again, wherever they have moved', () => {
  const code = open('a {\n  b\n}')
  // From the end of the first line, 3, to the closing brace, 8.
  code.dispatch({ effects: foldEffect.of({ from: 3, to: 8 }) })
  expect(stored()?.folds).toBe('[{"from":3,"to":8}]')
  // Three characters in front move both ends of the fold by three, to 6 and 11.
  write(code, 'до\n')
  expect(stored()?.folds).toBe('[{"from":6,"to":11}]')
})

it('can still redo after something was folded', () => {
  const code = open('a {\n  b\n}')
  write(code, 'после', 9)
  session.undo()
  // A fold is stored in the page too, yet it must not count as a new edit, which would clear what
  // can be redone.
  code.dispatch({ effects: foldEffect.of({ from: 3, to: 8 }) })
  expect(session.redo()).toBe(true)
  expect(stored()?.source).toBe('a {\n  b\n}после')
})

it('shows a text from Windows once, and the search finds its places', () => {
  const code = open('раз\r\nдва')
  expect(code.state.doc.toString()).toBe(stored()?.source)
  // With `\r\n` turned into `\n` the text has 7 characters, so 7 is its end. A `\r` left in one of
  // the two texts would shift each place behind it.
  write(code, '!', 7)
  expect(session.view.dom.querySelectorAll('.cm-editor')).toHaveLength(1)
  expect(stored()?.source).toBe('раз\nдва!')
})

it('covers the page until something else of it changes', () => {
  // The page ends with it, until something is written there.
  const code = open('x = 1', 'data-lang="python" data-lang-pinned="true"', '<p>а</p>')
  expect(session.view.state.doc.childCount).toBe(2)
  const { dom } = session.view
  const isMaximized = () => dom.querySelector('[data-maximized]') !== null
  // Looks for the button with each press, as the block may have been drawn anew.
  const press = () => dom.querySelector<HTMLElement>('.note-code-maximize-btn')?.click()
  press()
  // Writing in the block itself leaves it large. Text put in elsewhere ends that, and so does an
  // undo that takes such text back.
  write(code, 'y')
  expect(isMaximized()).toBe(true)
  const { state } = session.view
  session.view.dispatch(state.tr.insertText('ниже', state.doc.content.size - 1))
  expect(isMaximized()).toBe(false)
  press()
  session.undo()
  expect(isMaximized()).toBe(false)
})

it('leaves Escape to a picture that is shown large beside it, and has it from nowhere', () => {
  const { dom } = open('x = 1')
  dom.closest('.note-code-block')?.querySelector<HTMLElement>('.note-code-maximize-btn')?.click()
  const picture = document.createElement('dialog')
  document.body.append(picture)
  for (const [target, isCovering] of [
    [picture, true],
    [document.body, false],
  ] as const) {
    // The order counts: Escape on the dialog leaves the block large, and the same key on the body
    // then makes it small, though nothing in the block has the focus.
    target.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape', bubbles: true }))
    expect(document.querySelector('[data-maximized]') !== null).toBe(isCovering)
  }
  picture.remove()
})

it('collapses to a line that tells what it holds, and opens from there', () => {
  open('{\n}', 'data-lang="json" data-collapsed="true"')
  const bar = session.view.dom.querySelector<HTMLElement>('.note-code-collapsed-bar')
  expect(bar?.textContent).toBe('JSON · 2 строки')
  bar?.click()
  // Opening is a step of the page like any other, so an undo collapses the block again.
  expect(stored()?.collapsed).toBe(false)
  session.undo()
  expect(session.view.dom.querySelector('.note-code-collapsed-bar')).not.toBeNull()
})

it('gives way to its lines, each a paragraph', () => {
  open(' a\t\tb \n\n  c\n\n')
  session.view.dom.querySelector<HTMLElement>('.note-code-unwrap-btn')?.click()
  // Runs of blanks become one space, the ends of lines are trimmed, an empty line between others
  // stays as an empty paragraph, and those at the end are dropped.
  expect(session.getValue()).toBe('<p>a b</p><p><br></p><p>c</p>')
  open(Array(5001).fill('x').join('\n'))
  session.view.dom.querySelector<HTMLElement>('.note-code-unwrap-btn')?.click()
  // 5001 letters and the 5000 breaks between them: so many lines are not turned into paragraphs,
  // and the block stays whole.
  expect(stored()?.source).toHaveLength(10_001)
})

it('never hides the text of somebody who is writing a diagram', () => {
  const code = open('')
  code.focus()
  write(code, 'flowchart TD\n  a --> b')
  expect(stored()?.language).toBe('mermaid')
  const block = session.view.dom.querySelector<HTMLElement>('.note-code-block')
  // The language was found while the caret is in the code, so the drawing waits for a press on its
  // button. That press also takes the focus out of the text it hides.
  expect(block?.dataset.preview).toBeUndefined()
  block?.querySelector<HTMLElement>('.note-code-preview-btn')?.click()
  expect(block?.dataset.preview).toBe('preview')
  expect(code.hasFocus).toBe(false)
})

it('opens a stored diagram as a drawing, unless it is too large to be drawn', () => {
  open('flowchart TD', 'data-lang="mermaid"')
  const shown = () =>
    session.view.dom.querySelector<HTMLElement>('.note-code-block')?.dataset.preview
  expect(shown()).toBe('preview')
  // The next `open` overwrites `session`, and the clean-up reaches only the last one.
  session.destroy()
  open('x'.repeat(50_001), 'data-lang="mermaid"')
  expect(shown()).toBeUndefined()
})

it('chooses a language by keys, and keeps it', () => {
  open('x = 1')
  const { dom } = session.view
  dom.querySelector<HTMLElement>('.note-code-lang-trigger')?.click()
  // The letters add up to "ph", which leads to PHP, where "p" alone would fit Python too. A choice
  // made here is pinned.
  for (const key of ['p', 'h', 'Enter']) {
    const event = new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true })
    dom.querySelector('.note-code-lang-list')?.dispatchEvent(event)
  }
  expect(stored()).toMatchObject({ language: 'php', langPinned: true })
})

// The language stays: keep this one the last.
it('has its tools in the language of the interface, also when that changes', async () => {
  // Tells React that updates come through `act`, which waits until they are done.
  Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true })
  const code = open('x = 1')
  const copyName = () =>
    session.view.dom.querySelector('.note-code-copy-btn')?.getAttribute('aria-label')
  expect(copyName()).toBe('Копировать')
  const settings = async () => ({ uiLocale: 'en' })
  // The provider reads its locale through this bridge, which answers each request with English
  // settings.
  window.api = { invoke: settings, on: () => () => {} } as unknown as PageBridge
  const root = createRoot(document.createElement('div'))
  await act(async () => root.render(createElement(LocaleProvider, null, null)))
  expect(copyName()).toBe('Copy')
  // The change of language draws the block anew, so the old editor is out of the page and the new
  // one has to be looked up. The text has to survive that.
  expect(code.dom.isConnected).toBe(false)
  write(codeEditorAt(session.view, 0) as CodeView, '# ')
  expect(stored()?.source).toBe('# x = 1')
  await act(async () => root.unmount())
})
