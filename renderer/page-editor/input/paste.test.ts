// @vitest-environment jsdom
import type { Node } from 'prosemirror-model'
import { AllSelection, Selection, TextSelection } from 'prosemirror-state'
import { CellSelection } from 'prosemirror-tables'
import { afterEach, describe, expect, it, vi } from 'vitest'
import { randomOf } from '../../../shared/editor/testing'
import type { EditorSession } from '../editor/editor-session'
import { openPage } from '../editor/testing'
import { dropBarPlugin } from './paste-plugins'

let session: EditorSession | undefined
// Mocks are restored here, too, because a test below replaces clientWidth for all elements, and
// the width it gives would reach the tests behind it.
afterEach(() => {
  session?.destroy()
  session = undefined
  vi.restoreAllMocks()
})

/**
 * Only one session lives at a time: opening a page destroys the one before. Whatever a test needs
 * from an earlier editor, such as its copied HTML, it has to read before it calls this again.
 */
function open(value = '', itemId: string | null = null): EditorSession {
  session?.destroy()
  session = openPage(value, { itemId })
  return session
}

/**
 * The clipboard answers for the given kind with the content, for plain text beside HTML with the
 * third argument, and for other kinds with an empty string. It has no items, so no paste in these
 * tests brings a file.
 */
function pasteEvent(kind: 'text/html' | 'text/plain', content: string, text = ''): ClipboardEvent {
  const getData = (type: string) => (type === kind ? content : type === 'text/plain' ? text : '')
  const clipboardData = { getData, items: [] }
  return Object.assign(new Event('paste'), { clipboardData }) as unknown as ClipboardEvent
}

// The page afterwards, without the empty line at its end.
function paste(html: string, { view } = open(), text = ''): string {
  // The HTML is handed over twice, as the argument and within the event, so that code which reads
  // the clipboard itself finds the same content. The check behind it throws if the paste left a
  // document that its schema forbids.
  view.pasteHTML(html, pasteEvent('text/html', html, text))
  view.state.doc.check()
  // The value is read from the shared session and not from the editor that was passed in. A caller
  // must therefore pass the one that was opened last; without one, an empty page is opened for the
  // paste.
  return session?.getValue().replace(/(<\/table>)<p><br><\/p>$/, '$1') ?? ''
}

// "l0 1 a) чинить" is a line of list l0 in Word, on its level 1 and marked "a)".
function word(...lines: string[]): string {
  return lines
    .map(line => {
      // The mark ends at the first dot, bracket or bullet that has a blank behind it. So "l0 2
      // 5.1. а" gives list l0, level 2, mark "5.1." and text "а": the dot within the number does
      // not end it. A line of another form has no list and becomes a plain paragraph of Word.
      const [, list, level, mark, text] = /^(l\d) (\d) (.*?[.)·]) (.*)$/.exec(line) ?? []
      if (!list) return `<p class=MsoNormal>${line}<o:p></o:p></p>`
      return `<p class=MsoListParagraph style='text-indent:-18.0pt;mso-list:${list} level${level} lfo1'>${sign(mark)}${text}</p>`
    })
    .join('\n\n')
}
/**
 * A real item of a list that also names its level in Word's style. It has no written mark, unlike
 * the paragraphs that word() makes.
 */
const item = (text: string) => `<li class=MsoNormal style='mso-list:l0 level1 lfo1'>${text}</li>`
/**
 * The mark of a list as Word writes it: as text in front of the line, with blanks in a smaller
 * font behind it. The style mso-list:Ignore tells that it is drawn by the list and is no word of
 * the line.
 */
const sign = (mark = '') =>
  `<![if !supportLists]><span style='mso-fareast-font-family:Calibri'><span style='mso-list:Ignore'>${mark}<span style='font:7.0pt "Times New Roman"'>&nbsp;&nbsp; </span></span></span><![endif]>`

const li = (...items: string[]) => items.map(item => `<li><p>${item}</p></li>`).join('')
/**
 * Checklists as the page writes them. A line that begins with "x " is ticked and loses these two
 * signs, so "x а" gives a ticked task with the word "а". The tests use it for the expected page as
 * well as for what is pasted, so both have one form.
 */
const tasks = (...lines: string[]) =>
  `<ul class="note-checklist">${lines
    .map(line => {
      const isDone = line.startsWith('x ')
      const input = `<input type="checkbox" contenteditable="false"${isDone ? ' checked="checked"' : ''}>`
      return `<li data-done="${isDone}">${input}<span>${line.replace(/^x /, '')}</span></li>`
    })
    .join('')}</ul>`
/**
 * Each argument is one whole row, with its cells already written out. Two arguments with a cell
 * each are therefore a column, and one argument with two cells is a row.
 */
const cells = (...rows: string[]) =>
  `<table class="note-table"><tbody>${rows.map(row => `<tr>${row}</tr>`).join('')}</tbody></table>`

// Letters are read by their neighbours. In "h." and "i." the second is the ninth letter, so the
// list starts at 8, while "iii)" and "iv)" are Roman and start at 3. The Russian "и)" counts as 9,
// with "ё" left out. Behind "z." comes "aa.", which goes on from 26 to 27 in the same list.
describe('lists of Word', () => {
  // A number stays as words where the list could not show it. Below a heading "5." the lines
  // "5.1." and "5.1.1." have no item above them that counts to 5, so they become paragraphs with
  // their numbers. "6." then begins a list at 6, and "6.1." can be a real item below it. The
  // levels of slides come from their indents alone: 0.38, 0.81 and 0.38 inches give one point, one
  // below it, and one beside the first.
  it.each([
    [
      'count on behind a text',
      word('l0 1 1. а', 'текст', 'l0 1 2. б'),
      `<ol>${li('а')}</ol><p>текст</p><ol start="2">${li('б')}</ol>`,
    ],
    [
      'begin with their own number',
      word('l0 1 5. а', 'l0 1 6. б'),
      `<ol start="5">${li('а', 'б')}</ol>`,
    ],
    [
      'stay apart',
      word('l0 1 1. а', 'l0 1 2. б', 'l1 1 1. в'),
      `<ol>${li('а', 'б')}</ol><ol>${li('в')}</ol>`,
    ],
    [
      'nest by their levels',
      word('l0 1 · а', 'l0 2 1. б', 'l0 2 2. в', 'l0 1 · г'),
      `<ul><li><p>а</p><ol>${li('б', 'в')}</ol></li>${li('г')}</ul>`,
    ],
    [
      'change from bullets to numbers',
      word('l0 1 · а', 'l0 1 1. б'),
      `<ul>${li('а')}</ul><ol>${li('б')}</ol>`,
    ],
    [
      'keep the level of what follows a text',
      word('l0 1 1. а', 'текст', 'l0 2 b. б'),
      `<ol><li><p>а</p><p>текст</p><ol start="2" data-letters="a">${li('б')}</ol></li></ol>`,
    ],
    [
      'go on below another list',
      word('l0 1 1. а', 'l0 2 1.1. б', 'l1 1 а) в', 'l1 1 б) г', 'l0 2 1.2. д'),
      `<ol><li><p>а</p><ol><li><p>б</p><ol data-letters="а">${li('в', 'г')}</ol></li>${li('д')}</ol></li></ol>`,
    ],
    [
      'count by letters of every kind',
      word('l0 1 h. а', 'l0 1 i. б', 'l1 1 iii) в', 'l1 1 iv) г', 'l2 1 и) д', 'l2 1 к) е'),
      `<ol start="8" data-letters="a">${li('а', 'б')}</ol><ol start="3" data-letters="i)">${li('в', 'г')}</ol><ol start="9" data-letters="а">${li('д', 'е')}</ol>`,
    ],
    [
      'count by letters behind the last one',
      word('l0 1 z. а', 'l0 1 aa. б'),
      `<ol start="26" data-letters="a">${li('а', 'б')}</ol>`,
    ],
    [
      'are found in cells',
      `<p>х</p><table><tr><td>${word('l0 1 · а')}</td></tr></table>`,
      `<p>х</p>${cells(`<td><ul>${li('а')}</ul></td>`)}`,
    ],
    [
      'give headings their numbers as words',
      `<h1 style='mso-list:l0 level1 lfo1'>${sign('1.')}Глава</h1><h2 style='mso-list:l0 level1 lfo1'>${sign('·')}Часть</h2>`,
      '<h1>1. Глава</h1><h2>Часть</h2>',
    ],
    [
      'keep a number that goes on from one which no list shows',
      `<h1 style='mso-list:l0 level1 lfo1'>${sign('5.')}Цена</h1>${word('l0 2 5.1. а', 'l0 3 5.1.1. б', 'l1 1 а) в', 'l0 2 5.2. г', 'l0 1 6. д', 'l0 2 6.1. е')}`,
      `<h1>5. Цена</h1><p>5.1. а</p><p>5.1.1. б</p><ol data-letters="а">${li('в')}</ol><p>5.2. г</p><ol start="6"><li><p>д</p><ol>${li('е')}</ol></li></ol>`,
    ],
    [
      'go on behind an empty bookmark',
      word('l0 1 1. а', 'l0 2 1.1. б').replace('</p>', '</p><a name="_Hlk1"></a>'),
      `<ol><li><p>а</p><ol>${li('б')}</ol></li></ol>`,
    ],
    [
      'keep the levels below their first one when they begin deeper',
      word('l0 2 · а', 'l0 1 · б', 'l0 2 · в'),
      `<ul>${li('а')}</ul><ul><li><p>б</p><ul>${li('в')}</ul></li></ul>`,
    ],
    [
      'go on below the items of a real list',
      `<ol>${item('а')}</ol>${word('l0 2 · б', 'l0 2 · в')}<ol start=2>${item('г')}</ol>${word('l0 2 · д')}`,
      `<ol><li><p>а</p><ul>${li('б', 'в')}</ul></li></ol><ol start="2"><li><p>г</p><ul>${li('д')}</ul></li></ol>`,
    ],
    [
      'keep the lines below an item',
      `${word('l0 1 1. а')}<p class=MsoListParagraph>б<o:p></o:p></p>${word('l0 1 2. в')}`,
      `<ol><li><p>а</p><p>б</p></li>${li('в')}</ol>`,
    ],
    [
      'have their levels by style',
      `<style><!-- /* Lists */ p.MsoListBullet {mso-list:l0 level1 lfo1;} p.1, li.1 {mso-list:l0 level2 lfo2;}--></style><p class=MsoListBullet>${sign('·')}а</p><p class=1>${sign('·')}б</p><p class=1 style='mso-list:l0 level1 lfo1'>${sign('·')}в</p>`,
      `<ul><li><p>а</p><ul>${li('б')}</ul></li>${li('в')}</ul>`,
    ],
    [
      'of slides have them by their indents',
      [0.38, 0.81, 0.38]
        .map(
          (inches, at) =>
            `<p style='margin-left:${inches}in'><span style='mso-special-format:bullet'>•</span>${at}</p>`,
        )
        .join(''),
      `<ul><li><p>0</p><ul>${li('1')}</ul></li>${li('2')}</ul>`,
    ],
    ['lose no mark that is a word', word('l0 1 Статья 7. Прочее'), '<p>Статья 7. Прочее</p>'],
  ])('%s', (_name, html, page) => expect(paste(html)).toBe(page))
})

