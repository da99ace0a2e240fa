// @vitest-environment jsdom
import { redo, undo } from '@codemirror/commands'
import { foldEffect } from '@codemirror/language'
import { Compartment } from '@codemirror/state'
import { EditorView } from '@codemirror/view'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import type { TextPageLanguage } from '../../../shared/code/languages'
import {
  type CodeEdit,
  createEditorState,
  createNoteCodeState,
  type NoteCodeStateOptions,
  serializeCodeEditorState,
  type TextPageStateOptions,
} from './code-editor-state'
import { movedFolds } from './folding'
import { undoneWithLanguage, withLanguage } from './language-step'
import { press, viewOf } from './testing'

/**
 * Options given here win over the defaults, so a test can put in its own callbacks. `lastStats`
 * reads the newest report, and is undefined as long as nothing was reported.
 */
function openPage(doc: string, options: Partial<TextPageStateOptions> = {}) {
  const onStatsChange = vi.fn()
  const languageCompartment = new Compartment()
  const all = { languageCompartment, onStatsChange, onDocChange: vi.fn(), ...options }
  const view = viewOf(createEditorState(doc, 'plain', all))
  return { view, lastStats: () => onStatsChange.mock.lastCall?.[0], onStatsChange }
}

function openBlock(doc: string, options: Partial<NoteCodeStateOptions> = {}) {
  const languageCompartment = new Compartment()
  const all = { languageCompartment, onDocChange: vi.fn(), ...options }
  return viewOf(createNoteCodeState(doc, 'plaintext', all))
}

describe('the numbers of a text page', () => {
  // Words are counted behind a timer of 300 ms, so the clock has to stand still for a test to look
  // at both sides of it.
  beforeEach(() => void vi.useFakeTimers())
  afterEach(() => void vi.useRealTimers())

  it('place and length follow each letter, words come when the typing rests', () => {
    // With the heavy numbers given, no count is scheduled at the start: the first one comes from
    // an edit.
    const { view, lastStats, onStatsChange } = openPage('раз\nдва', {
      initialHeavy: { words: 2, charsNoSpaces: 6, bytes: 13 },
    })
    // Each insertion clears the timer of the one before, so two edits end in a single count.
    for (const insert of [' три', ' четыре']) {
      const end = view.state.doc.length
      view.dispatch({ changes: { from: end, insert }, selection: { anchor: end + insert.length } })
    }
    // 7 characters, then 4, then 7 make 18. The second line is now 14 long, which puts the caret
    // in column 15. The words are still the 2 passed in, since an edit keeps the old count until
    // the new one arrives.
    expect(lastStats()).toMatchObject({ lines: 2, chars: 18, words: 2, line: 2, column: 15 })
    vi.advanceTimersByTime(299)
    expect(onStatsChange).toHaveBeenCalledTimes(2)
    vi.advanceTimersByTime(1)
    expect(onStatsChange).toHaveBeenCalledTimes(3)
    expect(lastStats()).toMatchObject({ words: 4, charsNoSpaces: 15, heavyPending: false })
  })

  it('a very long text leaves its words uncounted, and says so', () => {
    // With `deferHeavy` moving the caret reports nothing, and no timer is ever set. An edit
    // reports once and drops whatever count was known.
    const { view, lastStats, onStatsChange } = openPage('раз', { deferHeavy: true })
    view.dispatch({ selection: { anchor: 1 } })
    expect(onStatsChange).not.toHaveBeenCalled()
    view.dispatch({ changes: { from: 0, insert: 'и ' } })
    vi.runAllTimers()
    expect(lastStats()).toMatchObject({ chars: 5, words: 0, heavyPending: true })
    expect(onStatsChange).toHaveBeenCalledTimes(1)
  })
})

it('the key for underlined text takes nothing back', () => {
  // Both editors take their keys from `editingKeymap`, where the selection undo is filtered out
  // and Mod+U is bound to a command that only claims the key.
  for (const view of [openPage('').view, openBlock('')]) {
    view.dispatch({ changes: { from: 0, insert: 'слово' }, userEvent: 'input.type' })
    press(view.contentDOM, 'Mod+U')
    expect(view.state.doc.toString()).toBe('слово')
  }
})

