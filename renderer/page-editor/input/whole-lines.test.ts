// @vitest-environment jsdom
import { TextSelection } from 'prosemirror-state'
import { expect, it } from 'vitest'
import { BLOCK_CATALOG } from '../blocks/block-catalog'
import { execParagraph, setBlockAlign } from '../commands'
import { getActiveFormat } from '../core/active-format'
import type { EditorSession } from '../editor/editor-session'
import { openPage, press, type } from '../editor/testing'
import { selectionAsMarkdown } from '../menu/copy-markdown'

const p = (...lines: string[]) => lines.map(line => `<p>${line}</p>`).join('')
/**
 * Takes markup for its points, not bare text, so that a point can hold several lines or a list of
 * its own.
 */
const list = (...points: string[]) =>
  `<ul>${points.map(point => `<li>${point}</li>`).join('')}</ul>`
const tasks = (...lines: string[]) =>
  `<ul class="note-checklist">${lines.map(line => `<li data-done="true"><span>${line}</span></li>`).join('')}</ul>`
const frame = (kind: string, lines: string) =>
  `<div class="note-${kind}"><div class="note-${kind}-body">${lines}</div></div>`
const cells = (...lines: string[]) =>
  `<table><tbody><tr>${lines.map(line => `<td>${line}</td>`).join('')}</tr></tbody></table>`

// Selected is the line "a", or an empty one, up to "b".
const PAGES = {
  'another line': p('x', 'a', 'b', 'y'),
  'an empty line': p('x', 'a', '', 'y'),
  'another line, an empty one': p('x', '', 'b', 'y'),
  'a heading': `${p('x', 'a')}<h2>b</h2>${p('y')}`,
  'a list': p('x', 'a') + list(p('b'), p('c')) + p('y'),
  'the next point': list(p('x'), p('a'), p('b'), p('y')),
  'a point of its own': list(p('x'), p('a') + list(p('b')), p('y')),
  'a point further out': list(p('x') + list(p('c'), p('a')), p('b'), p('y')),
  'a line below the list': list(p('x'), p('a')) + p('b', 'y'),
  'the next task': tasks('x', 'a', 'b', 'y'),
  'a quote': `${p('x', 'a')}<blockquote>${p('b', 'c')}</blockquote>${p('y')}`,
  'a callout': p('x', 'a') + frame('callout', p('b')) + p('y'),
  'a section': p('x', 'a') + frame('section', p('b')) + p('y'),
  'a line behind a callout': p('x') + frame('callout', p('a')) + p('b', 'y'),
  'the next line of a cell': p('x') + cells(p('a', 'b'), p('y')) + p('y'),
}

/**
 * Gives nothing back, so of a key only its effect on the page is compared.
 */
const withKey = (key: string, modifiers?: KeyboardEventInit) => (session: EditorSession) =>
  void press(session, key, modifiers)
/**
 * A command added to the catalogue is tested here without further work, as long as it has an
 * insert; entries without one are left out.
 */
const COMMANDS: Record<string, (session: EditorSession) => unknown> = {
  ...Object.fromEntries(
    BLOCK_CATALOG.flatMap(({ id, insert }) =>
      insert ? [[id, ({ view }: EditorSession) => insert(view)]] : [],
    ),
  ),
  text: ({ view }) => execParagraph(view),
  centre: ({ view }) => setBlockAlign(view, 'center'),
  'to Markdown': ({ view }) => selectionAsMarkdown(view.state, new Set()),
  // Changes nothing in the page, like the Markdown one above: here the returned value is what the
  // three ways of selecting are compared by.
  style: ({ view }) => getActiveFormat(view.state).block,
  Tab: withKey('Tab'),
  'Shift+Tab': withKey('Tab', { shiftKey: true }),
  'Alt+Up': withKey('ArrowUp', { altKey: true }),
  'Alt+Down': withKey('ArrowDown', { altKey: true }),
  'Ctrl+D': withKey('d', { ctrlKey: true }),
  'Ctrl+Enter': withKey('Enter', { ctrlKey: true }),
  'Ctrl+Shift+Enter': withKey('Enter', { ctrlKey: true, shiftKey: true }),
}

/**
 * The first place is the anchor and the second the head, so a greater one first makes a selection
 * that runs upwards.
 */
function select({ view }: EditorSession, from: number, to: number): void {
  view.dispatch(view.state.tr.setSelection(TextSelection.create(view.state.doc, from, to)))
}

function startOf({ view }: EditorSession, line: string): number {
  // Zero stands for "not found yet": a place inside a text block is at least 1. The first line
  // with exactly this text wins, and a text that is nowhere gives 0.
  let start = 0
  view.state.doc.descendants(({ isTextblock, textContent }, pos) => {
    if (isTextblock && textContent === line && start === 0) start = pos + 1
  })
  return start
}