it('a list of Word fills the cells below the caret, its numbers as words', () => {
  const editor = open('<table><tr><td></td></tr></table>')
  const { doc, tr } = editor.view.state
  // Position 4 is the caret in the empty cell: table, row, cell and paragraph each take one step
  // before it.
  editor.view.dispatch(tr.setSelection(TextSelection.create(doc, 4)))
  // Only the bullet is replaced, as the mark of the first line is "1.". A bullet written as the
  // letter "o" must be dropped like any other, while the number stays in front of its text. The
  // tabs of the plain text stand behind marks, so they open no second column: the two lines give
  // two rows.
  const html = word('l0 1 1. а', 'l0 2 · б').replace('·', 'o')
  expect(paste(html, editor, '1.\tа\no\tб')).toBe(
    cells('<td><p>1. а</p></td>', '<td><p>б</p></td>'),
  )
})

describe('lists of office programs in a browser', () => {
  // Each item comes in a list and wrapper of its own, so nothing in the nesting tells its depth.
  // Only the level attribute does, and for numbered items the start tells whether they go on from
  // an earlier one.
  const online = (level: number, text: string, start?: number) => {
    const tag = start ? 'ol' : 'ul'
    return `<div class="ListContainerWrapper"><${tag} start="${start}"><li data-aria-level="${level}"><p>${text}</p></li></${tag}></div>`
  }
  // In the first case the levels run 1, 2, 3, 2, 1, and the last item starts at 2, so it joins the
  // first as its second point. In the second case all three start at 1, so each is a list of its
  // own, and the deeper level of the first one is lost, as there is nothing above it.
  it.each([
    [
      'whose items come one by one',
      [online(1, 'а', 1), online(2, 'б'), online(3, 'в'), online(2, 'г'), online(1, 'д', 2)].join(
        '',
      ),
      `<ol><li><p>а</p><ul><li><p>б</p><ul>${li('в')}</ul></li>${li('г')}</ul></li>${li('д')}</ol>`,
    ],
    [
      'that begin anew',
      [online(2, 'а', 1), online(1, 'б', 1), online(1, 'в', 1)].join(''),
      ['а', 'б', 'в'].map(text => `<ol>${li(text)}</ol>`).join(''),
    ],
    [
      'that count by letters',
      '<ol><li style="list-style-type:lower-alpha" aria-level="1"><p>а</p></li></ol>',
      `<ol data-letters="a">${li('а')}</ol>`,
    ],
    [
      'with boxes to tick',
      '<ul><li role="checkbox" aria-checked="true"><p>а</p></li><li role="checkbox" aria-checked="false"><p>б</p></li></ul>',
      '<ul class="note-checklist"><li data-done="true"><input type="checkbox" contenteditable="false" checked="checked"><span>а</span></li><li data-done="false"><input type="checkbox" contenteditable="false"><span>б</span></li></ul>',
    ],
  ])('%s', (_name, html, page) => expect(paste(html)).toBe(page))
})

// A box becomes a task if it begins a line. Within a line, in a cell, or in a list where other
// items have none, it is written as a sign instead, so that no line is torn apart and no item
// without a box gets one.
describe('boxes to tick', () => {
  const box = '<input type="checkbox">'
  const ticked = '<input type="checkbox" checked>'
  // Tasks do not nest here: one below another comes out beside it, in the order of reading. A box
  // that a page hides by its style, to draw its own in its place, counts like a visible one. The
  // form without blanks shows that a blank is put between a sign and the word next to it.
  it.each([
    [
      'of tasks, also below others',
      `<ul class="contains-task-list"><li>${ticked} а<ul><li><label>${box} б</label></li></ul></li><li><p>${box} в</p></li></ul>`,
      tasks('x а', 'б', 'в'),
    ],
    [
      'that begin lines',
      `<p>${ticked} а</p>\n<div><label>${box}б</label></div>`,
      tasks('x а', 'б'),
    ],
    [
      'one below the other in one block',
      `<p><label>${ticked} а</label><br>\n<label>${box} б</label><br>и в</p>`,
      tasks('x а', 'б<br>и в'),
    ],
    [
      'alone, and drawn otherwise',
      `<label><input type="checkbox" style="position: absolute; clip: rect(0, 0, 0, 0)"> а</label>`,
      tasks('а'),
    ],
    [
      'within lines, and of some items only',
      `<p>${ticked} есть ${box}нет</p><ul><li>${box} а</li><li>б</li></ul>`,
      `<p>☑ есть ☐ нет</p><ul>${li('☐ а', 'б')}</ul>`,
    ],
    [
      'of a form without blanks',
      `<div><label><span>${ticked}</span><span>а</span></label><label>${box}б</label></div><p>в${box}</p><p>г</p>`,
      '<p>☑ а ☐ б</p><p>в ☐</p><p>г</p>',
    ],
    [
      'in cells',
      `<p>а</p><table><tr><td>${ticked}</td><td>${box} б</td></tr></table>`,
      `<p>а</p>${cells('<td><p>☑</p></td><td><p>☐ б</p></td>')}`,
    ],
  ])('%s', (_name, html, page) => expect(paste(html)).toBe(page))

  it.each([
    ['- [x] а\n  - [ ] б\n- [ ] в\n- г', `${tasks('x а', 'б', 'в')}<ul>${li('г')}</ul>`],
    ['- [ ] а', tasks('а')],
  ])('that are signs: %j', (text, page) => {
    const editor = open()
    // The event is sent to the element itself, so the editor has to fetch the text from the
    // clipboard and find no HTML there. With pasteHTML that first choice would be skipped.
    editor.view.dom.dispatchEvent(pasteEvent('text/plain', text))
    expect(editor.getValue()).toBe(page)
  })

  // The place is the middle of three numbered points. The list is parted there, and the lower part
  // starts at 3, whether two or three tasks came in: the tasks take the place of point 2, and the
  // one behind it keeps its number.
  it.each([
    ['x а', 'б'],
    ['а', 'x б', 'в'],
  ])('stay in an empty point of a list: %s, %s', (...lines) => {
    const editor = open(`<ol>${li('раз', '', 'два')}</ol>`)
    const { doc, tr } = editor.view.state
    // The first point fills positions 1 to 8 with its three letters, so the second begins at 8,
    // its paragraph at 9, and the caret in that is at 10.
    editor.view.dispatch(tr.setSelection(TextSelection.create(doc, 10)))
    // The attribute marks the HTML as a slice copied from an editor like this one, open by two
    // levels at both ends: the checklist and its task. The first "<ul" is the outer list, so it
    // lands there.
    paste(tasks(...lines).replace('<ul', '<ul data-pm-slice="2 2 []"'), editor)
    expect(editor.getValue()).toBe(
      `<ol>${li('раз')}</ol>${tasks(...lines)}<ol start="3">${li('два')}</ol>`,
    )
  })

  // Here the empty line is the second paragraph of a point that has words, so the tasks may stay
  // within the point. In the tests above the point was empty, and they parted its list.
  it('stand below the words of a point where one has gone on there', () => {
    const editor = open('<ol><li><p>раз</p><p></p></li></ol>')
    const { doc, tr } = editor.view.state
    editor.view.dispatch(tr.setSelection(TextSelection.create(doc, 8)))
    paste(tasks('x а', 'б').replace('<ul', '<ul data-pm-slice="2 2 []"'), editor)
    expect(editor.getValue()).toBe(`<ol><li><p>раз</p>${tasks('x а', 'б')}</li></ol>`)
  })

  // The two numbers are the ends of the selection. In a list of points "раз" stands at 3 to 6 and
  // "два" at 10 to 13; in a checklist, which has no paragraph within its tasks, they stand at 2 to
  // 5 and 7 to 10. Where the selection runs on to the line below the list, that line goes, too.
  it.each([
    [
      'a point',
      `<ul>${li('раз', 'два')}</ul>`,
      10,
      13,
      `<ul>${li('раз')}</ul>${tasks('x а', 'б')}`,
    ],
    ['points', `<ul>${li('раз', 'два')}</ul>`, 3, 13, tasks('x а', 'б')],
    ['tasks', tasks('раз', 'два', 'три'), 7, 15, tasks('раз', 'x а', 'б')],
    [
      'a point and the line below its list',
      `<ul>${li('раз', 'два')}</ul><p>три</p>`,
      10,
      20,
      `<ul>${li('раз')}</ul>${tasks('x а', 'б')}`,
    ],
    [
      'a task and the line below its list',
      `${tasks('раз', 'два')}<p>три</p>`,
      7,
      16,
      tasks('раз', 'x а', 'б'),
    ],
  ])('take the place of %s, and are taken back at once', (_name, page, from, to, after) => {
    const editor = open(page)
    const { doc, tr } = editor.view.state
    editor.view.dispatch(tr.setSelection(TextSelection.create(doc, from, to)))
    paste(tasks('x а', 'б').replace('<ul', '<ul data-pm-slice="2 2 []"'), editor)
    expect(editor.getValue()).toBe(after)
    // One undo must restore the page, even where the paste changed the kind of a list and removed
    // lines outside it.
    editor.undo()
    expect(editor.getValue()).toBe(page)
  })

  it('come also with the last task alone and the line below it', () => {
    const editor = open(`<ul>${li('раз', 'два')}</ul>`)
    const { doc, tr } = editor.view.state
    editor.view.dispatch(tr.setSelection(TextSelection.create(doc, 10, 13)))
    // The slice is open by two levels at its start, for the checklist and task, and by one at its
    // end, for the paragraph. The ends differ, so code that takes the first depth for both would
    // fail here.
    paste(`${tasks('x а').replace('<ul', '<ul data-pm-slice="2 1 []"')}<p>б</p>`, editor)
    expect(editor.getValue()).toBe(`<ul>${li('раз')}</ul>${tasks('x а')}<p>б</p>`)
  })

  it('take the place of whole lines of any kind, and leave those beside them as they are', () => {
    const points = li('3', '4')
    // Twelve lines of different kinds, some of them neighbours of the same kind. The last one is
    // never replaced, so 11 can be first and the last of a range runs from there on: 66 ranges,
    // each with two ends, make 132 pastes.
    const page = `<p>1</p><h2>2</h2><ul>${points}</ul><p>5</p>${tasks('x 6', '7')}<ol>${points}</ol><blockquote><p>8</p></blockquote><h3>9</h3><p>10</p>`
    const places: [from: number, to: number][] = []
    const linesOf = (doc: Node) => {
      const lines: string[] = []
      doc.descendants(({ type, attrs, isTextblock, textContent }, pos, around) => {
        if (!isTextblock) return
        // Places are noted only while the page as first opened is walked. The same walk later
        // reads the pages after a paste, whose positions must not be mixed in. They hold for every
        // new editor, since each opens the same page.
        if (doc === opened) places.push([pos + 1, pos + 1 + textContent.length])
        // The words of a point stand in a paragraph, so the kind of the block alone would not tell
        // a point from a plain line. Its parent does, and a point that fell out of its list shows
        // up as a paragraph.
        const isPoint = around?.type.name === 'list_item'
        lines.push(`${isPoint ? 'point' : type.name} ${attrs.done ?? ''} ${textContent}`)
      })
      return lines
    }
    const opened = open(page).view.state.doc
    const lines = linesOf(opened)
    const pasted = ['checklist_item true а', 'checklist_item false б']
    for (const [first, [from]] of places.entries()) {
      for (const [last, [, to]] of places.entries()) {
        // The range must not run backwards, and it must leave the last line, because the second of
        // the two ends below is the start of the line behind the range.
        if (last < first || last === lines.length - 1) continue
        const now = lines.toSpliced(first, last + 1 - first, ...pasted)
        // By Shift and the arrow down one selects up to the next line.
        for (const end of [to, places[last + 1]?.[0]]) {
          const editor = open(page)
          const { doc, tr } = editor.view.state
          editor.view.dispatch(tr.setSelection(TextSelection.create(doc, from, end)))
          paste(tasks('x а', 'б').replace('<ul', '<ul data-pm-slice="2 2 []"'), editor)
          expect(linesOf(editor.view.state.doc), `${lines[first]}–${lines[last]}`).toEqual(now)
        }
      }
    }
  })
})

