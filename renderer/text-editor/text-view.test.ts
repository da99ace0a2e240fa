// @vitest-environment jsdom
import { copyLineDown, undoDepth } from '@codemirror/commands'
import { replaceAll, SearchQuery, setSearchQuery } from '@codemirror/search'
import { EditorView } from '@codemirror/view'
import { expect, it, vi } from 'vitest'
import type { EditorHistory } from '../../shared/channels/editor-history'
import type { CodeHistoryState, UndoCache } from '../workspace'
import { createTextView, type TextView, withAcceptedStep, withLineBreakOf } from './text-view'

// There is no layout to measure.
Range.prototype.getClientRects = () => [] as unknown as DOMRectList

/**
 * `kept` plays the history in memory, which the view reads while it is being made, and `persisted`
 * the stored one, which comes later through a promise. Whatever the view keeps is pushed to
 * `histories`, so `histories.at(-1)` is what a page opened again would find.
 */
function open(body: string, kept?: CodeHistoryState, persisted?: Promise<EditorHistory>) {
  const place = document.createElement('div')
  const histories: CodeHistoryState[] = kept ? [kept] : []
  const onStatsChange = vi.fn()
  const text: TextView = createTextView(place, {
    body,
    language: 'plain',
    undoCache: {
      getCodeHistory: () => histories.at(-1),
      setCodeHistory: (state: CodeHistoryState) => histories.push(state),
      loadPersisted: async () => persisted ?? null,
      onFlush: () => () => {},
    } as unknown as UndoCache, // a text page uses no more of it
    onEdit: vi.fn(),
    onBody: vi.fn(),
    onHistory: vi.fn(),
    onStatsChange,
  })
  const view = EditorView.findFromDOM(place)!
  // The end is looked up at each call, so one call goes on behind the last. Without the mark of an
  // outside change, the view takes this for typing.
  const type = (insert: string, at = view.state.doc.length) =>
    view.dispatch({ changes: { from: at, insert } })
  return { text, view, type, histories, onStatsChange }
}

it('tells its numbers as soon as it is open', () => {
  const { onStatsChange } = open('раз\nдва')
  expect(onStatsChange).toHaveBeenCalledWith(expect.objectContaining({ lines: 2, words: 2 }))
})

it('one goes on behind the text that a new page begins with', () => {
  const { text, view } = open('раз\nдва')
  text.focus()
  expect(view.state.selection.main.head).toBe(0)
  // Both lines and the break between them make 3 + 1 + 3 = 7 positions.
  text.focus('end')
  expect(view.state.selection.main.head).toBe(7)
})

it('a text from outside never takes the place of what is being typed', () => {
  const { text, type } = open('раз')
  type(' два')
  // The typed word has not been read yet, so it is still pending and the view turns the other text
  // away.
  text.showBody('чужое')
  expect(text.readBody()).toBe('раз два')
})

it('a text from outside leaves the caret in its line, and its change to nobody’s undo', () => {
  const { text, view, type } = open('один\nдва')
  type('!')
  view.dispatch({ selection: { anchor: view.state.doc.length } })
  // Reading ends the pending state; without it `showBody` would return at once and the test would
  // prove nothing.
  text.readBody()
  text.showBody('ноль\nодин\nдва!')
  // The caret stood at 9, and the new first line with its break adds 5 in front of it, which makes
  // 14.
  expect(view.state.selection.main.head).toBe('ноль\nодин\nдва!'.length)
  text.undo()
  expect(text.readBody()).toBe('ноль\nодин\nдва')
})

it.each([
  ['restored', 'open all the time'],
  [null, 'open all the time'],
  ['restored', 'left and opened again'],
  [null, 'left and opened again'],
] as const)('an undo brings nothing that stands there again: %s, %s', (as, way) => {
  // The second edit replaces the first 8 positions, so its undo would insert both old lines, which
  // the text from outside has by then. With 'restored' the history goes in any case, with null
  // because that step is found to be there again.
  const { text: first, view, type, histories } = open('один\nдва')
  type('!')
  view.dispatch({ changes: { from: 0, to: 8, insert: 'другое' } })
  const body = first.readBody()
  if (way !== 'open all the time') first.destroy()
  const text = way === 'open all the time' ? first : open(body, histories.at(-1)).text
  text.showBody('один\nдва!', as)
  text.undo()
  expect(text.readBody()).toBe('один\nдва!')
})

it('what comes elsewhere in the text leaves the undo of a word that was written anew', () => {
  const { text, view } = open('дома\nдва')
  view.dispatch({ changes: { from: 0, to: 4, insert: 'домам' } })
  text.readBody()
  // The new line does not touch the first word. Were the word compared all the same, 'дома' would
  // be found in 'домам', with 5 letters against a limit of 8, and the undo would be lost.
  text.showBody('домам\nдва\nтри', null)
  text.undo()
  expect(text.readBody()).toBe('дома\nдва\nтри')
})

