// @vitest-environment jsdom
import type { Node } from 'prosemirror-model'
import { NodeSelection, Selection, TextSelection } from 'prosemirror-state'
import type { EditorView } from 'prosemirror-view'
import { afterEach, beforeAll, expect, it } from 'vitest'
import { randomOf } from '../../../shared/editor/testing'
import type { EditorSession } from '../editor/editor-session'
import { caretAt, openPage, press, type } from '../editor/testing'

// Each word is a letter of its own, so that half a word is none.
const WORD = /[\u0400-\u9fff]/g

/**
 * One page is alive at a time: opening another destroys the one before, and the last goes after
 * its test.
 */
let session: EditorSession | undefined
beforeAll(() => {
  // jsdom has no layout.
  Range.prototype.getClientRects = () => document.body.getClientRects()
  Range.prototype.getBoundingClientRect = () => document.body.getBoundingClientRect()
  Element.prototype.checkVisibility = () => false
})
afterEach(() => {
  session?.destroy()
  session = undefined
})

/**
 * The page that was returned before can't be used once this is called again. So whatever a test
 * needs of it, such as its value or its document as a string, has to be read before the next call.
 */
function open(value: string): EditorSession {
  session?.destroy()
  session = openPage(value)
  return session
}

const WORD_ITEM =
  "<p style='mso-list:l0 level1 lfo1'><span style='mso-list:Ignore'>·<span>&nbsp; </span></span>Ж</p>"
const lines = (...texts: string[]) => texts.map(text => `<p>${text}</p>`).join('')
/**
 * The text stands in a paragraph within its point, as in a stored value, so that results can be
 * compared with what is built here.
 */
const items = (...texts: string[]) => texts.map(text => `<li>${lines(text)}</li>`).join('')
/**
 * The fold is given first, so that what comes back takes the same three words as the other
 * builders in the table below. Both words share one line: for А, Б and В the title is А and the
 * only paragraph reads БВ.
 */
const section = (isFolded: boolean) => (name: string, one: string, two: string) =>
  `<div class="note-section" data-collapsed="${isFolded}"><div class="note-section-header"><span class="note-section-title">${name}</span></div><div class="note-section-body">${lines(one + two)}</div></div>`

// Each holds two words, and its name if it has one.
const blocks: Record<string, (name: string, one: string, two: string) => string> = {
  lines: (_name, one, two) => lines(one, two),
  headings: (_name, one, two) => `<h1>${one}</h1><h2>${two}</h2>`,
  list: (_name, one, two) => `<ul>${items(one, two)}</ul>`,
  'list in a list': (_name, one, two) => `<ul><li>${lines(one)}<ol>${items(two)}</ol></li></ul>`,
  // The points come without paragraphs here, unlike those of the other lists.
  checklist: (_name, one, two) => `<ul class="note-checklist"><li>${one}</li><li>${two}</li></ul>`,
  quote: (_name, one, two) => `<blockquote>${lines(one, two)}</blockquote>`,
  'list in a quote': (_name, one, two) => `<blockquote><ul>${items(one, two)}</ul></blockquote>`,
  'quote in a list': (_name, one, two) =>
    `<ul><li>${lines(one)}<blockquote>${lines(two)}</blockquote></li></ul>`,
  callout: (_name, one, two) =>
    `<div class="note-callout"><div class="note-callout-body">${lines(one, two)}</div></div>`,
  section: section(false),
  'folded section': section(true),
  'section in a quote': (...words) => `<blockquote>${section(false)(...words)}</blockquote>`,
  table: (_name, one, two) =>
    `<table><tr><td>${lines(one)}</td><td>${lines(two)}</td></tr></table>`,
  columns: (_name, one, two) =>
    `<div class="note-layout"><div class="note-layout-row"><div class="note-layout-col">${lines(one)}</div><div class="note-layout-col">${lines(two)}</div></div></div>`,
}
const kinds = Object.keys(blocks)

