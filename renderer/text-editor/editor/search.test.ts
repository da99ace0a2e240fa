// @vitest-environment jsdom
import { history, historyKeymap } from '@codemirror/commands'
import { getSearchQuery, search } from '@codemirror/search'
import { EditorState } from '@codemirror/state'
import { type EditorView, keymap } from '@codemirror/view'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import {
  createNoteCodeSearchUi,
  NOTE_CODE_MAXIMIZED_ATTR,
  NOTE_CODE_SEARCH_OPEN_ATTR,
  noteCodeSearchExtension,
  wireNoteCodeSearch,
} from './block-search-bar'
import type { TriedExpression } from './expression-worker'
import {
  captureSearchState,
  openSearchAtFirstMatch,
  openSearchWithSelection,
  restoreSearchState,
} from './open-search'
import { codeSearchPanel, toggleReplaceRow, toggleSearchPanel } from './search-panel'
import { press, viewOf } from './testing'

// Only jsdom lacks it. One sign stands for all expressions that never end.
vi.stubGlobal(
  'Worker',
  class {
    onmessage = (_step: { data: string }) => {}
    terminate() {}
    postMessage({ search }: TriedExpression) {
      this.onmessage({ data: 'begun' })
      if (search !== '∞') this.onmessage({ data: 'through' })
    }
  },
)

beforeEach(() => void vi.useFakeTimers())
afterEach(() => {
  vi.useRealTimers()
  document.body.replaceChildren()
})

const panelSearch = [
  search({ top: true, createPanel: codeSearchPanel }),
  history(),
  keymap.of(historyKeymap),
]

function selected({ state }: EditorView): string {
  const { from, to } = state.selection.main
  return state.sliceDoc(from, to)
}

