// @vitest-environment jsdom
import type { Node } from 'prosemirror-model'
import { Selection } from 'prosemirror-state'
import { afterEach, expect, it } from 'vitest'
import type { EditorSession } from '../core/editor-session'
import { caretAt, openPage, press, type } from '../core/testing'

let session: EditorSession | undefined
afterEach(() => {
  session?.destroy()
  session = undefined
})

function open(value: string): EditorSession {
  session?.destroy()
  session = openPage(value)
  return session
}

const lines = (...texts: string[]) => texts.map(text => `<p>${text}</p>`).join('')
const items = (...texts: string[]) => texts.map(text => `<li>${lines(text)}</li>`).join('')
const section = (isFolded: boolean) => (name: string, one: string, two: string) =>
  `<div class="note-section" data-collapsed="${isFolded}"><div class="note-section-header"><span class="note-section-title">${name}</span></div><div class="note-section-body">${lines(`${one} ${two}`)}</div></div>`

// Each holds two words, and its name if it has one.
const blocks: Record<string, (name: string, one: string, two: string) => string> = {
  lines: (_name, one, two) => lines(one, two),
  headings: (_name, one, two) => `<h1>${one}</h1><h2>${two}</h2>`,
  list: (_name, one, two) => `<ul>${items(one, two)}</ul>`,
  'list in a list': (_name, one, two) => `<ul><li>${lines(one)}<ol>${items(two)}</ol></li></ul>`,
  checklist: (_name, one, two) => `<ul class="note-checklist"><li>${one}</li><li>${two}</li></ul>`,
  quote: (_name, one, two) => `<blockquote>${lines(one, two)}</blockquote>`,
  'list in a quote': (_name, one, two) => `<blockquote><ul>${items(one, two)}</ul></blockquote>`,
  'quote in a list': (_name, one, two) =>
    `<ul><li>${lines(one)}<blockquote>${lines(two)}</blockquote></li></ul>`,
  callout: (_name, one, two) =>
    `<div class="note-callout"><div class="note-callout-body">${lines(one, two)}</div></div>`,
  section: section(false),
  'folded section': section(true),
  table: (_name, one, two) =>
    `<table><tr><td>${lines(one)}</td><td>${lines(two)}</td></tr></table>`,
  columns: (_name, one, two) =>
    `<div class="note-layout"><div class="note-layout-row"><div class="note-layout-col">${lines(one)}</div><div class="note-layout-col">${lines(two)}</div></div></div>`,
}

type Place = 'seen' | 'folded' | 'lost'

// Where the words of a page are, and how many frames it has.
function inventory(doc: Node): Record<string, Place | number> {
  const places: Record<string, Place | number> = { frames: 0 }
  for (const word of ['Дом', 'раз', 'два', 'Сад', 'три', 'пять']) places[word] = 'lost'
  const note = (text: string, place: Place) => {
    for (const word of Object.keys(places)) if (text.includes(word)) places[word] = place
  }
  doc.descendants(({ type, attrs, textContent, isTextblock }) => {
    if (isTextblock) note(textContent, 'seen')
    if (type.name === 'callout' || type.name === 'section')
      places.frames = Number(places.frames) + 1
    if (type.name !== 'section') return true
    note(attrs.title, 'seen')
    if (attrs.collapsed) note(textContent, 'folded')
    return !attrs.collapsed
  })
  return places
}

it.each(Object.keys(blocks))(
  'no key at the border of a %s loses a word, a title or a frame',
  kind => {
    const lost: string[] = []
    for (const other of Object.keys(blocks)) {
      for (const key of ['Delete', 'Backspace']) {
        const [above, below] = key === 'Delete' ? [kind, other] : [other, kind]
        // In what is folded nobody writes.
        if (kind === 'folded section') continue
        const { view } = open(
          blocks[above]!('Дом', 'раз', 'два') + blocks[below]!('Сад', 'три', 'пять'),
        )
        const before = inventory(view.state.doc)
        let border = 0
        view.state.doc.forEach((node, pos) => {
          if (/раз|два/.test(node.textContent)) border = pos + node.nodeSize
        })
        const $border = view.state.doc.resolve(border)
        const caret = Selection.findFrom($border, key === 'Delete' ? -1 : 1, true)
        view.dispatch(view.state.tr.setSelection(caret!))
        press(session!, key)
        const after = inventory(view.state.doc)
        if (JSON.stringify(after) !== JSON.stringify(before)) {
          lost.push(`${key} between ${above} and ${below}: ${view.state.doc}`)
        }
      }
    }
    expect(lost).toEqual([])
  },
)

// An object is an end that can't be gone behind without a new line, which would be stored.
const ends = Object.keys(blocks).filter(kind => kind !== 'lines' && kind !== 'table')

it.each(ends)('a page that was stored with a %s at its end goes on below it', kind => {
  const page = open(`<p>раз</p>${blocks[kind]!('Сад', 'три', 'пять')}`)
  const stored = page.getValue()
  press(page, 'End', { ctrlKey: true })
  type(page, 'ниже')
  expect(page.getValue()).toBe(`${stored}<p>ниже</p>`)
})

it('what is typed into a page of folded sections is seen', () => {
  const page = open(blocks['folded section']!('Дом', 'раз', 'два'))
  type(page, 'три')
  expect(inventory(page.view.state.doc)).toMatchObject({ раз: 'folded', три: 'seen' })
})

it.each(['section', 'callout', 'checklist'])('code pasted into a %s leaves it whole', kind => {
  const page = open(blocks[kind]!('Дом', 'раз', 'два'))
  const code = '{"name": "Зелкора", "year": 2026}'
  caretAt(page, 'раз')
  const clipboardData = { getData: (kind: string) => (kind === 'text/plain' ? code : '') }
  const event = Object.assign(new Event('paste'), { clipboardData })
  page.view.pasteText(code, event as unknown as ClipboardEvent)
  press(page, 'Enter')
  type(page, 'три')
  const { doc } = page.view.state
  expect(doc.children.map(({ type }) => type.name)).toEqual([kind, 'code_block', 'paragraph'])
  expect(doc.child(1).attrs.source).toBe(code)
  expect(inventory(doc)).toMatchObject({ раз: 'seen', два: 'seen', три: 'seen' })
})