// The caret stands at the very start of a line that has words. An empty paragraph at the end of
// what is pasted means that the line was copied with its end, and it leaves no empty line behind.
// Plain text pasted above a list becomes a part of that list: "а" above a point is a point, and
// above a task a task that is not ticked.
it.each([
  ['a chapter', '<h2>а</h2><p>б</p>', '<h3>в</h3>', '<h2>а</h2><p>б</p><h3>в</h3>'],
  ['one above its like', '<h2>а</h2><p>б</p>', '<h2>в</h2>', '<h2>а</h2><p>б</p><h2>в</h2>'],
  ['several lines', '<p>а</p><p>б</p>', '<h3>в</h3>', '<p>а</p><p>б</p><h3>в</h3>'],
  ['a text, a heading', '<p>а</p><h2>б</h2>', '<p>в</p>', '<p>а</p><h2>б</h2><p>в</p>'],
  ['a line with its end', '<p>а</p><p></p>', '<h3>в</h3>', '<p>а</p><h3>в</h3>'],
  [
    'a line with its end, too',
    '<p>а</p><p></p>',
    '<p style="text-align: center">в</p>',
    '<p>а</p><p style="text-align: center">в</p>',
  ],
  ['tasks', tasks('а', 'x б'), tasks('x в'), tasks('а', 'x б', 'x в')],
  ['points', `<ul>${li('а', 'б')}</ul>`, `<ul>${li('в')}</ul>`, `<ul>${li('а', 'б', 'в')}</ul>`],
  ['a whole page', '<p>а</p><h2>б</h2>', tasks('x в'), `${tasks('а')}<h2>б</h2>${tasks('x в')}`],
  ['a text, a point', '<p>а</p><p></p>', `<ul>${li('в')}</ul>`, `<ul>${li('а', 'в')}</ul>`],
])(
  'pasted in front of a line, %s: above it, which stays as it is, and taken back at once',
  (name, lines, page, after) => {
    const editor = open(page)
    const { doc, tr } = editor.view.state
    editor.view.dispatch(tr.setSelection(Selection.atStart(doc)))
    // The depth follows from the name and the first tag. A whole page is closed at both ends,
    // which gives 0. A plain list is open by three levels, a checklist by two and a bare line by
    // one. The plain list has to be asked for first, as the looser pattern behind it fits both
    // kinds of list.
    const isPage = /page/.test(name)
    const depth = isPage ? 0 : /^<ul>/.test(lines) ? 3 : /^<ul/.test(lines) ? 2 : 1
    // The pattern matches the empty place before the first closing bracket, so the attribute is
    // added to the first tag without taking a sign away.
    paste(lines.replace(/(?=>)/, ` data-pm-slice="${depth} ${depth} []"`), editor)
    expect(editor.getValue()).toBe(after)
    editor.undo()
    expect(editor.getValue()).toBe(page)
  },
)

/**
 * A section that is open, with the title "т" and the given lines as its body. It is written in the
 * form in which the page gives it back, so it serves for what is opened and for what is expected.
 */
const section = (line: string) =>
  `<div class="note-section" data-collapsed="false"><div class="note-section-header"><span class="note-section-title">т</span></div><div class="note-section-body">${line}</div></div>`
it.each([
  ['a line with its end', '<p>а</p><p></p>', (line: string) => line],
  ['a word', '<p>а</p>', (line: string) => line],
  ['in a section, a line with its end', '<p>а</p><p></p>', section],
])(
  '%s, pasted over a line that is selected up to the next one, leaves that apart',
  (_name, html, within) => {
    const editor = open(`${within('<p>1</p>')}<p>2</p>`)
    const { doc, tr } = editor.view.state
    // The end of the page lies behind its only last sign, "2", and one step back is the start of
    // that line. The selection thus takes in the end of the line before, but no sign of this one.
    const next = Selection.atEnd(doc).from - 1
    editor.view.dispatch(
      tr.setSelection(TextSelection.create(doc, Selection.atStart(doc).from, next)),
    )
    paste(html.replace('<p', '<p data-pm-slice="1 1 []"'), editor)
    expect(editor.getValue()).toBe(`${within('<p>а</p>')}<p>2</p>`)
  },
)

it.each([
  [`<ul>${li('а', 'б')}</ul>`, `<ul>${li('а', 'б')}</ul>`],
  [
    '<table><tr><td>а</td><td>б</td></tr></table>',
    `${cells('<td><p>а</p></td><td><p>б</p></td>')}<p><br></p>`,
  ],
])('%s, pasted over the line or callout above a section, takes its place', (html, pasted) => {
  const callout = '<div class="note-callout"><div class="note-callout-body"><p>1</p></div></div>'
  for (const above of ['<p>1</p>', callout]) {
    const editor = open(`${above}${section('<p>2</p>')}<p>3</p>`)
    const { doc, tr } = editor.view.state
    // For the paragraph "1", whose size is 3, the end is 5: two steps into the section behind it.
    // The section is touched by the selection but none of its words are in it, so it has to stay
    // whole, with its title and its line.
    const [from, to] = [Selection.atStart(doc).from, doc.firstChild!.nodeSize + 2]
    editor.view.dispatch(tr.setSelection(TextSelection.create(doc, from, to)))
    expect(paste(html, editor)).toBe(`${pasted}${section('<p>2</p>')}<p>3</p>`)
  }
})

it('pasted over a line and the columns below it, a text leaves no empty columns, and is taken back at once', () => {
  // The columns are declared further down in this module. They can be read here because a test
  // runs after the module has loaded; in a table given to it.each they would be read too early and
  // throw.
  const page = `<p>1</p>${columns}<p>3</p>`
  const editor = open(page)
  // Read back from the editor instead of taken from the HTML above, because an empty paragraph is
  // written with a break in it. The undo is measured by that form.
  const before = editor.getValue()
  const { doc, tr } = editor.view.state
  editor.view.dispatch(tr.setSelection(TextSelection.create(doc, 1, Selection.atEnd(doc).from - 1)))
  expect(paste('<p data-pm-slice="1 1 []">а</p>', editor)).toBe('<p>а</p><p>3</p>')
  editor.undo()
  expect(editor.getValue()).toBe(before)
})