it('a kept state brings back text, caret and undo; a broken one costs only the undo', () => {
  const { view } = openPage('раз')
  view.dispatch({ changes: { from: 3, insert: ' два' }, selection: { anchor: 5 } })
  // Through text and back, so that only what survives as plain JSON is restored.
  const kept = JSON.parse(JSON.stringify(serializeCodeEditorState(view.state)))

  const { view: again } = openPage('раз два', { restoredJson: kept })
  expect(again.state.selection.main.head).toBe(5)
  undo(again)
  expect(again.state.doc.toString()).toBe('раз')

  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  // `fromJSON` throws on this selection. The state is then built from the text passed beside it,
  // with an empty history and a warning.
  const { view: fresh } = openPage('раз два', { restoredJson: { ...kept, selection: 'broken' } })
  expect(fresh.state.doc.toString()).toBe('раз два')
  expect(warn).toHaveBeenCalledOnce()
})

it('a language that came with a text is undone with it, also once the page was left', () => {
  let language: TextPageLanguage | null = 'json'
  const choose = (next: typeof language) => {
    language = next
  }
  // The language lives outside the editor state, so both views share this one extension and the
  // variable behind it.
  const extraExtensions = [undoneWithLanguage({ read: () => language, choose })]
  const { view } = openPage('{}', { extraExtensions })
  // The text changes while the language is still json; yaml is chosen only afterwards. Undo has to
  // bring back the former, redo the latter.
  view.dispatch({ changes: { from: 0, to: 2, insert: 'а: 1' }, effects: withLanguage })
  choose('yaml')
  const kept = JSON.parse(JSON.stringify(serializeCodeEditorState(view.state)))

  const { view: again } = openPage('а: 1', { extraExtensions, restoredJson: kept })
  undo(again)
  expect([again.state.sliceDoc(), language]).toEqual(['{}', 'json'])
  redo(again)
  expect([again.state.sliceDoc(), language]).toEqual(['а: 1', 'yaml'])
})

// The selection stays within one line, so Tab replaces the word with two spaces: with those around
// it they make four. Shift+Tab goes to `insertTab`, which indents the whole line when something is
// selected.
it.each([
  ['Tab', 'a    c'],
  ['Shift+Tab', '  a b c'],
])('%s on a selected word', (keys, after) => {
  const { view } = openPage('a b c')
  view.dispatch({ selection: { anchor: 2, head: 3 } })
  press(view.contentDOM, keys)
  expect(view.state.doc.toString()).toBe(after)
})

it('Tab moves selected lines in, and Shift+Tab back', () => {
  const { view } = openPage('a\nb\nc')
  // The selection ends at 4, right before the "c". A line that is only touched at its start
  // doesn't move.
  view.dispatch({ selection: { anchor: 0, head: 4 } })
  press(view.contentDOM, 'Tab')
  press(view.contentDOM, 'Tab')
  expect(view.state.doc.toString()).toBe('    a\n    b\nc')
  press(view.contentDOM, 'Shift+Tab')
  expect(view.state.doc.toString()).toBe('  a\n  b\nc')
})

// The second text has an empty line and one indented by spaces. Both get a tab in front too, and
// the way back must restore the text exactly.
it.each([
  ['\ta\n\t  b', '\t\ta\n\t\t  b'],
  ['a:\n\n\tb\n    c', '\ta:\n\t\n\t\tb\n\t    c'],
])('where a selected line begins with a tab, all move by one: %j', (doc, moved) => {
  for (const view of [openPage(doc).view, openBlock(doc)]) {
    for (const [there, back] of [
      ['Tab', 'Shift+Tab'],
      ['Mod+]', 'Mod+['],
    ] as const) {
      view.dispatch({ selection: { anchor: 0, head: view.state.doc.length } })
      press(view.contentDOM, there)
      expect(view.state.doc.toString()).toBe(moved)
      press(view.contentDOM, back)
      expect(view.state.doc.toString()).toBe(doc)
    }
  }
})

it('a new line begins with a tab as the one above', () => {
  const { view } = openPage('all:\n\tcc')
  view.dispatch({ selection: { anchor: 8 } })
  press(view.contentDOM, 'Enter')
  expect(view.state.doc.toString()).toBe('all:\n\tcc\n\t')
})

it.each(['Escape', 'Mod+F'])('%s closes the search and leaves nothing selected', key => {
  const { view } = openPage('a b')
  press(view.contentDOM, 'Mod+F')
  // Something has to be selected in the text while the panel is open: Escape could otherwise be
  // spent on the selection alone.
  view.dispatch({ selection: { anchor: 0, head: 1 } })
  press(view.contentDOM, key)
  expect(view.dom.querySelector('.doc-search-panel')).toBeNull()
  expect(view.state.selection.main.empty).toBe(true)
})