// Twice: what was selected stays so for the next press.
it.each(Object.entries(PAGES))(
  'a line selected up to %s is meant alone by all commands',
  (name, page) => {
    // The wording of the page's name picks the lines, so a new or renamed page has to fit these
    // patterns. "an empty line" runs from "a" to the empty line, "another line, an empty one" from
    // the empty line to "b".
    const [line, next] = name.endsWith('an empty one')
      ? ['', 'b']
      : ['a', /^an empty/.test(name) ? '' : 'b']
    for (const [command, run] of Object.entries(COMMANDS)) {
      // Way 0 selects the line alone and sets the measure, 1 goes on to the start of the next
      // line, 2 is the same from below. For an empty line, way 0 is a mere caret.
      const [alone, upToNext, upwards] = [0, 1, 2].map(way => {
        const session = openPage(page)
        const before = session.getValue()
        const from = startOf(session, line)
        const to = way === 0 ? from + line.length : startOf(session, next)
        if (way === 2) select(session, to, from)
        else select(session, from, to)
        // Each run keeps what the command returned along with the page after it, so a second press
        // that goes wrong shows even if the first was right.
        const done = [1, 2].map(() => [run(session), session.getValue()])
        // Goes on until there is nothing left to undo. The page must then be as it was opened, so
        // a command may not leave a change that undo does not reach.
        while (session.undo());
        expect(session.getValue(), command).toBe(before)
        session.destroy()
        return done
      })
      expect(upToNext, command).toEqual(alone)
      expect(upwards, command).toEqual(alone)
    }
  },
)

// Each page is copied from "a" up to "b", pasted into an empty page, and "c" typed behind it. With
// a heading next, "c" must land in a plain paragraph: neither the heading's form nor its "b" may
// come along.
it.each([
  [`${p('a')}<h2>b</h2>`, p('a', 'c')],
  [p('a') + tasks('b'), p('a', 'c')],
  ['<p style="text-align: center">a</p><p>b</p>', '<p style="text-align: center">a</p><p>c</p>'],
  [tasks('a', 'b'), tasks('a', 'c').replace(/true(?=[^=]+$)/, 'false')],
  [list(p('a'), '<p style="text-align: center">b</p>'), list(p('a'), p('c'))],
  [list(p('a') + list(p('b'))), list(p('a'), p('c'))],
  [cells(p('a', 'b')), p('a', 'c')],
])('a copied line keeps its form, and brings nothing of the next one along: %s', (page, after) => {
  const source = openPage(page)
  select(source, startOf(source, 'a'), startOf(source, 'b'))
  const { dom } = source.view.serializeForClipboard(source.view.state.selection.content())
  const session = openPage('')
  session.view.pasteHTML(dom.innerHTML, new Event('paste') as ClipboardEvent)
  type(session, 'c')
  // The page writes its tasks with input elements, which the expected markup does not have.
  expect(session.getValue().replace(/<input[^>]*>/g, '')).toBe(after)
})

it.each([
  cells(p('a', 'b'), p('y')) + p('y'),
  cells(tasks('a', 'b'), p('y')) + p('y'),
  `<div class="note-layout"><div class="note-layout-row"><div class="note-layout-col">${p('a', 'b')}</div></div></div>${p('y')}`,
])(
  'a line of a cell or column, pasted over itself or where it was cut, leaves all as it was: %s',
  page => {
    // Once the selection still stands and is replaced, once Delete has emptied it and only the
    // caret tells the place. Each time starts from a fresh page.
    for (const isCut of [false, true]) {
      const session = openPage(page)
      const { view } = session
      const before = session.getValue()
      select(session, startOf(session, 'a'), startOf(session, 'b'))
      const { dom } = view.serializeForClipboard(view.state.selection.content())
      if (isCut) press(session, 'Delete')
      view.pasteHTML(dom.innerHTML, new Event('paste') as ClipboardEvent)
      expect(session.getValue()).toBe(before)
    }
  },
)

it('a line whose end was cut up to a heading and is pasted back leaves that as it was', () => {
  const page = '<p>abc</p><h2>b</h2>'
  const session = openPage(page)
  const { view } = session
  // From behind the "a" up to before the heading's "b". Deleting joins the two lines, so the "ab"
  // below is made of both, and the paste has to part them again and bring back the heading.
  select(session, 2, startOf(session, 'b'))
  const { dom } = view.serializeForClipboard(view.state.selection.content())
  view.dispatch(view.state.tr.deleteSelection())
  expect(session.getValue()).toBe('<p>ab</p>')
  view.pasteHTML(dom.innerHTML, new Event('paste') as ClipboardEvent)
  expect(session.getValue()).toBe(page)
})

it('a picture below whole lines is moved along with them, and below it the page goes on', () => {
  const session = openPage(`${p('x', 'a')}<hr>${p('b')}`)
  select(session, startOf(session, 'a'), startOf(session, 'b'))
  // One press is enough to pass "b"; the others find nothing more to pass and must leave the page
  // alone. The empty paragraph keeps a line below the picture.
  for (let time = 0; time < 3; time++) press(session, 'ArrowDown', { altKey: true })
  expect(session.getValue()).toBe(`${p('x', 'b', 'a')}<hr><p><br></p>`)
  // Two presses pass "b" and "x", the third has no line above it. The empty paragraph must be gone
  // again, as a line of text is now last.
  for (let time = 0; time < 3; time++) press(session, 'ArrowUp', { altKey: true })
  expect(session.getValue()).toBe(`${p('a')}<hr>${p('x', 'b')}`)
})