it('a text from outside that the user has accepted is undone before what he typed', () => {
  const { text, type } = open('раз')
  type(' два')
  text.readBody()
  // Accepted right after typing, it must still be a step of its own, or one undo would take both
  // away.
  text.showBody('раз два три', 'accepted')
  text.undo()
  expect(text.readBody()).toBe('раз два')
  text.undo()
  expect(text.readBody()).toBe('раз')
})

it('what was accepted for a page that was left is undone by itself, and nothing that others wrote', () => {
  const { text: left, type, histories } = open('раз')
  type(' два')
  left.readBody()
  left.destroy()
  // The kept history ends at 'раз два', while the page already begins with a line by others. That
  // history is first moved behind the foreign line and then gets the accepted step, which is why
  // the last undo leaves 'ноль' standing.
  const once = withAcceptedStep(histories.at(-1), 'ноль\nраз два', 'ноль\nраз два три')
  const twice = withAcceptedStep(once, 'ноль\nраз два три', 'НОЛЬ\nраз два три')
  const { text } = open('НОЛЬ\nраз два три', twice)
  for (const body of ['ноль\nраз два три', 'ноль\nраз два', 'ноль\nраз']) {
    text.undo()
    expect(text.readBody()).toBe(body)
  }
  // With no history at all, the accepted step starts one from the text before it.
  const { text: unwritten } = open('два', withAcceptedStep(undefined, 'раз', 'два'))
  unwritten.undo()
  expect(unwritten.readBody()).toBe('раз')
})

it('a letter after formatting overwrites nothing, though some of the text was selected', () => {
  const { text, view } = open('{"a":1,"b":2}')
  // If formatting left anything selected, the letter would replace it, and the comparison without
  // '!' would show the gap.
  view.dispatch({ selection: { anchor: 6, head: 8 } })
  text.handle.formatJson()
  view.dispatch(view.state.replaceSelection('!'))
  expect(text.readBody().replace('!', '')).toBe('{\n  "a": 1,\n  "b": 2\n}')
})

it.each([
  ['два ', 'двор два раз', 'двор раз'],
  ['😀 ', '😁 раз', '😁раз'],
])('an undo of %j tears nothing apart in %j, which came from outside', (typed, body, left) => {
  // A comparison letter by letter could take 'дв' as common and 'ор дв' as inserted; the undo of
  // 'два ' would then leave 'ор двраз'. The two emoji share their first UTF-16 half, so a cut
  // between the halves would leave a broken character.
  const { text, type } = open('раз')
  type(typed, 0)
  text.readBody()
  text.showBody(body)
  text.undo()
  expect(text.readBody()).toBe(left)
})

it.each([
  ['a file from Windows keeps its line breaks', 'a\r\nb', 'a\r\nb!'],
  ['mixed line breaks become one kind', 'a\r\nb\nc', 'a\nb\nc!'],
])('%s', (_name, body, edited) => {
  const { text, type } = open(body)
  // Until something is typed the body comes back as it was given, mixed breaks included. Only the
  // edit has it put together from lines.
  expect(text.readBody()).toBe(body)
  type('!')
  expect(text.readBody()).toBe(edited)
})

it.each([
  ['of Windows', 'a\r\nb', 'a\nb\nc'],
  ['of all others', 'a\nb', 'a\r\nb\r\nc'],
])('a text from outside brings its own line breaks in place of those %s', (_name, body, other) => {
  const { text, view, type } = open(body)
  text.showBody(other)
  expect(view.state.doc.lines).toBe(3)
  type('!')
  expect(text.readBody()).toBe(`${other}!`)
  // So does a file that is dropped there, and what it replaced comes back with its own.
  text.handle.replaceContent(body, [withLineBreakOf(body)])
  expect(text.readBody()).toBe(body)
  // The history holds the former line break beside the former text, so one undo brings both back.
  text.undo()
  expect(text.readBody()).toBe(`${other}!`)
})

it('what was undone is done again in a text that others have changed since', () => {
  const first = open('раз\r\nдва')
  first.type(' и три')
  first.text.undo()
  first.text.destroy()

  // The foreign line takes 6 positions with its break, so the step to be done again moves from 7
  // to 13.
  const { text } = open('новое\r\nраз\r\nдва', first.histories.at(-1))
  text.redo()
  expect(text.readBody()).toBe('новое\r\nраз\r\nдва и три')
})