it('an empty clipboard leaves no empty line, whatever was pasted before', () => {
  const editor = open('<h3>в</h3>')
  // This first paste is there so that something was pasted before. The page is read behind it, and
  // the second paste, which finds neither HTML nor text, has to leave it just so.
  paste('<h2 data-pm-slice="1 1 []">а</h2><p>б</p>', editor)
  const page = editor.getValue()
  editor.view.dispatch(editor.view.state.tr.setSelection(Selection.atStart(editor.view.state.doc)))
  editor.view.dom.dispatchEvent(pasteEvent('text/html', ''))
  expect(editor.getValue()).toBe(page)
})

// A number that does not follow begins a list: after 1 and 2, the 4 starts one at 4, and the next
// 1 another. Ones alone are a single list that counts on. The years behind "*" and "+" stay a text
// with their signs, while the same "+" below a point begins a list under it.
it.each([
  [
    '4. а\n- б\n10. в\n11. г',
    `<ol start="4">${li('а')}</ol><ul>${li('б')}</ul><ol start="10">${li('в', 'г')}</ol>`,
  ],
  [
    '1. а\n2. б\n4. в\n1. г',
    `<ol>${li('а', 'б')}</ol><ol start="4">${li('в')}</ol><ol>${li('г')}</ol>`,
  ],
  ['1. а\n1. б\n1. в', `<ol>${li('а', 'б', 'в')}</ol>`],
  [
    '2) а\n   б) б\n   в) в\n3) г',
    `<ol start="2" data-letters="1)"><li><p>а</p><ol start="2" data-letters="а">${li('б', 'в')}</ol></li>${li('г')}</ol>`,
  ],
  ['* 1812 Рига\n+ 1870 Дерпт', '<p>* 1812 Рига</p><p>+ 1870 Дерпт</p>'],
  ['- а\n  + б\n  + в', `<ul><li><p>а</p><ul>${li('б', 'в')}</ul></li></ul>`],
])('lines of a text keep their numbers and signs: %j', (text, page) => {
  const editor = open()
  editor.view.dom.dispatchEvent(pasteEvent('text/plain', text))
  expect(editor.getValue()).toBe(page)
})

describe('tabs in the text beside the HTML', () => {
  // A tab as Word writes it in HTML: a span with blanks that tells by its style that it stands for
  // a tab. In the plain text beside it the same place has a real tab.
  const tab = "<span style='mso-tab-count:1'>   </span>"
  // A tab in the plain text does not make a table by itself. Behind the mark of a list it belongs
  // to the mark, and where the HTML has a tab of Word it becomes a blank. Only for the
  // preformatted text, which has no other structure, does it part columns.
  it.each([
    [
      'behind marks of lists',
      word('l0 1 1. а', 'l0 1 2. б'),
      '1.\tа\n2.\tб',
      `<ol>${li('а', 'б')}</ol>`,
    ],
    ['within a line', `<b>а</b>${tab}б`, 'а\tб', '<p><strong>а</strong> б</p>'],
    ['between columns', '<pre>а\tб</pre>', 'а\tб', cells('<td><p>а</p></td><td><p>б</p></td>')],
  ])('%s', (_name, html, text, page) => expect(paste(html, open(), text)).toBe(page))
})

describe('looks', () => {
  // The last paragraph of the first case has both sources: its own style centres it against the
  // justify of the sheet, and the bold of the sheet still holds, as nothing of its own speaks
  // against it. A heading keeps neither the bold nor the colour that the sheet gives to all of its
  // kind.
  it.each([
    [
      'of a style sheet count less than those of the element',
      '<style>p.a {text-align:justify; font-weight:bold} h1 {font-weight:bold; color:#2F5496}</style><h1>а</h1><p class=a>б</p><p class=a style="text-align:center">в</p>',
      '<h1>а</h1><p style="text-align: justify"><strong>б</strong></p><p style="text-align: center"><strong>в</strong></p>',
    ],
    [
      'told by attributes',
      '<p align=center>а <font color="#ff0000">б</font></p><p role="heading" aria-level="2">в</p>',
      '<p style="text-align: center">а <span style="color: #ff0000">б</span></p><h2>в</h2>',
    ],
    [
      'but not what marks a name in an answer',
      '<p>а <span data-zelkora-ref="#n_1" style="color: rgb(4, 96, 112)">#n_1</span></p>',
      '<p>а #n_1</p>',
    ],
    [
      'of columns',
      '<table><tr><td align=left>а</td><td align=right>1<br>2</td></tr></table>',
      cells('<td><p>а</p></td><td><p style="text-align: right">1<br>2</p></td>'),
    ],
  ])('%s', (_name, html, page) => expect(paste(html)).toBe(page))

  // The code holds a style element as text within an attribute. Code that looks for style sheets
  // in the pasted HTML must neither cut it out nor apply it, or the block would lose its source.
  it('that a code of this program describes stay in it', () => {
    const code = '<style>td { color: red }</style>'
    const block = `<div class="note-code-block" data-lang="css" data-source="${code}"></div>`
    expect(paste(`<div data-pm-slice="0 0 []">${block}</div>`)).toContain('td { color: red }')
  })
})

describe('what pages have no form for', () => {
  // What can not be kept is written in the nearest form. A fraction gets brackets only around a
  // part of several signs, so s+1 over a squared is "(s+1)/a²". A formula that carries its source
  // is written as that, once, though the HTML also has it drawn. Hidden text is dropped, but a
  // hidden row with words is kept.
  it.each([
    [
      'lists between the items of a list',
      '<ol><li>а</li><ol><li>б</li></ol><li>в</li></ol><ul><ul><li>г</li></ul><li>д</li></ul>',
      `<ol><li><p>а</p><ol>${li('б')}</ol></li>${li('в')}</ol><ul>${li('г', 'д')}</ul>`,
    ],
    [
      'a list that begins a level deeper',
      '<ol><ol><li>а</li></ol><li>б</li></ol>',
      `<ol>${li('а')}</ol><ol>${li('б')}</ol>`,
    ],
    ['a fourth heading', '<h4>а</h4>', '<h3>а</h3>'],
    [
      'headings in lists',
      '<ol><li><h1>а</h1></li></ol><ul><li><h3>б</h3><p>в</p></li></ul>',
      '<h1>а</h1><ul><li><p><strong>б</strong></p><p>в</p></li></ul>',
    ],
    [
      'raised letters',
      'м<sup>2</sup>, H<sub>2</sub>O, 10<span style="font-size:0.6em;vertical-align:super">−6</span>, 1<sup>st</sup>',
      '<p>м², H₂O, 10⁻⁶, 1st</p>',
    ],
    [
      'formulas',
      '<p>а <span class="katex"><math><semantics><mi>x</mi><annotation encoding="application/x-tex">x^2</annotation></semantics></math><span aria-hidden="true">x2</span></span></p>',
      '<p>а x^2</p>',
    ],
    [
      'formulas without their source',
      '<math><mfrac><mrow><mi>s</mi><mo>+</mo><mn>1</mn></mrow><msup><mi>a</mi><mn>2</mn></msup></mfrac><mo>=</mo><munderover><mo>∑</mo><mi>i</mi><mi>k</mi></munderover><mover><mi>x</mi><mo>¯</mo></mover><mtext> при </mtext><mi>k</mi></math>',
      '<p>(s+1)/a²=∑_i^k x̄ при k</p>',
    ],
    [
      'text that is not seen',
      'а<span style="display:none">. 2</span><table><tr style="display:none"><td>б</td></tr><tr style="display:none"><td></td></tr></table>',
      `<p>а</p>${cells('<td><p>б</p></td>')}`,
    ],
    [
      'words that only their places part',
      '<ul><li style="display: flex"><span>Мука</span><span>250 г</span></li><li><span style="display: block">Соль</span>2 г</li></ul>',
      '<ul><li><p>Мука 250 г</p></li><li><p>Соль 2 г</p></li></ul>',
    ],
    [
      'breaks between blocks and at the ends of lines',
      '<b style="font-weight:normal"><p>а<br></p><br><p> <br>\n</p><p>б</p>в<br><p>г</p></b><br class="Apple-interchange-newline">',
      '<p>а</p><p><br></p><p><br></p><p>б</p><p>в</p><p>г</p>',
    ],
  ])('%s', (_name, html, page) => expect(paste(html)).toBe(page))
})

it('fields come with what was chosen in them since', () => {
  // The HTML has the fields as they were first sent: the values 6 and 7, and no option marked as
  // chosen. The plain text has what was on the screen: 4, 12 and 14, and those must win. The first
  // line repeats the word of the second without a field, so the text can not be matched by its
  // first "Порций" alone.
  const html =
    '<p>Порций</p><p>Порций <select><option>2</option><option>4</option></select></p><p>Масло <input value="6"> г</p><p>Соль <input value="7"> г</p>'
  const text = 'Порций\n\nПорций \n4\n\nМасло \n12\n г\n\nСоль \n14\n г'
  const { view } = open()
  // The view is given the event directly, so its own handlers run as for a real paste, with the
  // HTML and the plain text both to be read from the clipboard.
  view.dispatchEvent(pasteEvent('text/html', html, text))
  expect(session?.getValue()).toBe('<p>Порций</p><p>Порций 4</p><p>Масло 12 г</p><p>Соль 14 г</p>')
})