describe('the search panel', () => {
  function open(doc: string) {
    const view = viewOf({ doc, extensions: panelSearch })
    toggleSearchPanel(view)
    const named = (name: string) =>
      view.dom.querySelector<HTMLInputElement>(`[aria-label="${name}"]`)!
    return {
      view,
      find: () => named('Найти'),
      replace: () => named('Заменить на'),
      pressRegexp: () => named('Регулярное выражение').click(),
      status: () => view.dom.querySelector('.doc-search-status')?.textContent,
    }
  }

  function type(field: HTMLInputElement, text: string): void {
    field.value = text
    field.dispatchEvent(new Event('input', { bubbles: true }))
    vi.advanceTimersByTime(140)
  }

  it.each([
    ['nothing sought', 'a', '', ''],
    ['nothing found', 'a', 'b', 'Ничего не найдено'],
    ['a match, none selected', 'xa', 'A', '— из 1'],
    ['й, which is no и, nor when it is two signs', 'мой мои\u0306 мои', 'мои', '— из 1'],
    ['a broken expression', 'a', '(', 'неверное выражение', true],
    ['an expression that finds empty places alone', 'a', 'q*', 'неверное выражение', true],
    ['5,000 matches', 'ab'.repeat(5000), 'a', '— из 5000'],
    ['5,001 matches', 'ab'.repeat(5001), 'a', '5000+'],
    ['a very long text', 'a'.repeat(2 * 1024 * 1024 + 1), 'a', ''],
  ])('tells of %s', (_name, doc, sought, text, regexp = false) => {
    const { find, status, pressRegexp } = open(doc)
    if (regexp) pressRegexp()
    type(find(), sought)
    expect(status()).toBe(text)
  })

  it('Enter goes on, Shift+Enter back, and the counter tells where', () => {
    const { view, find, status } = open('ab ab ab')
    type(find(), 'ab')
    press(find(), 'Enter')
    press(find(), 'Enter')
    expect(status()).toBe('2 из 3')
    press(find(), 'Shift+Enter')
    expect(view.state.selection.main.from).toBe(0)
    press(find(), 'Shift+Enter')
    expect(status()).toBe('3 из 3')
  })

  it('Enter in the second field replaces, and never writes into empty places', () => {
    const { view, find, replace, pressRegexp } = open('ab ab')
    toggleReplaceRow(view)
    type(find(), 'ab')
    type(replace(), 'x')
    press(find(), 'Enter')
    press(replace(), 'Enter')
    expect(view.state.doc.toString()).toBe('x ab')
    type(replace(), 'C:\\new')
    press(replace(), 'Enter')
    expect(view.state.doc.toString()).toBe('x C:\\new')

    pressRegexp()
    type(find(), 'q*')
    press(replace(), 'Enter')
    view.dom.querySelector<HTMLElement>('.doc-search-btn--all')?.click()
    expect(view.state.doc.toString()).toBe('x C:\\new')
  })

  it('reads what replaces a text as what is sought', () => {
    const { view, find, replace } = open('a\n\nb\\n')
    toggleReplaceRow(view)
    type(find(), '\\n\\n')
    type(replace(), '\\n')
    press(find(), 'Enter')
    press(replace(), 'Enter')
    expect(view.state.doc.toString()).toBe('a\nb\\n')
  })

  it('seeks a path as it is typed, also when its last place is replaced', () => {
    const { view, find, replace, status } = open('\\\\srv01\\temp')
    toggleReplaceRow(view)
    type(find(), '\\temp')
    expect(status()).toBe('— из 1')
    type(find(), '\\\\')
    type(replace(), '//')
    const all = view.dom.querySelector<HTMLElement>('.doc-search-btn--all')
    all?.click()
    all?.click()
    expect(view.state.doc.toString()).toBe('//srv01\\temp')
  })

  it('gives up an expression that takes too long, until another one is typed', () => {
    const { view, find, status, pressRegexp } = open('ab')
    pressRegexp()
    type(find(), '∞')
    press(find(), 'Enter')
    vi.advanceTimersByTime(2000)
    expect(status()).toBe('слишком долго')
    expect(getSearchQuery(view.state).valid).toBe(false)
    type(find(), '∞')
    vi.advanceTimersByTime(1900)
    // What was tried before doesn't take the letters back.
    find().value = 'b'
    find().dispatchEvent(new Event('input'))
    vi.advanceTimersByTime(130)
    expect(find().value).toBe('b')
    type(find(), 'b')
    press(find(), 'Enter')
    expect(status()).toBe('1 из 1')
  })

  it('the key that undoes takes back a replacement, and letters of the fields once one typed there', () => {
    const { view, find, replace } = open('ab ab')
    toggleReplaceRow(view)
    type(find(), 'ab')
    type(replace(), 'x')
    expect(press(replace(), 'Mod+Z')).toBe(false)
    view.dom.querySelector<HTMLElement>('.doc-search-btn--all')?.click()
    expect(view.state.doc.toString()).toBe('x x')
    press(replace(), 'Mod+Z')
    expect(view.state.doc.toString()).toBe('ab ab')
    expect(document.activeElement).toBe(view.contentDOM)
    press(replace(), 'Enter')
    type(replace(), 'xy')
    expect(press(replace(), 'Mod+Z')).toBe(false)
  })

  it('its keys open it, show the second row and close it', () => {
    const { view, find, replace } = open('a')
    expect(replace()).toBeNull()
    press(find(), 'Mod+H')
    expect(document.activeElement).toBe(replace())
    press(replace(), 'Mod+H')
    expect(document.activeElement).toBe(find())
    press(find(), 'Mod+F')
    expect(find()).toBeNull()
    toggleReplaceRow(view)
    expect(replace()).not.toBeNull()
    press(find(), 'Escape')
    expect(find()).toBeNull()
  })

  it('a text that can only be read has nothing to replace', () => {
    const view = viewOf({ doc: 'a', extensions: [panelSearch, EditorState.readOnly.of(true)] })
    toggleReplaceRow(view)
    expect(view.dom.querySelector('.doc-search-panel')).not.toBeNull()
    expect(view.dom.querySelector('.doc-search-row--replace')).toBeNull()
    expect(view.dom.querySelector('[aria-expanded]')).toBeNull()
  })

  it.each([toggleSearchPanel, openSearchWithSelection])(
    'takes a selected text as it stands, until that is edited',
    openAgain => {
      const { view, find, status } = open('x\\n y\nz')
      press(find(), 'Escape')
      view.dispatch({ selection: { anchor: 0, head: 3 } })
      openAgain(view)
      expect(find().value).toBe('x\\n')
      press(find(), 'Enter')
      expect(status()).toBe('1 из 1')
      type(find(), 'y\\n')
      press(find(), 'Enter')
      expect(selected(view)).toBe('y\n')
    },
  )

  it('seeks what was selected in the text also when its key has closed it first', () => {
    const { view, find } = open('one two')
    type(find(), 'one')
    view.focus()
    view.dispatch({ selection: { anchor: 4, head: 7 } })
    toggleSearchPanel(view)
    expect(view.state.selection.main.empty).toBe(true)
    toggleSearchPanel(view)
    expect(find().value).toBe('two')
    // What was typed there is newer.
    type(find(), 'o')
    press(find(), 'Mod+F')
    toggleSearchPanel(view)
    expect(find().value).toBe('o')
  })

  it.each([
    ['a whole line without its break', 'C:\\new', 7, 'C:\\new'],
    ['what was sought before when several are selected', 'C:\\new', 10, 'z'],
  ])('seeks %s', (_name, line, head, sought) => {
    const { view, find } = open(`${line}\nfour\n`)
    type(find(), 'z')
    press(find(), 'Escape')
    view.dispatch({ selection: { anchor: 0, head } })
    toggleSearchPanel(view)
    expect(find().value).toBe(sought)
    // The next letter begins another text.
    expect([find().selectionStart, find().selectionEnd]).toEqual([0, sought.length])
  })

  it('shows the first place of a hit that lies in no other word, or stays closed', () => {
    const view = viewOf({ doc: 'едва\nдва два', extensions: panelSearch })
    expect(openSearchAtFirstMatch(view, 'три')).toBe(false)
    expect(captureSearchState(view)).toBeNull()
    expect(openSearchAtFirstMatch(view, 'два')).toBe(true)
    // Selected, the word would give way to the next letter.
    expect(view.state.selection.main).toMatchObject({ anchor: 8, head: 8 })
    // One types on in the text: the first key leads to the search, the next one closes it.
    toggleSearchPanel(view)
    expect(document.activeElement?.ariaLabel).toBe('Найти')
    toggleSearchPanel(view)
    expect(captureSearchState(view)).toBeNull()
    openSearchAtFirstMatch(view, 'два')

    const kept = captureSearchState(view)
    view.setState(EditorState.create({ doc: 'другой', extensions: panelSearch }))
    restoreSearchState(view, kept)
    expect(getSearchQuery(view.state)).toMatchObject({ search: 'два', literal: true })
  })
})