// The words of a page, and whether a fold hides them.
function placesOfWords(doc: Node): Map<string, 'seen' | 'folded'> {
  // The keys stand in the order in which the words are first met, and some tests compare just that
  // order. A word that occurs twice counts with the last place it was found in.
  const words = new Map<string, 'seen' | 'folded'>()
  const read = (node: Node, isFolded: boolean) => {
    // A section's title and the source of code are attributes and no text, so a search of the text
    // alone would take them for lost. Joining turns those that are missing into empty strings.
    const { title, source, caption, collapsed } = node.attrs
    for (const [word] of [node.text, title, source, caption].join(' ').matchAll(WORD)) {
      words.set(word, isFolded ? 'folded' : 'seen')
    }
    // A fold counts for what is inside the node, not for the node's own attributes: the title of a
    // folded section is seen, its lines are folded.
    for (const child of node.children) read(child, isFolded || collapsed === true)
  }
  read(doc, false)
  return words
}

/**
 * Counts frames within frames too, since the callback returns nothing and the walk goes on into
 * each node. Comparing the number before and after a key tells of one that was dissolved even if
 * its words are all there.
 */
function framesIn(doc: Node): number {
  let frames = 0
  doc.descendants(({ type }) => {
    if (type.spec.traits?.isFrame) frames += 1
  })
  return frames
}

function pasteInto({ view }: EditorSession, kind: 'text/html' | 'text/plain', text: string): void {
  // The other kind reads as an empty string, so a test decides by the kind alone which way the
  // paste takes.
  const clipboardData = { getData: (wanted: string) => (wanted === kind ? text : ''), items: [] }
  const event = Object.assign(new Event('paste'), { clipboardData }) as unknown as ClipboardEvent
  if (kind === 'text/html') view.pasteHTML(text, event)
  else view.pasteText(text, event)
}

// In what is folded nobody writes.
it.each(kinds.filter(kind => kind !== 'folded section'))(
  'no key at the border of a %s loses a word, a title or a frame',
  kind => {
    // Gathered over all neighbours and both keys, so that one run names each pair that fails and
    // not just the first.
    const lost: string[] = []
    for (const other of kinds) {
      for (const key of ['Delete', 'Backspace']) {
        // The block that the test is named after is the one with the caret: above the border for
        // Delete, below it for Backspace. That is why a folded one is left out of the names but
        // still comes as a neighbour.
        const [above, below] = key === 'Delete' ? [kind, other] : [other, kind]
        const page = open(blocks[above]!('А', 'Б', 'В') + blocks[below]!('Г', 'Д', 'Е'))
        const { doc, tr } = page.view.state
        // Some builders give two blocks at the top, so the last one that holds Б or В counts. With
        // two lines the first ends at 3 and the second at 6, and 6 is the border. The title А
        // isn't searched, being no text.
        let border = 0
        doc.forEach((node, pos) => {
          if (/[БВ]/.test(node.textContent)) border = pos + node.nodeSize
        })
        const caret = Selection.findFrom(doc.resolve(border), key === 'Delete' ? -1 : 1, true)
        page.view.dispatch(tr.setSelection(caret!))
        press(page, key)
        const after = page.view.state.doc
        // The place has to be the same too: a word that ends up in a fold is as bad as one that is
        // gone.
        const isKept = [...placesOfWords(doc)].every(
          ([word, place]) => placesOfWords(after).get(word) === place,
        )
        if (!isKept || framesIn(after) !== framesIn(doc)) {
          lost.push(`${key} between ${above} and ${below}: ${after}`)
        }
      }
    }
    expect(lost).toEqual([])
  },
)

it.each<[string, (page: EditorSession) => void, string]>([
  ['Delete', page => press(page, 'Delete'), ''],
  ['Enter', page => press(page, 'Enter'), lines('')],
  ['a letter', page => type(page, 'Ж'), lines('Ж')],
])(
  '%s over a block that is selected between two lines leaves both as they are',
  (_key, act, instead) => {
    const changed: string[] = []
    for (const kind of kinds.filter(kind => kind !== 'folded section')) {
      const around = (between: string) =>
        blocks[kind]!('А', 'Б', 'В') + between + blocks[kind]!('Г', 'Д', 'Е') + lines('')
      // The wanted page goes through the same parser as the other and is turned into a string at
      // once, as the next line destroys it.
      const wanted = String(open(around(instead)).view.state.doc)
      const page = open(around('<hr>'))
      const { doc, tr } = page.view.state
      let block = 0
      doc.forEach(({ type }, pos) => {
        if (type.name === 'horizontal_rule') block = pos
      })
      // Both searches start in front of the divider and accept text positions alone, so the one
      // forward passes over it to the line below.
      const [above, below] = [-1, 1].map(
        dir => Selection.findFrom(doc.resolve(block), dir, true)!.from,
      )
      // The anchor is below and the head above. The selection touches the end of one line and the
      // start of the next but takes no letter of either, so nothing except the divider may change.
      page.view.dispatch(tr.setSelection(TextSelection.create(doc, below!, above)))
      act(page)
      const left = String(page.view.state.doc)
      if (left !== wanted) changed.push(left)
    }
    expect(changed).toEqual([])
  },
)