describe('a picture', () => {
  const image = '<img src="zelkora-attachment://n/a.png" data-attachment-id="a">'
  // Pictures stand in a figure of their own, as a block, so a line with a picture in its middle
  // becomes two lines with the figure between them. In an item the text comes first, even where
  // the picture stood before it.
  const figure = `<figure class="note-img-figure">${image}</figure>`
  it.each([
    ['parts a line', `<p>а ${image} б</p>`, `<p>а</p>${figure}<p>б</p>`],
    ['leaves no line', `<p>а</p><p><a href="/">${image}</a></p>`, `<p>а</p>${figure}`],
    ['leaves a heading one', `<p>а</p><h2>${image}<br>б</h2>`, `<p>а</p>${figure}<h2>б</h2>`],
    [
      'stands below the text of its item',
      `<ul><li>${image} а <b>б</b></li><li><p>${image}в</p></li></ul><p>г</p>`,
      `<ul><li><p>а <strong>б</strong></p>${figure}</li><li><p>в</p>${figure}</li></ul><p>г</p>`,
    ],
    [
      'that can not come leaves none',
      '<p>а</p><p><img src="cid:1"></p><p>б</p>',
      '<p>а</p><p>б</p>',
    ],
  ])('%s', (_name, html, page) =>
    expect(paste(html).replace(/(<\/figure>)<p><br><\/p>$/, '$1')).toBe(page),
  )
})

/**
 * The brackets mark what openAt selects. Here they enclose all the words of the heading, so it
 * counts as a whole line; in the next one they leave out "а", so "б" is just a word.
 */
const heading = '<h2>[б]</h2>'
const part = '<h2>а [<em>б</em>]</h2>'
const ticked = tasks('x [б]', 'в')
const chapter = '<h2>б</h2><p>г</p>'
const link = '<a href="zelkora://p_1/note/plan" class="zelkora-item-link">б</a>'
// Words from within a line take the form of the line they come into. A whole line keeps its kind
// in an empty line, but joins the words where there are some, and in a list it becomes a point or
// task. The tick goes by the same rule: it comes along into an empty task, while a task with words
// keeps its own state when they are replaced.
it.each([
  ['a word of a heading into an empty line', part, '<p>[]</p>', '<p><em>б</em></p>'],
  ['a word of a heading into an empty one', part, '<h1>[]</h1>', '<h1><em>б</em></h1>'],
  ['a word of a point into an empty line', `<ul>${li('а [б]')}</ul>`, '<p>[]</p>', '<p>б</p>'],
  ['a word of a ticked task into an empty one', tasks('x а [б]'), tasks('[]'), tasks('б')],
  ['words that lead to a page', tasks(`а [${link}]`), '<p>[]в</p>', `<p>${link}в</p>`],
  ['a heading into an empty line', heading, '<p>[]</p>', '<h2>б</h2>'],
  ['a heading in front of words', heading, '<p>[]в</p>', '<p>бв</p>'],
  [
    'a heading into an empty point',
    heading,
    `<ul>${li('[]', 'в')}</ul>`,
    `<ul>${li('б', 'в')}</ul>`,
  ],
  ['a heading into an empty task', heading, tasks('[]', 'в'), tasks('б', 'в')],
  ['a task into an empty one', ticked, tasks('а', '[]'), tasks('а', 'x б')],
  ['a task over the words of another one', ticked, tasks('а', '[в]'), tasks('а', 'б')],
  ['a text with its end among tasks', '<p>[б</p><p>]</p>', tasks('а[]', 'в'), tasks('а', 'б', 'в')],
  [
    'a heading over a point that has others below it',
    '<h2>[а</h2><p>]б</p>',
    `<ul><li><p>[1</p><ul>${li(']2', '3')}</ul></li></ul>`,
    `<h2>а</h2><ul>${li('2', '3')}</ul>`,
  ],
  [
    'a heading with its end over an empty step',
    '<h2>[а</h2><p>]б</p>',
    `<ol>${li('1', '[]', '2')}</ol>`,
    `<ol>${li('1')}</ol><h2>а</h2><ol start="2">${li('2')}</ol>`,
  ],
  [
    'a heading along with a line of a section',
    '<p>[а</p><h2>б]</h2>',
    section('<p>1</p><p>[]</p>'),
    `${section('<p>1</p>')}<p>а</p><h2>б</h2>`,
  ],
  ['a page of one line among words', '<p>б</p>', '<p>а[]в</p>', '<p>абв</p>'],
  ['a page of several in a task', chapter, tasks('а[]в'), tasks('а') + chapter + tasks('в')],
])('words take on the form of their new place, and a line keeps its own: %s', (...all) => {
  const [, copied, place, after] = all
  const { view } = openAt(copied)
  // The HTML and text are those that the editor itself would put on the clipboard. They are taken
  // before the second page is opened, as that destroys this editor.
  const { dom, text } = view.serializeForClipboard(view.state.selection.content())
  expect(paste(dom.innerHTML, openAt(place), text)).toBe(after)
})

const row = (...lines: string[][]) =>
  cells(...lines.map(texts => texts.map(text => `<td>${text}</td>`).join('')))
/**
 * The selection runs to the start of the next line, so the line is copied with its end. In the
 * next constant it stops behind the last word, so that two lines are copied and the second has no
 * end. The task below is made like the first.
 */
const line = '<p>[а</p><p>]б</p>'
const lines = '<p>[а</p><p>б]</p>'
const task = tasks('x [а', ']б')
const above = (text: string, below: string) => `<li><p>${text}</p><ul>${li(below)}</ul></li>`
const sheet = '<table><tr><td>а</td></tr></table>'
// The number says how often the same content is pasted in a row, without moving the caret in
// between. A line pasted three times must give three lines, so each paste has to leave the caret
// where the next can follow. Words pasted three times give "1ббб2", all in one line.
it.each([
  ['a line', line, 3, '<p>1</p><p>[]</p><p>2</p>', '<p>1</p><p>а</p><p>а</p><p>а</p><p>2</p>'],
  [
    'a line behind words',
    line,
    3,
    '<p>1[]</p><p>2</p>',
    '<p>1</p><p>а</p><p>а</p><p>а</p><p>2</p>',
  ],
  ['a line before words', line, 1, '<h2>[]1</h2>', '<p>а</p><h2>1</h2>'],
  ['a task', task, 3, tasks('1', '[]'), tasks('1', 'x а', 'x а', 'x а')],
  [
    'a point with an empty one below it',
    `<ul>${above('[а', '')}${li(']б')}</ul>`,
    2,
    `<ul>${li('1[]')}</ul>`,
    `<ul>${li('1')}${above('а', '<br>')}${above('а', '<br>')}</ul>`,
  ],
  [
    'words from a point below another one',
    `<ul>${above('1', '[а')}${li('б] в')}</ul>`,
    1,
    `<ul>${li('2[]')}</ul>`,
    `<ul>${li('2а', 'б')}</ul>`,
  ],
  ['a task, in a cell', task, 3, row([tasks('[]')]), row([tasks('x а', 'x а', 'x а')])],
  [
    'lines, in a cell',
    lines,
    1,
    row(['<p>[]</p>'], ['<p>1</p>']),
    row([`<p>а</p><p>б</p>`], ['<p>1</p>']),
  ],
  [
    'lines among points',
    lines,
    1,
    `<ul>${li('1[]', '2')}</ul>`,
    `<ul>${li('1', 'а', 'б', '2')}</ul>`,
  ],
  [
    'a point with one below it',
    `<ul><li><p>[а</p><ul>${li('б')}</ul></li>${li(']')}</ul>`,
    3,
    `<ul>${li('1[]', '2')}</ul>`,
    `<ul>${li('1')}${`<li><p>а</p><ul>${li('б')}</ul></li>`.repeat(3)}${li('2')}</ul>`,
  ],
  [
    'the last task below a point',
    `<ul><li><p>1</p>${tasks('2', 'x [а')}</li>${li(']3')}</ul>`,
    1,
    `<ul>${li('1[]', '2')}</ul>`,
    `<ul><li><p>1</p>${tasks('x а')}</li>${li('2')}</ul>`,
  ],
  [
    'points and tasks below another one, and the next point',
    `<ol><li><p>1</p><ol>${li('[а', 'б')}</ol>${tasks('в')}</li>${li('г]')}</ol>`,
    1,
    '<p>[]</p><p>2</p>',
    `<ol><li><p><br></p><ol>${li('а', 'б')}</ol>${tasks('в')}</li>${li('г')}</ol><p>2</p>`,
  ],
  [
    'words of a point below another one, and the next point',
    `<ol><li><p>1</p><ul>${li('2[а')}</ul></li>${li('б]')}</ol>`,
    1,
    `<ul>${li('1[]', '2')}</ul>`,
    `<ul>${li('1а', 'б', '2')}</ul>`,
  ],
  [
    'points that end with an empty one',
    `<ul>${li('[а')}${above('б', '')}</ul><p>]1</p>`,
    2,
    '<p>[]</p><p>2</p>',
    `<ul>${`${li('а')}${above('б', '<br>')}`.repeat(2)}</ul><p>2</p>`,
  ],
  [
    'points in a section',
    `<ul>${li('[а', 'б]')}</ul>`,
    1,
    section('<p>1[]2</p>'),
    `${section('<p>12</p>')}<ul>${li('а', 'б')}</ul>`,
  ],
  [
    'a text with a line across in it, in an empty step',
    '<p>а</p><hr><p>б</p>',
    1,
    `<ol>${li('1', '[]', '2')}</ol>`,
    `<ol>${li('1')}<li><p>а</p><hr><p>б</p></li>${li('2')}</ol>`,
  ],
  [
    'a line across, before the words of a step',
    '<hr>',
    1,
    `<ol>${li('1', '[]2')}</ol>`,
    `<ol><li><p>1</p><hr><p><br></p></li>${li('2')}</ol>`,
  ],
  [
    'points of two kinds, above those of the second one',
    `<ul>${li('[а')}</ul><ol>${li('б]')}</ol>`,
    1,
    `<ul>${li('1', '[]')}</ul><ol>${li('2')}</ol>`,
    `<ul>${li('1', 'а')}</ul><ol>${li('б', '2')}</ol>`,
  ],
  [
    'points and the text below them, in the last step',
    `<ol>${li('[а', 'б')}</ol><p>в]</p>`,
    1,
    `<ol>${li('1', '[]')}</ol><p>2</p>`,
    `<ol>${li('1', 'а', 'б')}</ol><p>в</p><p>2</p>`,
  ],
  [
    'words of a step and of the text below it, in those of the last step',
    `<ol>${li('1 [а')}</ol><p>б] 2</p>`,
    1,
    `<ol>${li('1', '2[]3')}</ol>`,
    `<ol>${li('1', '2а')}</ol><p>б3</p>`,
  ],
  [
    'an empty line among steps',
    '<p>[</p><p>]</p>',
    1,
    `<ol>${li('1[]', '2')}</ol>`,
    `<ol>${li('1', '<br>', '2')}</ol>`,
  ],
  ['an empty line among tasks', '<p>[</p><p>]</p>', 1, tasks('1[]', '2'), tasks('1', '', '2')],
  [
    'a line below the words of a step',
    `<ol><li><p>1</p><p>[а]</p></li></ol>`,
    1,
    `<ol><li><p>2</p><p>[]</p></li>${li('3')}</ol>`,
    `<ol><li><p>2</p><p>а</p></li>${li('3')}</ol>`,
  ],
  [
    'a step, behind the words of one with a line across',
    `<ol>${li('[а', ']б')}</ol>`,
    1,
    `<ol><li><p>1[]</p><hr></li>${li('2')}</ol>`,
    `<ol><li><p>1</p><hr></li>${li('а', '2')}</ol>`,
  ],
  [
    'a step that ends with a line across',
    '<ol><li><p>а</p><hr></li></ol>',
    2,
    `<ol>${li('1[]', '2')}</ol>`,
    `<ol>${li('1')}${'<li><p>а</p><hr><p><br></p></li>'.repeat(2)}${li('2')}</ol>`,
  ],
  ['words', '<h2>а [б]</h2>', 3, '<p>1[]2</p>', '<p>1ббб2</p>'],
  ['a cell of a spreadsheet', sheet, 1, '<p>1[]2</p>', '<p>1а2</p>'],
  ['a line of a terminal', 'а\n', 1, '<p>1[]2</p>', '<p>1а2</p>'],
])('words join words, and whole lines none: %s', (_name, copied, times, place, after) => {
  // Content with a bracket was selected in a page of this editor and comes by its clipboard. Other
  // content is foreign: HTML if it begins with a tag, else plain text. For that an empty page is
  // opened, and what it gives is not used.
  const isOurs = copied.includes('[')
  const { view } = openAt(isOurs ? copied : '<p></p>')
  const { dom, text } = view.serializeForClipboard(view.state.selection.content())
  const editor = openAt(place)
  const before = editor.getValue()
  for (let time = 0; time < times; time++) {
    if (isOurs) paste(dom.innerHTML, editor, text)
    else if (copied.startsWith('<')) paste(copied, editor)
    else editor.view.dom.dispatchEvent(pasteEvent('text/plain', copied))
  }
  expect(editor.getValue().replace(/(<\/table>)<p><br><\/p>$/, '$1')).toBe(after)
  // As many undos as there were pastes must lead back to the start. Pastes in quick succession may
  // therefore not be joined into one step, and none may take two.
  for (let time = 0; time < times; time++) editor.undo()
  expect(editor.getValue()).toBe(before)
})