describe('the search bar of a code block', () => {
  function open(doc: string) {
    const block = document.body.appendChild(document.createElement('div'))
    const view = viewOf({ doc, extensions: noteCodeSearchExtension() })
    const ui = createNoteCodeSearchUi({ search: '', prev: '', next: '' })
    block.append(ui.group, ui.panel, view.dom)
    wireNoteCodeSearch(block, ui, () => view)
    return { block, view, ui }
  }
  function find(ui: ReturnType<typeof createNoteCodeSearchUi>, text: string): void {
    ui.findInput.value = text
    ui.findInput.dispatchEvent(new Event('input', { bubbles: true }))
  }

  it('finds plain text in any letter case; the field keeps the focus', () => {
    const { view, ui } = open('a.b A.B\naxb')
    press(view.contentDOM, 'Mod+F')
    vi.advanceTimersByTime(20)
    expect(document.activeElement).toBe(ui.findInput)
    find(ui, 'A.b')
    expect(ui.statusEl.textContent).toBe('— из 2')
    press(ui.findInput, 'Enter')
    press(ui.findInput, 'Enter')
    expect(ui.statusEl.textContent).toBe('2 из 2')
    expect(selected(view)).toBe('A.B')
    expect(document.activeElement).toBe(ui.findInput)
    find(ui, 'b\\na')
    expect(ui.statusEl.textContent).toBe('— из 1')
  })

  it('Mod+H opens it with the second row, then hides that; Escape leads back to the code', () => {
    const { block, view, ui } = open('aaa')
    press(view.contentDOM, 'Mod+H')
    expect(ui.replaceInput.isConnected).toBe(true)
    ui.replaceAllBtn.click()
    expect(view.state.doc.toString()).toBe('aaa')
    find(ui, 'a')
    ui.replaceInput.value = 'b'
    press(ui.replaceInput, 'Shift+Enter')
    expect(view.state.doc.toString()).toBe('aaa')
    ui.replaceAllBtn.click()
    expect(view.state.doc.toString()).toBe('bbb')
    press(view.contentDOM, 'Mod+H')
    expect(ui.replaceInput.isConnected).toBe(false)
    press(ui.findInput, 'Escape')
    expect(block.hasAttribute(NOTE_CODE_SEARCH_OPEN_ATTR)).toBe(false)
    expect(document.activeElement).toBe(view.contentDOM)
  })

  it('gives way to the panel of a text page on the sheet', () => {
    const { block, view } = open('aaa')
    block.setAttribute(NOTE_CODE_MAXIMIZED_ATTR, 'true')
    press(view.contentDOM, 'Mod+F')
    expect(view.dom.querySelector('[aria-label="Найти"]')).not.toBeNull()
  })
})