// Selected from below, as far as the place behind А.
it.each([
  ['the line below it', `${lines('А')}<hr>${lines('Б')}<hr>`, 1],
  ['words above it', `${lines('АГ')}<hr>${lines('Б')}<hr>`, 0],
])('Delete over a block and %s leaves the caret where they stood', (_what, value, end) => {
  const page = open(value)
  const { doc, tr } = page.view.state
  // With 1 the anchor is behind Б and the whole line goes; with 0 it is in front and Б stays in a
  // line of its own. In both cases the letter typed next has to follow А.
  const [below, above] = [placeOf(doc, 'Б') + end, placeOf(doc, 'А') + 1]
  page.view.dispatch(tr.setSelection(TextSelection.create(doc, below, above)))
  press(page, 'Delete')
  type(page, 'Ж')
  expect(page.view.state.doc.firstChild?.textContent).toBe('АЖ')
})

it.each([
  ['Backspace', 'Ж', 1],
  ['Delete', 'БВ', 0],
])('%s takes a line between two sections into the first, and leaves both', (key, line, back) => {
  const page = open(section(false)('А', 'Б', 'В') + lines('Ж') + section(false)('Г', 'Д', 'Е'))
  caretAt(page, line)
  const { doc, selection, tr } = page.view.state
  // The caret was put behind the word. One step back from behind Ж is the start of its line, where
  // Backspace joins; Delete needs the end of БВ and stays there.
  page.view.dispatch(tr.setSelection(TextSelection.create(doc, selection.from - back)))
  press(page, key)
  // The empty third block isn't in the value that was opened: a page that ends with a section has
  // a line below it to write in.
  expect(page.view.state.doc.children.map(({ textContent }) => textContent)).toEqual([
    'БВЖ',
    'ДЕ',
    '',
  ])
})

/**
 * Builds a section with the single line Г and puts the given lines in its place. As the name is
 * fixed, two of them on one page are both called А, but each has its own lines.
 */
const titled = (...texts: string[]) =>
  section(false)('А', 'Г', '').replace(lines('Г'), lines(...texts))