it('words stay in each of the selected cells that they were pasted into when one types on', () => {
  const { view } = open(row(['<p>1</p>', '<p>2</p>']))
  const { doc, tr } = view.state
  // The cells begin at 2 and 7: the first holds a paragraph of one sign, which makes it 5 long.
  // Typing replaces what is selected, so if the cells were still selected after the paste, the "!"
  // would wipe out the words. It may go into the last cell only.
  view.dispatch(tr.setSelection(CellSelection.create(doc, 2, 7)))
  paste('<p data-pm-slice="1 1 []">а</p>', session)
  view.dispatch(view.state.tr.insertText('!'))
  expect(session?.getValue()).toContain(row(['<p>а</p>', '<p>а!</p>']))
})

it('one goes on behind a line that was pasted above the picture that ends a page', () => {
  const picture = '<figure class="note-img-figure"><img src="https://a.b/1.png"></figure>'
  const editor = open(`<p></p>${picture}`)
  // The slice is closed at its start and open by one level at its end. The sign typed behind it
  // must land in the new line and not replace the picture or make a line below it, which reading
  // the first child of the page proves.
  paste('<p data-pm-slice="0 1 []">а</p>', editor)
  editor.view.dispatch(editor.view.state.tr.insertText('!'))
  expect(editor.view.state.doc.firstChild?.textContent).toBe('а!')
})

it('an empty line pasted into an empty one leaves the caret there', () => {
  const editor = openAt('<p>1</p><p>[]</p><p>2</p>')
  // An element outside the document can not have the focus or hold the selection of the browser,
  // so it is attached first. The caret is then read from the browser's own selection, not from the
  // state of the editor: it must be in the second paragraph.
  document.body.append(editor.view.dom)
  editor.view.focus()
  paste('<p data-pm-slice="0 1 []"></p>', editor)
  expect(getSelection()?.focusNode).toBe(editor.view.dom.children[1])
})

it('the bar stands above the point that another one is dropped above', () => {
  const { view } = openAt(`<ul>${li('1', '2', '[3', ']4')}</ul>`)
  const { slice } = view.serializeForClipboard(view.state.selection.content())
  view.dragging = { slice, move: true }
  // No layout exists in jsdom, so the place under the pointer is given by hand. Each of these
  // points is 5 long: the first begins at 1 and the second at 6, whose word stands at 8.
  view.posAtCoords = () => ({ pos: 8, inside: -1 })
  // The 0 is there for a plugin view without such a method. It would then point before the whole
  // list, whose text is "1234", and the test would fail.
  const bar = { computeTarget: (_event: Event) => 0, ...dropBarPlugin().spec.view?.(view) }
  expect(
    view.state.doc.resolve(bar.computeTarget(new Event('dragover'))).nodeAfter?.textContent,
  ).toBe('2')
})

it('a task that is copied with its end is its words in plain text', () => {
  // The selection reaches to the start of the second task, and yet the plain text has neither a
  // line break at its end nor a sign for the box.
  const { view } = openAt(tasks('[молоко', ']хлеб'))
  expect(view.serializeForClipboard(view.state.selection.content()).text).toBe('молоко')
})

// With what is between the brackets selected, or all of it.
function openAt(page: string): EditorSession {
  const editor = open(page)
  const { view } = editor
  // The opening bracket is found and deleted before the closing one is looked for, so the second
  // position is right without a correction. In "1[]2" both give 2, which is a caret. A result of 0
  // means that the sign is missing, since text within a block stands at 1 or later.
  const ends = ['[', ']'].map(sign => {
    let at = 0
    view.state.doc.descendants(({ text }, pos) => {
      if (text?.includes(sign)) at = pos + text.indexOf(sign)
    })
    if (at > 0) view.dispatch(view.state.tr.delete(at, at + 1))
    return at
  })
  const { doc, tr } = view.state
  // Without an opening bracket the whole page is selected, from before its first block to behind
  // its last. This makes a slice that is closed at both ends, unlike a selection of text.
  const [start = 0, end = 0] = ends
  view.dispatch(
    tr.setSelection(start ? TextSelection.create(doc, start, end) : new AllSelection(doc)),
  )
  return editor
}

// Points, paragraphs and breaks all count as ends of lines, and empty lines between them make no
// empty entry. The last case, a lone word, fills the empty entry and adds none.
it.each([
  ['<ul><li>б</li><li>в</li></ul>', ['а', 'б', 'в', 'г']],
  ['<p>б</p><p></p><p>в</p>', ['а', 'б', 'в', 'г']],
  ['<p>б<br><br><b>в</b></p>', ['а', 'б', 'в', 'г']],
  ['б', ['а', 'б', 'г']],
])('each line of %s becomes an entry of the checklist where it is pasted', (html, entries) => {
  const task = (text: string) => `<li data-done="false"><span>${text}</span></li>`
  const editor = open(`<ul class="note-checklist">${task('а')}${task('')}${task('г')}</ul>`)
  const { doc, tr } = editor.view.state
  // The first entry takes up 1 to 4, so 5 is the caret in the empty second one.
  editor.view.dispatch(tr.setSelection(TextSelection.create(doc, 5)))
  paste(html, editor)
  const [list] = editor.view.state.doc.content.content
  expect(list?.children.map(({ textContent }) => textContent)).toEqual(entries)
  editor.view.dispatch(editor.view.state.tr.insertText('!'))
  // The text of the page has no borders between entries, so "абв!г" says that the typed sign fell
  // between the last pasted word and the entry behind it. The list was read before the typing and
  // still has the old words.
  expect(list && editor.view.state.doc.textContent).toBe(entries.join('').replace('г', '!г'))
})