it.each(['раз', 'раз\r\n'])(
  'the undo history of %j comes back, and changes no other text',
  start => {
    const first = open(start)
    first.type(' два')
    const body = first.text.readBody()
    first.text.destroy()
    const kept = first.histories.at(-1)

    const same = open(body, kept)
    same.text.undo()
    expect(same.text.readBody()).toBe(start)
    // Here the kept text is not the one on the page, so the history goes through the fitting to
    // another text, and what is left of it must not change a letter.
    const other = open('другое', kept)
    other.text.undo()
    expect(other.text.readBody()).toBe('другое')
  },
)

it('an undo brings nothing that others have brought back since the page was left', () => {
  const first = open('один\nдва\nтри')
  // Two edits apart from each other make two steps. Of these the newer one still fits, but the
  // older would insert 'один' a second time, so the second undo finds nothing.
  first.view.dispatch({ changes: { from: 0, to: 5 } })
  first.type(' и', 3)
  first.text.destroy()

  const { text } = open('один\nдва и\nтри', first.histories.at(-1))
  text.undo()
  text.undo()
  expect(text.readBody()).toBe('один\nдва\nтри')
})

it('an undo after the page was left brings back the line breaks of Windows', () => {
  const first = open('раз\r\nдва')
  // Now the body is a single line and shows no line break, so the kept history has to tell which
  // one it was.
  first.view.dispatch({ changes: { from: 0, to: 7, insert: 'новое' } })
  const body = first.text.readBody()
  first.text.destroy()

  const again = open(body, first.histories.at(-1))
  again.text.undo()
  expect(again.text.readBody()).toBe('раз\r\nдва')
})

it('lines pasted into a file from Windows stay lines', () => {
  const { text, view } = open('раз\r\n')
  view.dispatch({ selection: { anchor: view.state.doc.length } })
  const clipboardData = { getData: (type: string) => (type === 'text/plain' ? 'два\nтри' : '') }
  // A plain event is given its clipboard by hand, with just the one method that the paste needs
  // here.
  const event = Object.assign(new Event('paste', { bubbles: true }), { clipboardData })
  view.contentDOM.dispatchEvent(event)
  expect(view.state.doc.lines).toBe(3)
  expect(text.readBody()).toBe('раз\r\nдва\r\nтри')
})

it('a replacement can split the lines of a file from Windows', () => {
  const { text, view } = open('раз;два;три\r\n')
  // The search turns `\\n` into a bare line feed, which is not the separator of this file, so the
  // editor has to cut the inserted text once more.
  const query = new SearchQuery({ search: ';', replace: '\\n' })
  view.dispatch({ effects: setSearchQuery.of(query) })
  replaceAll(view)
  expect(text.readBody()).toBe('раз\r\nдва\r\nтри\r\n')
  text.undo()
  expect(text.readBody()).toBe('раз;два;три\r\n')
})

it('copied lines of a file from Windows stay lines', () => {
  const { text, view } = open('раз\r\nдва')
  view.dispatch({ selection: { anchor: 0, head: 7 } })
  copyLineDown(view)
  expect(text.readBody()).toBe('раз\r\nдва\r\nраз\r\nдва')
  expect(view.state.doc.lines).toBe(4)
})

it('a text with mixed line breaks from outside leaves the undo history', () => {
  const first = open('раз\n')
  first.type('два')
  first.text.readBody()
  // The kept history must name this text with its mixed breaks exactly, or it would not be known
  // as the same one on the next opening.
  const body = 'раз\r\nдва\nтри'
  first.text.showBody(body)
  first.text.destroy()

  const again = open(body, first.histories.at(-1))
  again.text.undo()
  expect(again.text.readBody()).toBe('раз\n\nтри')
})

it('a redo after a restart puts the caret behind what it brings back', async () => {
  const first = open('раз два')
  first.view.dispatch({ changes: { from: 4, to: 7 }, selection: { anchor: 4 } })
  const body = first.text.readBody()
  first.text.destroy()

  const state = first.histories.at(-1)!
  const { text, view } = open(body, undefined, Promise.resolve({ kind: 'code', state }))
  // The stored history arrives after the view is made; a depth of 1 tells that it has been taken.
  await expect.poll(() => undoDepth(view.state)).toBe(1)
  view.dispatch({ selection: { anchor: 1 } })
  text.undo()
  text.redo()
  expect(view.state.selection.main.head).toBe(4)
})

it('counts a text from outside also when its stored history arrives after it', async () => {
  const earlier = open('раз')
  earlier.type(' два')
  earlier.text.destroy()
  const state = earlier.histories.at(-1)!

  const { text, onStatsChange } = open('раз', undefined, Promise.resolve({ kind: 'code', state }))
  // This runs before the promise is settled, so the stored history is compared with the newer text
  // and fits it.
  text.showBody('раз два')
  await expect
    .poll(() => onStatsChange)
    .toHaveBeenLastCalledWith(expect.objectContaining({ words: 2 }))
  text.undo()
  expect(text.readBody()).toBe('раз')
})