it.each([
  ['last line of a section', 'Delete', titled('Г', 'Б') + lines('В'), titled('Г') + lines('В')],
  ['only line of a section', 'Delete', titled('Б') + lines('В'), titled('') + lines('В')],
  [
    'last line of a quote and what a section begins with',
    'Delete',
    `<blockquote>${lines('Г', 'Б')}</blockquote>${titled('Д', 'В')}`,
    `<blockquote>${lines('Г')}</blockquote>${titled('В')}`,
  ],
  [
    'end of a section and of what a list begins with',
    'Backspace',
    `${titled('ГБ')}<ul>${items('Д', 'В', 'Е')}</ul>`,
    `${titled('Г')}<ul>${items('В', 'Е')}</ul>`,
  ],
  [
    'point within another',
    'Delete',
    `<ul><li>${lines('А')}<ul>${items('Г', 'Б')}</ul></li>${items('В')}</ul>`,
    `<ul><li>${lines('А')}<ul>${items('Г')}</ul></li>${items('В')}</ul>`,
  ],
  [
    'text of a point within another',
    'Enter',
    `<ul><li>${lines('А')}<ul>${items('Б')}</ul></li>${items('В')}</ul>`,
    `<ul><li>${lines('А')}<ul>${items('')}</ul></li>${items('В')}</ul>`,
  ],
  [
    'end of a line and the divider below it',
    'Enter',
    `${lines('ГБ')}<hr>${lines('В')}`,
    lines('Г', '', 'В'),
  ],
  [
    'task',
    'ЖЗ',
    blocks.checklist!('', 'А', 'Б') + lines('В'),
    blocks.checklist!('', 'А', 'ЖЗ') + lines('В'),
  ],
  [
    'only line of a section above a table in a quote',
    'Delete',
    `${titled('Б')}<blockquote>${blocks.table!('', 'Д', 'В')}</blockquote>`,
    `${titled('')}<blockquote>${blocks.table!('', '', 'В')}</blockquote>`,
  ],
  [
    'table in a quote above a section',
    'Delete',
    `<blockquote>${blocks.table!('', 'Б', 'Д')}</blockquote>${titled('В')}`,
    `<blockquote>${lines('')}</blockquote>${titled('В')}`,
  ],
  ['table', 'ЖЗ', blocks.table!('', 'Б', 'Д') + lines('В'), lines('ЖЗ', 'В')],
  ['line of speech', '"', lines('Б', 'В'), lines('""', 'В')],
  [
    'list above another',
    'paste',
    `<ol>${items('Б')}</ol><ul>${items('Д', 'В', 'Е')}</ul>`,
    `<ol>${items('Ж')}</ol><ul>${items('В', 'Е')}</ul>`,
  ],
])('the %s: %s takes it away, and the next line stays where it is', (_what, key, before, after) => {
  const page = open(before)
  const { doc, tr } = page.view.state
  // Both positions are in front of their letters, so Б and all between go, while В is just
  // touched. Its line, point or section has to stay as it was.
  const ends = [placeOf(doc, 'Б'), placeOf(doc, 'В')] as const
  page.view.dispatch(tr.setSelection(TextSelection.create(doc, ...ends)))
  if (key === 'paste') pasteInto(page, 'text/plain', 'Ж')
  else if (/[Ж"]/.test(key)) type(page, key)
  else press(page, key)
  // Read before the undo, which has to bring back the first state in a single step.
  const changed = page.getValue()
  page.undo()
  // The left side is evaluated first, while this page still lives; opening the wanted values
  // destroys it. They go through the editor as well, so that a different spelling of the same page
  // makes no difference.
  expect([changed, page.getValue()]).toEqual([after, before].map(value => open(value).getValue()))
})

it.each([
  ['heading', '<h2>Б</h2>', lines('ГВ'), lines('В')],
  ['point', `<ul>${items('Б')}</ul>`, lines('ГВ'), lines('В')],
  ['line', lines('Б'), `<ul>${items('ГВ', 'Д')}</ul>`, `<ul>${items('В', 'Д')}</ul>`],
  ['line of a section', titled('Б'), lines('ГВ'), titled('В')],
])(
  'of a line that is deleted along with the %s above it, the rest keeps its form',
  (_what, above, below, after) => {
    const page = open(above + below)
    const { doc, tr } = page.view.state
    // Here the lower line loses its beginning: Б and Г go and В is left. It has to keep the form
    // of its own line and not take that of the one above, except that a section above, which may
    // not lose its frame, takes it in.
    const ends = [placeOf(doc, 'Б'), placeOf(doc, 'В')] as const
    page.view.dispatch(tr.setSelection(TextSelection.create(doc, ...ends)))
    press(page, 'Delete')
    expect(page.getValue()).toBe(open(after).getValue())
  },
)

it('Enter over a heading and the beginning of a line leaves an empty one above the rest', () => {
  const page = open(`<h2>Б</h2>${lines('ГВ')}`)
  const { doc, tr } = page.view.state
  const ends = [placeOf(doc, 'Б'), placeOf(doc, 'В')] as const
  page.view.dispatch(tr.setSelection(TextSelection.create(doc, ...ends)))
  press(page, 'Enter')
  // Unlike Delete, Enter leaves a line where the heading was, and that one is a plain paragraph.
  expect(page.getValue()).toBe(open(lines('', 'В')).getValue())
  page.undo()
  expect(page.getValue()).toBe(`<h2>Б</h2>${lines('ГВ')}`)
})

it.each([
  ['words', ['Delete'], items('АБ', 'В')],
  ['place, when empty', ['Enter', 'Delete'], items('А', 'Б', 'В')],
])('Delete at the end of a point gives the next one its %s', (_what, keys, after) => {
  const page = open(`<ul>${items('А', 'Б', 'В')}</ul>`)
  caretAt(page, 'А')
  // In the second row Enter makes an empty point behind А, and Delete in it has to take that one
  // away without pulling Б up into the text of А.
  for (const key of keys) press(page, key)
  expect(page.getValue()).toBe(`<ul>${after}</ul>`)
})

it('the numbers of a list go on behind a line that was written between its points', () => {
  const list = `<ol start="3">${items('А', 'Б', 'В')}</ol>`
  const page = open(list)
  caretAt(page, 'Б')
  // The first Enter makes an empty point and the second leads out of the list, which splits it.
  // Two points from 3 on are 3 and 4, so the rest has to begin with 5.
  for (const key of ['Enter', 'Enter']) press(page, key)
  type(page, 'Ж')
  expect(page.getValue()).toBe(
    `<ol start="3">${items('А', 'Б')}</ol><p>Ж</p><ol start="5">${items('В')}</ol>`,
  )
  // Backspace empties the line and Delete removes it. The lists around it become one again because
  // the lower start, 5, is the upper start plus its two points.
  for (const key of ['Backspace', 'Delete']) press(page, key)
  expect(page.getValue()).toBe(list)
})

it.each([
  ['list', '<p>А</p>', `<ul>${items('Б', 'В')}</ul>`],
  ['quote', '<p>А</p>', `<blockquote>${lines('Б', 'В')}</blockquote>`],
  ['list that begins anew', `<ol>${items('А')}</ol>`, `<ol>${items('Б', 'В')}</ol>`],
])('Delete in an empty line above a %s takes away that line alone', (_what, above, below) => {
  // In the last row the upper list has one point and begins with 1, so one that goes on would
  // begin with 2. The lower begins with 1 itself, and the two have to stay apart.
  const page = open(`${above}<p>Ж</p>${below}`)
  caretAt(page, 'Ж')
  for (const key of ['Backspace', 'Delete']) press(page, key)
  expect(page.getValue()).toBe(above + below)
})

// Behind an object the new line would be stored.
const ends = kinds.filter(kind => kind !== 'lines')

it.each(ends)('a page that was stored with a %s at its end goes on below it', kind => {
  const page = open(`<p>А</p>${blocks[kind]!('Г', 'Д', 'Е')}`)
  // The empty line below the block isn't part of the value: what is typed there has to appear as
  // one paragraph behind exactly this string.
  const stored = page.getValue()
  press(page, 'End', { ctrlKey: true })
  type(page, 'Ж')
  expect(page.getValue()).toBe(`${stored}<p>Ж</p>`)
})

it('a page of nothing but a table goes on below it, also with a tab', () => {
  const page = open(blocks.table!('', 'Б', 'В'))
  press(page, 'End', { ctrlKey: true })
  expect(press(page, 'Tab', { shiftKey: true })).toBe(true)
  press(page, 'Tab')
  type(page, 'Ж')
  // The tab has to be a character in the line below the table, and not lead back into a cell.
  expect(page.getValue()).toMatch(/<\/table><p>.*\t.*Ж<\/p>$/)
})

it.each(['section', 'callout', 'checklist'])('code pasted into a %s leaves it whole', kind => {
  const page = open(blocks[kind]!('А', 'Б', 'В'))
  caretAt(page, 'Б')
  pasteInto(page, 'text/plain', '{"name": "Ж", "year": 2026}')
  press(page, 'Enter')
  type(page, 'З')
  const { doc } = page.view.state
  // The code comes behind the block, which isn't split around it, and the line made by Enter is a
  // paragraph below the code.
  expect(doc.children.map(({ type }) => type.name)).toEqual([kind, 'code_block', 'paragraph'])
  // Just the end is matched, because a section has its title А in front while the other two leave
  // the name out. Ж is found in the source of the code.
  expect([...placesOfWords(doc).keys()].join('')).toMatch(/БВЖЗ$/)
})

it.each(['section', 'callout'])('words pasted into a %s stand at the caret', kind => {
  const page = open(blocks[kind]!('А', 'Б', 'В'))
  caretAt(page, 'Б')
  pasteInto(page, 'text/html', '<span>Ж</span>')
  expect(page.view.state.doc.firstChild?.textContent).toBe('БЖВ')
})

it('a list that is dropped into a section comes behind it', () => {
  const { view } = open(blocks.list!('', 'А', 'Б') + section(false)('В', '', ''))
  // No selection was set, so the first block, the list, is dragged. Its size is where the section
  // begins; two further is within the section's empty line.
  drag(view, view.state.doc.firstChild!.nodeSize + 2)
  expect(String(view.state.doc)).toMatch(/^doc\(section\(paragraph\), bullet_list/)
  expect([...placesOfWords(view.state.doc).keys()]).toEqual(['В', 'А', 'Б'])
})

it.each([
  ['text', 1, 2],
  ['divider', 2, 5],
])(
  'a file that is dropped into a section costs no %s that is selected elsewhere',
  (_what, ...ends) => {
    const file = '<div class="note-file-chip" data-file-id="f"></div>'
    const page = open(`${lines('А')}<hr>${lines('Г')}${file}${section(false)('', 'Б', 'В')}`)
    const { doc, tr } = page.view.state
    page.view.dispatch(tr.setSelection(TextSelection.create(doc, ...ends)))
    // The chip stands at 7: А takes 0 to 3, the divider 3 to 4 and Г 4 to 7. It is dragged while
    // something else is selected, and moving it must not delete that selection in its stead.
    drag(page.view, placeOf(doc, 'В'), NodeSelection.create(doc, 7))
    expect(String(page.view.state.doc)).toBe(
      'doc(paragraph("А"), horizontal_rule, paragraph("Г"), section(paragraph("БВ")), file_attachment_chip, paragraph)',
    )
  },
)

it.each([
  ['heading', 'section', '<h2>Ж</h2>', '<h2>Ж</h2>'],
  ['list of Word', 'table', WORD_ITEM, `<ul>${items('Ж')}</ul>`],
])('a %s dropped below a %s where the caret is keeps its form', (_what, kind, html, after) => {
  const page = open(blocks[kind]!('А', 'Б', 'В') + lines('Г'))
  caretAt(page, 'Б')
  const { view } = page
  // The drop is at the very end of the page while the caret is inside the block. The form of what
  // comes must follow from where it lands, not from where the caret was.
  drop(view, view.state.doc.content.size, (type: string) => (type === 'text/html' ? html : 'Ж'))
  expect(page.getValue()).toContain(`<p>Г</p>${after}`)
})

it('a dropped table keeps all its cells when one types on', () => {
  const page = open(lines('Г'))
  const html = '<table><tr><td>А</td><td>Б</td></tr></table>'
  drop(page.view, 2, (kind: string) => (kind === 'text/html' ? html : 'А\tБ'))
  type(page, 'Ж')
  expect([...placesOfWords(page.view.state.doc).keys()].join('')).toBe('ГАБЖ')
})

it('one types on behind a table that is dropped on an empty line, and not in the line below', () => {
  const page = open(lines('Г', '', 'Д'))
  const html = '<table><tr><td>А</td><td>Б</td></tr></table>'
  drop(page.view, 4, (kind: string) => (kind === 'text/html' ? html : 'А\tБ'))
  type(page, 'Ж')
  expect(page.getValue()).toMatch(/<\/table><p>Ж<\/p><p>Д<\/p>$/)
})

it.each([
  ['out of', 'Д', 'doc(section(paragraph("В")), paragraph("ДБ"))'],
  ['within', 'В', 'doc(section(paragraph("ВБ")), paragraph("Д"))'],
])('a word dragged %s a section takes no frame along, and is selected', (_way, to, after) => {
  const { view } = open(section(false)('А', 'Б', 'В') + lines('Д'))
  select(session!, 'Б')
  drag(view, placeOf(view.state.doc, to) + 1)
  const { doc, selection } = view.state
  expect([String(doc), doc.textBetween(selection.from, selection.to)]).toEqual([after, 'Б'])
})

it('an empty clipboard takes no place of what is selected across the end of a section', () => {
  const page = open(section(false)('А', 'Б', 'В') + lines('Д'))
  const { doc, tr } = page.view.state
  page.view.dispatch(tr.setSelection(TextSelection.create(doc, 2, placeOf(doc, 'Д') + 1)))
  pasteInto(page, 'text/html', '')
  // Documents are immutable, so the same object shows that no step replaced it. An equal copy
  // wouldn't pass.
  expect(page.view.state.doc).toBe(doc)
})

it.each([
  ['across the end of a section', section(false)('А', 'Б', 'В') + lines('Д'), 'text/plain'],
  ['across columns', blocks.columns!('', 'В', 'Д'), 'text/plain'],
  ['in a section that holds no lists', section(false)('А', 'Б', 'ВД'), 'text/html'],
] as const)('one undo takes back what was pasted over words %s', (_name, value, kind) => {
  const page = open(value)
  const { doc, tr } = page.view.state
  const [from, to] = [placeOf(doc, 'В'), placeOf(doc, 'Д') + 1]
  page.view.dispatch(tr.setSelection(TextSelection.create(doc, from, to)))
  pasteInto(page, kind, kind === 'text/html' ? blocks.list!('', 'Е', 'Ж') : 'Е')
  // Makes sure that the paste did something; otherwise the undo below would have nothing to prove.
  expect(page.view.state.doc.textContent).toContain('Е')
  page.undo()
  expect(String(page.view.state.doc)).toBe(String(doc))
})

it('a letter typed over a selected block comes behind it, not into the next table', () => {
  const page = open(`<hr>${blocks.table!('', 'А', 'Б')}`)
  const { state, dispatch } = page.view
  dispatch(state.tr.setSelection(NodeSelection.create(state.doc, 0)))
  type(page, 'В')
  expect(page.view.state.doc.child(1).textContent).toBe('В')
})

it('Enter behind pasted code makes a line, and never code of it once more', () => {
  const page = open('')
  const source = '{"name": "А", "year": 2026}'
  // The source has double quotes in it, hence the single ones around the attribute.
  const html = `<div class="note-code-block" data-source='${source}'></div>`
  const getData = (kind: string) => (kind === 'text/html' ? html : source)
  const event = Object.assign(new Event('paste'), { clipboardData: { getData } })
  page.view.pasteHTML(html, event as unknown as ClipboardEvent)
  press(page, 'Enter')
  expect(String(page.view.state.doc)).toBe('doc(code_block, paragraph, paragraph)')
})

// Whatever one does, a word is only lost when it was selected, or deleted by itself.
const SEEDS = Array.from({ length: 30 }, (_, at) => at + 1)
it.each(SEEDS)('no word vanishes on a walk through the page (seed %i)', seed => {
  // Every choice of the walk draws from this one source. One more draw anywhere shifts all that
  // follow, and a seed then stands for another walk.
  const random = randomOf(seed)
  const below = (count: number) => Math.floor(random() * count)
  const pick = <T>(list: readonly T[]): T => list[below(list.length)]!
  let count = 0
  // Each call gives a new letter within the range of WORD. Four blocks use 12 and a turn at most
  // 3, so 30 turns stay within 102 letters, far from the end of the range.
  const word = () => String.fromCharCode(0x4e00 + count++)
  const block = () => pick(Object.values(blocks))(word(), word(), word())
  const page = open(Array.from({ length: 4 }, block).join(''))
  const { view } = page

  for (let turn = 0; turn < 30; turn++) {
    const places = placesToWrite(view.state.doc)
    const [anchor, head] = [pick(places), pick(places)]
    const { doc, tr } = view.state
    // Three times out of four it is a caret; otherwise it reaches to the second place, which may
    // by chance be the same one.
    view.dispatch(tr.setSelection(TextSelection.create(doc, anchor, below(4) ? anchor : head)))
    const before = placesOfWords(doc)
    const { selection } = view.state
    const spared = selectedWords(doc, selection)
    const { $to, empty } = selection
    // The first letter of a line that the selection ends in front of. It isn't selected itself, so
    // it serves below to find that line again.
    const next = !empty && $to.parentOffset === 0 && $to.nodeAfter?.text?.[0]
    const written = word()
    const steps: Record<string, () => void> = {
      type: () => type(page, written),
      paste: () => pasteInto(page, 'text/html', blocks.section!(written, word(), word())),
      lines: () => pasteInto(page, 'text/plain', `${written}\n${word()}`),
      drag: () => drag(view, pick(places)),
      insert: () => pick(Object.values(page.blockActions()))(),
    }
    for (const key of ['Backspace', 'Delete', 'Enter', 'Tab']) steps[key] = () => press(page, key)
    // Backspace and Delete are in the list twice, which gives each of them 2 chances in 11.
    const name = pick([...Object.keys(steps), 'Backspace', 'Delete'])
    // These two have no right to take even a selected word: dragging moves it, and inserting a
    // block has to leave it.
    const isKept = name === 'drag' || name === 'insert'
    steps[name]?.()

    // Throws if the content breaks a rule of the schema, which a comparison of words wouldn't
    // notice.
    view.state.doc.check()
    const after = placesOfWords(view.state.doc)
    const step = `${name} at ${selection.anchor}-${selection.head} in ${doc}`
    for (const [lost, place] of before) {
      if (after.get(lost) !== place && (isKept || !spared.has(lost))) {
        expect.fail(`${lost} is ${after.get(lost) ?? 'gone'}: ${step}, now ${view.state.doc}`)
      }
    }
    // No section takes in the line that the selection ends in front of.
    if (next && /type|Delete|Backspace/.test(name)) {
      // The line may keep its section or be in none. If its letter was deleted, the lookup gives
      // undefined too and passes.
      expect([undefined, sectionOf(doc, next)], step).toContain(sectionOf(view.state.doc, next))
    }
    // The step is on both sides just to be shown when the check fails. A pasted word is the title
    // of a section, which counts as seen.
    if (/type|paste|lines/.test(name)) expect([step, after.get(written)]).toEqual([step, 'seen'])
  }
})

// The ends of all lines in sight.
function placesToWrite(doc: Node): number[] {
  const places: number[] = []
  doc.descendants(({ attrs, isTextblock, content }, pos) => {
    // An empty line gives the same position twice and is thus picked as often as another.
    if (isTextblock) places.push(pos + 1, pos + 1 + content.size)
    // False keeps the walk out of a folded section, where no caret may be put.
    return !attrs.collapsed
  })
  return places
}

// Those that a key may take: with a caret, the letters beside it.
function selectedWords(doc: Node, { $from, $to, empty, from, to }: Selection): Set<string> {
  const words = new Set<string>()
  const add = (text = '') => {
    for (const [word] of text.matchAll(WORD)) words.add(word)
  }
  // Where there is no text beside the caret, the template writes the word undefined. Its letters
  // are Latin, which WORD doesn't match.
  if (empty) add(`${$from.nodeBefore?.text?.slice(-1)}${$to.nodeAfter?.text?.slice(0, 1)}`)
  doc.nodesBetween(from, to, (node, pos) => {
    // Cuts the text to what is selected: of БВ at 5, a selection from 6 to 7 leaves В. The maximum
    // is needed as a negative start would count from the end.
    if (node.isText) add(node.text?.slice(Math.max(0, from - pos), to - pos))
    // A title lies between what is selected above it and in the section.
    else if (from <= pos && !empty) add([node.attrs.title, node.attrs.source].join(' '))
  })
  return words
}

/**
 * The position in front of the word, of its last occurrence if there are more. Titles and sources
 * aren't searched, and a word that isn't found gives 0, which is no place in a line.
 */
function placeOf(doc: Node, word: string): number {
  let place = 0
  doc.descendants(({ text }, pos) => {
    if (text?.includes(word)) place = pos + text.indexOf(word)
  })
  return place
}

function sectionOf(doc: Node, word: string): string | undefined {
  // Looks at the block directly around the line: for a line in a list within a section this is the
  // point, which gives no title.
  return doc.resolve(placeOf(doc, word)).node(-1)?.attrs.title
}

function select({ view }: EditorSession, word: string): void {
  const { doc, tr } = view.state
  const from = placeOf(doc, word)
  view.dispatch(tr.setSelection(TextSelection.create(doc, from, from + word.length)))
}

// `block`: it needn't be selected.
function drag(view: EditorView, to: number, block?: NodeSelection): void {
  const { doc, selection, tr } = view.state
  if (selection.empty) view.dispatch(tr.setSelection(NodeSelection.create(doc, 0)))
  // Read anew, because the selection set above is in a new state.
  const moved = block ?? view.state.selection
  const { dom, text, slice } = view.serializeForClipboard(moved.content())
  const node = moved instanceof NodeSelection ? moved : undefined
  // What the view notes when a drag begins. With move the drop deletes the source: the given node
  // if there is one, otherwise whatever is selected at that time.
  Object.assign(view, { dragging: { slice, move: true, node } })
  drop(view, to, kind => (kind === 'text/html' ? dom.innerHTML : text))
}

function drop(view: EditorView, to: number, getData: (kind: string) => string): void {
  const dataTransfer = { files: [], items: [], getData }
  // Without a layout no coordinates lead to a position, so the view is told where the drop lands.
  // This stays so for as long as the view lives.
  view.posAtCoords = () => ({ pos: to, inside: -1 })
  view.dom.dispatchEvent(
    Object.assign(new MouseEvent('drop', { cancelable: true }), { dataTransfer }),
  )
}