describe('a table that was copied alone', () => {
  it('is written on in its last cell when it came into another one', () => {
    const editor = open('<table><tr><td>1</td><td>2</td></tr></table>')
    const { doc, tr } = editor.view.state
    // Position 5 is behind the "1" in the first cell. The pasted table is laid over the cells from
    // there on, so both old values go, and the caret ends in the second cell, where the typing
    // goes on.
    editor.view.dispatch(tr.setSelection(TextSelection.create(doc, 5)))
    paste('<table><tr><td>а</td><td>б</td></tr></table>', editor)
    editor.view.dispatch(editor.view.state.tr.insertText('в'))
    expect(editor.view.state.doc.textContent).toBe('абв')
  })

  it('changes nothing where it has no cells', () => {
    const editor = open('<table><tr><td>1</td><td>2</td></tr></table>')
    const { doc, tr } = editor.view.state
    editor.view.dispatch(tr.setSelection(TextSelection.create(doc, 5)))
    const before = editor.getValue()
    // The only row is hidden and has no words, so nothing of the table is left to write. The cells
    // it was pasted into must keep their values then and not be emptied.
    expect(paste('<table><tr style="display:none"><td></td></tr></table>', editor)).toBe(before)
  })

  // Two cells show the same "1.250", but the value beside them differs: for 1250 the dot parts
  // thousands and is written as a blank, for 1.25 it is a decimal point and stays. A short row
  // gets its missing cells at the end, so the columns of the cells it has do not move.
  it.each([
    [
      'keeps links, lists and lines',
      '<table><tr><td><a href="https://example.org/">а</a></td><td><b>б</b><br>в</td><td><ul><li>г</li></ul></td></tr></table>',
      cells(
        `<td><p><a href="https://example.org/">а</a></p></td><td><p><strong>б</strong><br>в</p></td><td><ul>${li('г')}</ul></td>`,
      ),
    ],
    [
      'keeps merged cells, and fills short rows at their ends',
      '<table><tr><td>а</td></tr><tr><td rowspan=2>б</td><td>в</td></tr><tr><td>1&nbsp;200&nbsp;</td></tr></table>',
      cells(
        '<td><p>а</p></td><td><p><br></p></td>',
        '<td rowspan="2"><p>б</p></td><td><p>в</p></td>',
        '<td><p>1 200</p></td>',
      ),
    ],
    [
      'has plain cells below its pictures',
      `<table><tr><td><span style='mso-ignore:vglayout2'><table><tr><td>а</td></tr></table></span></td><td>б</td></tr></table>`,
      cells('<td><p>а</p></td><td><p>б</p></td>'),
    ],
    [
      'keeps its thousands, which could be measures',
      '<table><tr><td sdval="1250">1.250</td><td sdval="1.25">1.250</td><td data-sheets-value="{&quot;1&quot;:3,&quot;3&quot;:1250000}">$1,250,000</td></tr></table>',
      cells('<td><p>1 250</p></td><td><p>1.250</p></td><td><p>$1 250 000</p></td>'),
    ],
    [
      'leaves white paper behind',
      '<table><tr><td style="background:#fff">а</td><td bgcolor=yellow>б</td></tr></table>',
      cells('<td><p>а</p></td><td style="background-color: yellow"><p>б</p></td>'),
    ],
  ])('%s', (_name, html, page) => expect(paste(html)).toBe(page))

  it('keeps the widths of its columns where it is wider than the page', () => {
    // In jsdom every element has a client width of 0, so a page of 700 is pretended. The columns
    // need 300 + 500 = 800, which is more, and so their widths are kept. The merged cell bears the
    // widths of both columns.
    vi.spyOn(Element.prototype, 'clientWidth', 'get').mockReturnValue(700)
    const wide = '<col width=300><col width=500><tr><td colspan=2>а</td></tr>'
    expect(paste(`<table>${wide}<tr><td>б</td><td>в</td></tr></table>`)).toBe(
      cells(
        '<td colspan="2" data-colwidth="300,500"><p>а</p></td>',
        '<td data-colwidth="300"><p>б</p></td><td data-colwidth="500"><p>в</p></td>',
      ),
    )
  })

  it('has merged cells only where the editor can bear them', () => {
    // Each repeat gives two rows, the second one short of the cell that reaches down into it. With
    // 250 repeats, 500 rows, cells stay merged; with 251, 502 rows, they are parted. Each pair of
    // rows then has 2 by 2 cells, which makes 251 * 4.
    const rows = '<tr><td>а</td><td rowspan=2>б</td></tr><tr><td>в</td></tr>'
    expect(paste(`<table>${rows.repeat(250)}</table>`)).toContain('rowspan')
    const long = paste(`<table>${rows.repeat(251)}</table>`)
    expect(long).not.toContain('rowspan')
    expect(long.match(/<td>/g)).toHaveLength(251 * 4)
  })

  // The table around it grows from one cell to two by two. The merged cell is parted on the way:
  // its text stays in the upper half, and the lower one becomes an empty cell, so no row is short.
  it('comes into another one whatever is merged in it', () => {
    const editor = open('<table><tr><td>1</td></tr></table>')
    const merged = '<table><tr><td>а</td><td rowspan=2>б</td></tr><tr><td>в</td></tr></table>'
    expect(paste(merged, editor)).toBe(
      cells('<td><p>а</p></td><td><p>б</p></td>', '<td><p>в</p></td><td><p><br></p></td>'),
    )
  })

  it('is written over selected cells with its links', () => {
    const editor = open('<table><tr><td>1</td><td>2</td></tr><tr><td>3</td><td>4</td></tr></table>')
    const { state, dispatch } = editor.view
    // Both cells of the first row are selected, while the clipboard has one column of two rows.
    // The size of the clipboard counts: it is written downwards from the first selected cell, and
    // 2 stays although it was selected, while 3 is replaced although it was not.
    dispatch(state.tr.setSelection(CellSelection.create(state.doc, 2, 7)))
    const link = '<a href="https://example.org/">а</a>'
    expect(paste(`<table><tr><td>${link}</td></tr><tr><td>б</td></tr></table>`, editor)).toBe(
      cells(`<td><p>${link}</p></td><td><p>2</p></td>`, '<td><p>б</p></td><td><p>4</p></td>'),
    )
  })
})

// A line end at the close of the text is no further value, but an empty line between others is
// one, and it clears its cell. In the second text the tabs part columns, so the cells beside the
// selected ones are filled, too. In the third each line begins with a tab, which is then an indent
// and stays in the value.
it.each([
  ['a column with an empty line', '1\r\n\r\n3\r\n', ['1б', 'г', '3е']],
  ['rows that begin with an empty cell', '1\t2\n\t4\n\t\n', ['12', '4', '']],
  ['an indented text', '\t1\n\t3', ['\t1б', '\t3г', 'де']],
])('each value of a text goes into its own cell: %s', (_name, text, rows) => {
  const { view } = open('<table><tr><td>а<td>б</tr><tr><td>в<td>г</tr><tr><td>д<td>е</tr></table>')
  const { doc, tr } = view.state
  // Position 2 is before the first cell, so this selects the whole first column.
  view.dispatch(tr.setSelection(CellSelection.colSelection(doc.resolve(2))))
  view.dom.dispatchEvent(pasteEvent('text/plain', text))
  expect(view.state.doc.firstChild?.children.map(row => row.textContent)).toEqual(rows)
})

it('a word copied out of a cell stays a word', () => {
  const { view } = open(cells('<td><p>300 мл</p></td>'))
  // The text of the cell begins at 4, behind table, row, cell and paragraph. Its six signs end at
  // 10, and the last two, "мл", are at 8 to 10. The copied slice remembers the table around it,
  // but pasted into a line it may bring no table along.
  const word = TextSelection.create(view.state.doc, 8, 10).content()
  const { innerHTML } = view.serializeForClipboard(word).dom
  expect(paste(innerHTML, open('<p>/сутки</p>'))).toBe('<p>мл/сутки</p>')
})

it('an empty line at the end of a copied cell comes along', () => {
  const table = cells('<td><p>а<br></p></td><td><p><br></p></td>')
  // The attribute marks the table as copied from a page. In foreign HTML a break at the end of a
  // line is dropped, but here it is an empty line that someone wrote, and it has to come back
  // unchanged.
  expect(paste(table.replace('<table', '<table data-pm-slice="0 0 []"'))).toBe(table)
})