it('a page that can only be read is reached by the keyboard, and keeps its text', () => {
  const { view } = openPage('a\nb', { readOnly: true })
  view.focus()
  // Content that can't be edited takes no focus by itself; the `tabindex` makes it possible.
  expect(document.activeElement).toBe(view.contentDOM)
  // The keymap with Tab is left out of such a page, but the other bindings stay, so their commands
  // have to respect the read-only flag themselves.
  for (const keys of ['Tab', 'Shift+Tab', 'Enter', 'Backspace', 'Alt+ArrowDown']) {
    press(view.contentDOM, keys)
  }
  expect(view.state.doc.toString()).toBe('a\nb')
  press(view.contentDOM, 'Mod+F')
  expect(view.dom.querySelector('.doc-search-panel')).not.toBeNull()
})

it('"select all" takes the block first, then asks the page', () => {
  const onSelectAllEscalate = vi.fn(() => true)
  const view = openBlock('a\nb', { onSelectAllEscalate })
  press(view.contentDOM, 'Mod+A')
  expect(view.state.selection.main).toMatchObject({ from: 0, to: 3 })
  expect(onSelectAllEscalate).not.toHaveBeenCalled()
  press(view.contentDOM, 'Mod+A')
  expect(onSelectAllEscalate).toHaveBeenCalledOnce()

  // In an empty block 0 to 0 already counts as everything. The check of the length keeps the first
  // press from going to the page, so the count stays at one.
  press(openBlock('', { onSelectAllEscalate }).contentDOM, 'Mod+A')
  expect(onSelectAllEscalate).toHaveBeenCalledOnce()
})

it('the formatting key goes on where a language has no formatter', () => {
  // The answer of `formatBlock` decides whether the key counts as handled. On false the event goes
  // on to others.
  expect(press(openBlock('{}', { formatBlock: () => true }).contentDOM, 'Shift+Alt+F')).toBe(true)
  expect(press(openBlock('{}', { formatBlock: () => false }).contentDOM, 'Shift+Alt+F')).toBe(false)
})

it('the keys of the whole window pass through', () => {
  const { view } = openPage('a b')
  expect(press(view.contentDOM, 'Alt+ArrowLeft')).toBe(false)
})

it('an edit tells where the folded text has gone', () => {
  const told: unknown[] = []
  const onDocChange = ({ before, after, kind }: CodeEdit) =>
    told.push([after.doc.toString(), movedFolds(before, after), kind])
  const onFoldsChange = vi.fn()
  const view = openBlock('a {\nb\n}\nc', { onDocChange, onFoldsChange })
  // From 3 to 6 lies what is between the braces, line breaks included.
  view.dispatch({ effects: foldEffect.of({ from: 3, to: 6 }) })
  expect(onFoldsChange).toHaveBeenLastCalledWith('[{"from":3,"to":6}]')

  view.dispatch({ changes: { from: view.state.doc.length, insert: '!' } })
  view.dispatch({ changes: { from: 0, insert: '#' } })
  view.dispatch({ changes: { from: 0, to: view.state.doc.length } })
  // Text added behind the fold leaves it in place, hence undefined; one character in front shifts
  // 3 and 6 to 4 and 7; with the text gone no fold is left. Insertions alone count as typed even
  // without a user event, while a removal without one is erased.
  expect(told).toEqual([
    ['a {\nb\n}\nc!', undefined, 'typed'],
    ['#a {\nb\n}\nc!', '[{"from":4,"to":7}]', 'typed'],
    ['', '', 'erased'],
  ])
  // Only the folding itself was reported. Folds that an edit shifts are told through `movedFolds`,
  // not a second time by the listener.
  expect(onFoldsChange).toHaveBeenCalledOnce()
})

it('the sign of an invisible letter stays there when something changes above the view', () => {
  // Long enough that only the lines near the view are drawn, so the change at the start lies
  // outside them.
  const { view } = openPage(Array(2000).fill('сло\u00adво').join('\n'))
  view.dispatch({ effects: EditorView.scrollIntoView(view.state.doc.length) })
  view.dispatch({ changes: { from: 0, insert: 'а' } })
  expect(view.contentDOM.lastElementChild?.textContent).toBe('сло•во')
})