it('loses no word of foreign HTML, and doubles none', () => {
  // Each form holds one to three signs "#", which stand for a further form or, in the end, for a
  // word. The sign "√" is a short way to write a box. The lines of Word are mapped by an arrow
  // function, because word() takes each argument as a line and would take the index for one, too.
  const forms = [
    ...['<p>#</p>', '#<br>#', '<h4>#</h4>', '<b style="font-weight:400">#</b>', '<div>#</div>#'],
    ...['<ul><li>#</li>#</ul>', '<ol><ol><li>#</li></ol>#<li value="4">#</li></ol>'],
    '<ul><ul><li>#</li>#</ul>#</ul>',
    '<table><tr><td rowspan="2">#</td></tr><tr><td>#</td><td colspan="2">#</td></tr></table>',
    ...['<p>#<img data-attachment-id="a">#</p>', '<p><img>#</p>', '#&nbsp;<sup>#</sup>', '<br>#'],
    ...['<p>√#</p>', '<div>√#<br>√#</div>', '<ul><li>√#<ul><li>√#</li></ul></li></ul>', '√#'].map(
      form => form.replaceAll('√', '<input type="checkbox">'),
    ),
    ...['l0 1 1. #', 'l0 2 · #', 'l1 1 а) #', 'l1 3 5. #'].map(line => word(line)),
  ]
  for (let seed = 1; seed <= 60; seed++) {
    const random = randomOf(seed)
    let html = '####'
    // Four signs are replaced in four rounds, each sign by a form of its own. As a form has one to
    // three of them, a page ends up with 4 to 324 words, nested four forms deep. The seed is in
    // the message of a failure, so that the page can be made again.
    for (let depth = 0; depth < 4; depth++) {
      html = html.replace(/#/g, () => forms[Math.floor(random() * forms.length)] ?? '')
    }
    let count = 0
    // The words are numbered as they stand in the HTML and have blanks around them, so that two
    // never grow together. Comparing the numbers in a row finds lost and doubled words, and also
    // words that changed places.
    const page = paste(html.replace(/#/g, () => ` w${count++} `))
    const words = page.match(/\bw\d+/g)
    expect(words, `seed ${seed}`).toEqual(Array.from({ length: count }, (_, at) => `w${at}`))
  }
})

it('an address pasted over lines that are selected up to the next one links them all', () => {
  const { view } = open('<p>1</p><p>2</p><p>3</p><p>4</p>')
  // Each line is 3 long, so the fourth begins at 9 and its text at 10. The selection touches that
  // line without holding a sign of it, and so it gets no link.
  view.dispatch(view.state.tr.setSelection(TextSelection.create(view.state.doc, 1, 10)))
  view.pasteText('https://example.org', pasteEvent('text/plain', 'https://example.org'))
  expect(session?.getValue()).toMatch(/<a [^>]*>1<.*<a [^>]*>2<.*<a [^>]*>3<.*<p>4</)
})

it('words that an address was pasted over stay when one types on', () => {
  const { view } = open('<p>см. отчёт</p>')
  // The word "отчёт" has five signs and stands at 5 to 10, behind "см." and a blank. It becomes
  // the text of the link. The selection has to close behind it, as the typed words would replace
  // it otherwise, and they stand outside the link.
  view.dispatch(view.state.tr.setSelection(TextSelection.create(view.state.doc, 5, 10)))
  view.pasteText('https://example.org', pasteEvent('text/plain', 'https://example.org'))
  view.dispatch(view.state.tr.insertText(' за май'))
  expect(session?.getValue()).toMatch(/см\. <a [^>]*>отчёт<\/a> за май/)
})

// None of these ends offers a line with words to go on in: an empty paragraph, a block of code, a
// line across. The caret must still stay within the cell, below what came, and not move on to the
// next one.
it.each([
  ['a whole page with its last, empty line', '<p><br></p>'],
  ['a text that ends with code', '<div class="note-code-block" data-source="a"></div>'],
  ['a text that ends with a line across', '<hr>'],
])('one goes on in the cell that %s was pasted into', (_name, end) => {
  const editor = open(cells('<td><p>1</p></td><td><p>2</p></td>'))
  const { doc, tr } = editor.view.state
  editor.view.dispatch(tr.setSelection(TextSelection.create(doc, 5)))
  paste(`<h1 data-pm-slice="0 0 []">раз</h1>${end}`, editor)
  editor.view.dispatch(editor.view.state.tr.insertText('дальше'))
  const [cell, next] = editor.view.state.doc.firstChild?.firstChild?.children ?? []
  expect([cell?.textContent, next?.textContent]).toEqual(['1раздальше', '2'])
})

it('one goes on behind lines that were pasted between words, and not behind these', () => {
  const editor = openAt(row(['<p>1[]2</p>'], ['<p>3</p>']))
  // The slice is open by one level at its start, for the paragraph, and by three at its end, for
  // list, point and paragraph. The "2" behind the caret therefore joins the last point, and the
  // typed sign must fall between "б" and it.
  paste(`<p data-pm-slice="1 3 []">а</p><ul>${li('б')}</ul>`, editor)
  editor.view.dispatch(editor.view.state.tr.insertText('!'))
  expect(editor.getValue()).toContain('<p>б!2</p>')
})

it('one goes on in a list that comes below a callout, and not in the cell behind it', () => {
  const hint = '<div class="note-callout"><div class="note-callout-body"><p>1</p></div></div>'
  const editor = open(hint + cells('<td><p>2</p></td>'))
  editor.view.dispatch(editor.view.state.tr.setSelection(Selection.atStart(editor.view.state.doc)))
  // The lines were copied with their end, which leaves an empty point as the last one. The typed
  // word must go on behind "б", the last point with words, although a cell follows where a caret
  // could stand as well.
  const lines = `<ul data-pm-slice="3 3 []"><li><p>а</p><ul>${li('б')}</ul></li><li><p></p></li></ul>`
  paste(lines, editor)
  editor.view.dispatch(editor.view.state.tr.insertText('дальше'))
  expect(editor.getValue()).toContain('бдальше')
})

/**
 * The first column is empty, to be pasted into, and the second has a text. The test of the
 * selection that runs over columns uses them, too.
 */
const columns =
  '<div class="note-layout"><div class="note-layout-row"><div class="note-layout-col"><p></p></div><div class="note-layout-col"><p>2</p></div></div></div>'
it.each([
  ['a table into an empty page', '', '<p></p>', 1],
  ['a table into a column', '', columns, 4],
  ['a text and its table into an empty page', '<p>план</p>', '<p></p>', 1],
])('one goes on below %s', (_name, above, html, caret) => {
  const editor = open(html)
  const { doc, tr } = editor.view.state
  editor.view.dispatch(tr.setSelection(TextSelection.create(doc, caret)))
  const table = cells('<td><p>а</p></td><td><p>б</p></td>')
  paste(above + table, editor)
  editor.view.dispatch(editor.view.state.tr.insertText('дальше'))
  // The table is followed by a paragraph that was not in the clipboard. It is made so that there
  // is a place to go on below the table, and the typed word proves that the caret is in it.
  expect(editor.getValue()).toContain(`${above}${table}<p>дальше</p>`)
})

// Behind the last letter of "хлеб" the caret is at 6, and in an empty first task at 2. The table
// parts the checklist in both cases, and neither half may begin or end with a task that only the
// parting made.
it.each([
  ['behind a task', 'хлеб', 6],
  ['over an empty task', '', 2],
])('a table pasted %s leaves no empty one', (_name, text, caret) => {
  const task = (words: string) => `<li data-done="false"><span>${words}</span></li>`
  const editor = open(`<ul class="note-checklist">${task(text)}${task('соль')}</ul>`)
  const { doc, tr } = editor.view.state
  editor.view.dispatch(tr.setSelection(TextSelection.create(doc, caret)))
  paste(cells('<td><p>а</p></td><td><p>б</p></td>'), editor)
  const { content } = editor.view.state.doc
  // The table may leave two checklists, one above and one below it, so the tasks of all are
  // gathered. An empty task that was pasted over is gone, which is why empty texts are filtered
  // out of what is expected.
  const tasks = content.content.filter(({ type }) => type.name === 'checklist')
  expect(tasks.flatMap(list => list.children.map(({ textContent }) => textContent))).toEqual(
    [text, 'соль'].filter(Boolean),
  )
})

it.each([
  ['list', 'ul', '<li><p>хлеб</p></li>'],
  ['quote', 'blockquote', '<p>хлеб</p>'],
])('one goes on in the %s that ends a copied page', (_name, tag, end) => {
  const editor = open()
  // The slice is closed at both ends, as for a whole page, so its last words lie deeper than its
  // open depth tells. The caret has to find its way into the last block, however deep the text is
  // in there.
  paste(`<p data-pm-slice="0 0 []">план</p><${tag}>${end}</${tag}>`, editor)
  editor.view.dispatch(editor.view.state.tr.insertText(' и соль'))
  expect(editor.getValue()).toContain('хлеб и соль')
})

it('lines pasted into an empty cell leave the picture below it', () => {
  const picture = '<figure class="note-img-figure"><img src="data:image/png;base64,AA=="></figure>'
  const { view } = open(cells('<td><p></p></td>', `<td>${picture}</td>`))
  // The caret is in the empty cell of the first row, and the cell with the picture is right below.
  // Two lines could fill two cells downwards, which would wipe out the picture; they have to stay
  // together in the one cell.
  view.dispatch(view.state.tr.setSelection(TextSelection.create(view.state.doc, 4)))
  const pasted = paste('<p>а</p><p>б</p>', session)
  expect(pasted).toContain('<img')
  expect(pasted).toContain('<p>а</p><p>б</p>')
})

it.each([
  ['zelkora://p_1/note/plan', 'План'],
  ['p_1/note/plan', 'План'],
  ['zelkora://p_1/note/gone', 'gone'],
])('the address %s shows the title of its page in a table, too', async (address, title) => {
  const item = { id: 'n_1', title: 'План', slug: 'plan', type: 'note' }
  // Stands in for the program behind the page, whatever channel is asked. An address that ends
  // with "plan" finds the item, with or without its scheme. For another one the answer is null,
  // and the link then shows the last part of the address.
  const invoke = async (_channel: string, { ref }: { ref: string }) =>
    ref.endsWith('plan') ? { item, project: { id: 'p_1' } } : null
  vi.stubGlobal('api', { invoke, on: () => () => {} })
  const { view } = open(cells('<td><p>см.</p></td>'), 'n_2')
  // The three signs of "см." stand at 4 to 7, so the address is pasted right behind them.
  view.dispatch(view.state.tr.setSelection(TextSelection.create(view.state.doc, 7)))
  view.pasteText(address, pasteEvent('text/plain', address))
  // The title comes with an answer that is awaited, so the text is asked for again until it is
  // there. The stubbed global is taken back by hand, as restoring mocks does not do that.
  await vi.waitFor(() => expect(view.state.doc.textContent).toBe(`см.${title}`))
  vi.unstubAllGlobals()
})

// The choice is offered for a text that reads as Markdown or as data and came without HTML. The
// last two cases have the same text: with paragraphs and bold words beside it, the looks are
// already there, and nothing is offered.
it.each([
  ['ends in a list', '# План\n\nКупить **сегодня**:\n\n- чай\n- хлеб', '', true],
  ['is data', 'host: a\nport: 80\nname: b', '', true],
  [
    'came formatted',
    'host: a\nport: 80\nname: b',
    '<p><b>host</b>: a</p><p><b>port</b>: 80</p><p><b>name</b>: b</p>',
    false,
  ],
])(
  'offers to make code or a page of a text that %s: only without looks',
  (_, text, html, isOffered) => {
    const { view } = open()
    view.dom.dispatchEvent(pasteEvent('text/html', html, text))
    expect(view.dom.querySelector('.zelkora-paste-chip') !== null).toBe(isOffered)
  },
)
