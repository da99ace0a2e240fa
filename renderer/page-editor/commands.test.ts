// @vitest-environment jsdom
import type { Node } from 'prosemirror-model'
import { AllSelection, EditorState, TextSelection } from 'prosemirror-state'
import { CellSelection } from 'prosemirror-tables'
import { EditorView } from 'prosemirror-view'
import { afterEach, describe, expect, it } from 'vitest'
import { docToHtml } from '../../shared/editor/canonical'
import { NoteReader } from '../../shared/editor/read-html'
import { useToastStore } from '../ui'
import {
  analyzeHtmlTable,
  parseClipboardGrid,
  parseMarkdownTable,
  parseTsv,
  pasteGridIntoTable,
} from './clipboard-grid'
import {
  execBlockquote,
  execHeading,
  execParagraph,
  insertAt,
  insertCallout,
  insertChecklist,
  insertCodeBlock,
  insertLayout,
  insertParagraphBreak,
  insertTable,
  putAt,
  setBlockAlign,
  toggleBulletList,
  toggleOrderedList,
} from './commands'
import { isBlankDoc, lineBesideBlockTr, normalizeDocumentInvariants } from './core/document-rules'
import { insertTab, outdentTab } from './input/key-commands'
import {
  deleteSelectedItems,
  liftFirstChecklistItem,
  splitChecklistItem,
  splitSelectedItems,
} from './input/list-commands'
import { insertHardBreak, insertLineAbove, insertLineBelow } from './line-commands'
import { NO_SEARCH_FLAGS, replaceMatches, searchNote } from './search/note-search'

/**
 * One reader serves the whole suite. It works on an HTML document of its own, apart from the page
 * that jsdom gives the tests.
 */
const reader = new NoteReader(document.implementation.createHTMLDocument(''))
/**
 * The view opened last, kept here so that it can be destroyed. Tests that have a `view` of their
 * own shadow it, the others reach it as `view!`. A test that opens no view leaves the earlier one
 * here, and to destroy that a second time does nothing.
 */
let view: EditorView | null = null
afterEach(() => view?.destroy())

// "|" is the caret, or the two ends of the selection.
function open(html: string): EditorView {
  // The bars are read as ordinary letters at first, so they have to stand where the reader keeps
  // text.
  const marked = reader.htmlToDoc(html)
  const ends: number[] = []
  marked.descendants((node, pos) => {
    // A text node begins right at `pos`, so the index within its text can simply be added: in
    // <p>а|б</p> the text is at 1 and the bar at 2.
    for (const found of node.text?.matchAll(/\|/g) ?? []) ends.push(pos + found.index)
  })
  let state = EditorState.create({ doc: marked })
  const { tr } = state
  // From the last bar to the first, so that a deletion does not shift the places that are still to
  // be deleted. `tr` is taken from the state once, because `state.tr` begins a new transaction
  // with each reading.
  for (const end of [...ends].reverse()) tr.delete(end, end + 1)
  // The first bar is gone by now, so the second end lies one place too far, which `to - 1` makes
  // good: |аб| has bars at 1 and 4, and the selection is 1 to 3. With a single bar `to` is `from +
  // 1`, which gives a caret. Without bars the caret is at 1, the start of a first plain line.
  const [from = 1, to = from + 1] = ends
  // The selection has to be resolved in `tr.doc`, since the places count without the bars.
  state = state.apply(tr.setSelection(TextSelection.create(tr.doc, from, to - 1)))
  // The state has no plugins, so what a test sees is the work of the command alone, with no key
  // map and no clean-up after it.
  view = new EditorView(document.createElement('div'), { state })
  return view
}

// The page with the caret shown.
function shown({ state }: EditorView): string {
  // Just the start of the selection is shown, also when it is a range, so an expected page has one
  // bar at most. The bar goes into a transaction that is never dispatched, and the view stays as
  // the command left it.
  const { from } = state.selection
  return docToHtml(state.tr.insertText('|', from).doc)
}

/**
 * A leading "x " stands for a ticked task and is cut off: tasks('x а') gives data-done="true", a
 * checked box and the text а. A bar has to come behind that prefix, as in 'x |а', or the task
 * counts as open. The markup is what docToHtml writes, so it serves as input and as expected page.
 */
const tasks = (...texts: string[]) =>
  `<ul class="note-checklist">${texts
    .map(text => {
      const isDone = text.startsWith('x ')
      const box = `<input type="checkbox" contenteditable="false"${isDone ? ' checked="checked"' : ''}>`
      return `<li data-done="${isDone}">${box}<span>${text.replace('x ', '')}</span></li>`
    })
    .join('')}</ul>`

describe('a new block', () => {
  // Each row has a title, the command, the page before and the page after. The pages differ mainly
  // in where the block may land: an empty line is used up, a full one is split at the caret, and a
  // list item keeps the rule inside itself. A selection is not overwritten: |а| stays as а, with
  // the rule and a fresh line behind it.
  it.each<[string, (view: EditorView) => void, string, string]>([
    [
      'takes the place of an empty line',
      insertParagraphBreak,
      '<p>а</p><p>|</p><p>б</p>',
      '<p>а</p><hr><p>|</p><p>б</p>',
    ],
    ['splits a full line', insertParagraphBreak, '<p>а|б</p>', '<p>а</p><hr><p>|б</p>'],
    [
      'stands in its step',
      insertParagraphBreak,
      '<ol><li><p>а|</p></li><li><p>б</p></li></ol>',
      '<ol><li><p>а</p><hr><p>|</p></li><li><p>б</p></li></ol>',
    ],
    [
      'stands in the step above when the next one has no words yet',
      insertParagraphBreak,
      '<ol><li><p>а</p></li><li><p>|</p></li><li><p>б</p></li></ol>',
      '<ol><li><p>а</p><hr><p>|</p></li><li><p>б</p></li></ol>',
    ],
    [
      'behind a callout leaves the line below that alone',
      insertParagraphBreak,
      '<div class="note-callout" data-kind="tip"><div class="note-callout-icon" contenteditable="false"></div><div class="note-callout-body"><p>а|б</p></div></div><p>в</p>',
      '<div class="note-callout" data-kind="tip"><div class="note-callout-icon" contenteditable="false"></div><div class="note-callout-body"><p>аб</p></div></div><hr><p>|</p><p>в</p>',
    ],
    ['at the end leaves a line to go on', insertParagraphBreak, '<p>|</p>', '<hr><p>|</p>'],
    [
      'costs no selected text',
      insertParagraphBreak,
      '<p>|а|</p><p>б</p>',
      '<p>а</p><hr><p>|</p><p>б</p>',
    ],
    [
      'of tasks takes the selected lines',
      insertChecklist,
      '<p>|а</p><h1>б|</h1><p>в</p>',
      `${tasks('|а', 'б')}<p>в</p>`,
    ],
    [
      'of tasks leaves its lines selected for the next press',
      view => {
        // The second command turns all three lines into points only if the first one has left them
        // selected. With a mere caret, one task would change and the others would remain tasks.
        insertChecklist(view)
        toggleBulletList(view)
      },
      '<p>|а</p><p>б</p><p>в|</p>',
      '<ul><li><p>|а</p></li><li><p>б</p></li><li><p>в</p></li></ul>',
    ],
    [
      'takes the caret in',
      view => insertCallout(view, 'tip'),
      '<p>|</p>',
      '<div class="note-callout" data-kind="tip"><div class="note-callout-icon" contenteditable="false"></div><div class="note-callout-body"><p>|</p></div></div>',
    ],
    [
      'around selected words leaves the caret behind them',
      view => insertCallout(view, 'tip'),
      '<p>а |б| в</p>',
      '<div class="note-callout" data-kind="tip"><div class="note-callout-icon" contenteditable="false"></div><div class="note-callout-body"><p>а б| в</p></div></div>',
    ],
    [
      'of tasks begins with one',
      insertChecklist,
      '<p>|</p>',
      '<ul class="note-checklist"><li data-done="false"><input type="checkbox" contenteditable="false"><span>|</span></li></ul>',
    ],
    [
      'of columns has two',
      insertLayout,
      '<p>|</p>',
      '<div class="note-layout" data-layout="two-equal"><div class="note-layout-row"><div class="note-layout-col"><p>|</p></div><div class="note-layout-col"><p><br></p></div></div></div>',
    ],
    [
      'of cells has the wanted size',
      view => insertTable(view, 1, 2),
      '<p>|</p>',
      '<table class="note-table"><tbody><tr><td><p>|</p></td><td><p><br></p></td></tr></tbody></table>',
    ],
    [
      'of code takes the selected lines, and the caret goes behind it',
      insertCodeBlock,
      '<p>|{"a":</p><p>1}|</p>',
      '<div class="note-code-block note-code-json" data-lang="json" data-source="{&quot;a&quot;:\n1}"><span class="note-code-source-store">{"a":\n1}</span></div><p>|</p>',
    ],
  ])('%s', (_name, insert, before, after) => {
    const view = open(before)
    insert(view)
    // The markup is compared letter by letter, so this checks the place of the caret along with
    // the blocks.
    expect(shown(view)).toBe(after)
  })

  // Bars can't express this selection: an AllSelection runs from 0 to the end of the page, and its
  // ends lie in no line of text.
  it('of code takes a page of lines that is selected as a whole', () => {
    const { state, dispatch } = open('<p>а</p><p>б</p>')
    dispatch(state.tr.setSelection(new AllSelection(state.doc)))
    // The view has to be read anew here, since `state` above is still the one from before the
    // dispatch.
    insertCodeBlock(view!)
    // Two paragraphs give two lines of source with a single break between them.
    expect(view!.state.doc.firstChild?.attrs.source).toBe('а\nб')
  })
})

describe('the points of a list', () => {
  // The caret is in the second of three points, which has a point within it. For the same kind the
  // list is also the expected result, so a second press must not turn the points back into lines.
  const list =
    '<ul><li><p>а</p></li><li><p>б|б</p><ul><li><p>в</p></li></ul></li><li><p>г</p></li></ul>'
  // A change of kind splits a list around the points it concerns, and neighbours of the new kind
  // are joined. What is left behind keeps its numbers: of 1 to 3 the second becomes tasks, so the
  // rest goes on with start="3". Points within a task come out beside it, and a second paragraph
  // of a point becomes a line after <br>.
  it.each<[string, (view: EditorView) => void, string, string]>([
    ['stay as they are, of the same kind', toggleBulletList, list, list],
    ['stay tasks', insertChecklist, tasks('а', 'x б|'), tasks('а', 'x б|')],
    [
      'get numbers, where the caret is',
      toggleOrderedList,
      list,
      '<ul><li><p>а</p></li></ul><ol><li><p>б|б</p><ul><li><p>в</p></li></ul></li></ol><ul><li><p>г</p></li></ul>',
    ],
    [
      'become tasks, also those within others',
      insertChecklist,
      '<ol><li><p>а</p></li><li><p>|б</p><p>ещё</p><ul><li><p>в|</p></li></ul></li><li><p>г</p></li></ol>',
      `<ol><li><p>а</p></li></ol>${tasks('|б<br>ещё', 'в')}<ol start="3"><li><p>г</p></li></ol>`,
    ],
    [
      'join those of their new kind',
      toggleBulletList,
      `<ul><li><p>а</p></li></ul>${tasks('б|')}<ul><li><p>в</p></li></ul>`,
      '<ul><li><p>а</p></li><li><p>б|</p></li><li><p>в</p></li></ul>',
    ],
    [
      'take the lines between them along',
      toggleOrderedList,
      `<p>|а</p>${tasks('б')}<p>в|</p>`,
      '<ol><li><p>|а</p></li><li><p>б</p></li><li><p>в</p></li></ol>',
    ],
    [
      'leave the empty line below them alone',
      insertChecklist,
      '<ul><li><p>|а</p></li><li><p>б</p></li></ul><p>|</p>',
      `${tasks('|а', 'б')}<p><br></p>`,
    ],
  ])('%s', (_name, press, before, after) => {
    const view = open(before)
    press(view)
    expect(shown(view)).toBe(after)
  })
})

describe('a chosen line', () => {
  // Fixes the level, so that the command fits the rows, which pass nothing but the view.
  const heading = (view: EditorView) => execHeading(view, 2)
  // A line that leaves a quote or a list cuts it in two, and both halves have to survive with
  // their nesting and numbers. In the deepest case в leaves two lists at once: its own inner point
  // г moves up into the outer list, which goes on with start="2", so д becomes the third.
  // Alignment goes along with the line.
  it.each<[string, (view: EditorView) => void, string, string]>([
    [
      'leaves its quote as text',
      execParagraph,
      '<blockquote><p>а</p><h1>|б</h1><p>в|</p><p>г</p></blockquote>',
      '<blockquote><p>а</p></blockquote><p>|б</p><p>в</p><blockquote><p>г</p></blockquote>',
    ],
    [
      'leaves quotes within others, which the rest stays in',
      execParagraph,
      '<blockquote><blockquote><p>а</p><p>б|</p></blockquote><p>в</p></blockquote>',
      '<blockquote><blockquote><p>а</p></blockquote></blockquote><p>б|</p><blockquote><p>в</p></blockquote>',
    ],
    [
      'is quoted once',
      execBlockquote,
      '<blockquote><p>|а</p></blockquote><p>б|</p>',
      '<blockquote><p>|а</p><p>б</p></blockquote>',
    ],
    [
      'of a list is quoted as such',
      execBlockquote,
      '<ol><li><p>а</p></li><li><p>б|</p></li><li><p>в</p></li></ol>',
      '<ol><li><p>а</p></li></ol><blockquote><ol start="2"><li><p>б|</p></li></ol></blockquote><ol start="3"><li><p>в</p></li></ol>',
    ],
    [
      'of a list comes back to it from the quote',
      execParagraph,
      '<ul><li><p>а</p></li></ul><blockquote><ul><li><p>б|</p></li></ul></blockquote><ul><li><p>в</p></li></ul>',
      '<ul><li><p>а</p></li><li><p>б|</p></li><li><p>в</p></li></ul>',
    ],
    [
      'of a list becomes text',
      execParagraph,
      `<ul><li><p>а</p></li><li><p>|б</p></li></ul>${tasks('в|', 'г')}`,
      `<ul><li><p>а</p></li></ul><p>|б</p><p>в</p>${tasks('г')}`,
    ],
    [
      'of a list within another becomes a heading, and the others go on',
      heading,
      '<ol><li><p>а</p><ul><li><p>б</p></li><li><p style="text-align: center">в|</p><ol><li><p>г</p></li></ol></li></ul></li><li><p>д</p></li></ol>',
      '<ol><li><p>а</p><ul><li><p>б</p></li></ul></li></ol><h2 style="text-align: center">в|</h2><ol start="2"><li><p>г</p></li><li><p>д</p></li></ol>',
    ],
    [
      'becomes a point, also if it is a heading',
      toggleBulletList,
      '<h1 style="text-align: center">|а</h1><p>б|</p>',
      '<ul><li><p style="text-align: center">|а</p></li><li><p>б</p></li></ul>',
    ],
  ])('%s', (_name, change, before, after) => {
    const view = open(before)
    change(view)
    expect(shown(view)).toBe(after)
  })
})

// The body of a callout takes no heading, so the command has to tell the user instead of doing
// nothing in silence.
it('says so where a line can be nothing but text', () => {
  execHeading(
    open('<div class="note-callout"><div class="note-callout-body"><p>а|</p></div></div>'),
    1,
  )
  // The toasts are in a store that the tests of this file share and that none of them empties. A
  // toast left by an earlier test would be counted too.
  expect(useToastStore.getState().toasts).toHaveLength(1)
})

it('leaves a line to go on when it comes between two others', () => {
  const { state } = open('<p>а</p><p>б</p>')
  // Each paragraph of one letter takes three places, so 3 is the gap between the two. putAt hands
  // back a transaction and leaves it to the caller to dispatch it.
  const tr = putAt(state, { from: 3, to: 3 }, state.schema.node('horizontal_rule'))
  // Without a place, insertText writes at the selection of the transaction. The bar thus proves
  // that the caret has moved from the first line to the new one.
  expect(docToHtml(tr.insertText('|').doc)).toBe('<p>а</p><hr><p>|</p><p>б</p>')
})

// The word serves twice, in the class names of the HTML and as the name of the node type that is
// expected.
it.each(['callout', 'section'])('comes behind a %s, which holds only lines', kind => {
  const body = `<div class="note-${kind}-body"><p>до|после</p><p>ещё</p></div>`
  const target = open(`<div class="note-${kind}">${body}</div>`)
  // This one goes by the caret, the next one by a given place inside the block. Both have to end
  // up behind it, without splitting the line that they were aimed at.
  insertParagraphBreak(target)
  insertAt(target, { from: 4, to: 4 }, target.state.schema.node('file_attachment_chip'))
  // The rule was put in first. The chip then comes directly behind the block too and pushes the
  // rule down, hence the reverse order. What follows the rule is left out of the comparison.
  expect(target.state.doc.children.map(({ type }) => type.name).slice(0, 3)).toEqual([
    kind,
    'file_attachment_chip',
    'horizontal_rule',
  ])
})

describe('a new line', () => {
  // These are ProseMirror commands, which take a state and a dispatch. A line above or below
  // doesn't split the text at the caret, unlike a break within the block, and a task made below a
  // ticked one starts unticked.
  it.each([
    ['below', insertLineBelow, '<p>а|б</p><p>в</p>', '<p>аб</p><p>|</p><p>в</p>'],
    [
      'above',
      insertLineAbove,
      '<blockquote><p>а|</p></blockquote>',
      '<blockquote><p>|</p><p>а</p></blockquote>',
    ],
    [
      'below a task',
      insertLineBelow,
      '<ul class="note-checklist"><li data-done="true">а|</li></ul>',
      '<ul class="note-checklist"><li data-done="true"><input type="checkbox" contenteditable="false" checked="checked"><span>а</span></li><li data-done="false"><input type="checkbox" contenteditable="false"><span>|</span></li></ul>',
    ],
    ['within the block', insertHardBreak, '<p>а|б</p>', '<p>а<br>|б</p>'],
  ])('%s', (_name, command, before, after) => {
    const view = open(before)
    // The result tells a key map that the key is dealt with. `view.dispatch` can be handed over by
    // itself because EditorView binds it.
    expect(command(view.state, view.dispatch)).toBe(true)
    expect(shown(view)).toBe(after)
  })

  // Called without a dispatch, a command just answers whether it would apply, so no page changes
  // here.
  it('is not made within a block that is empty or selected whole', () => {
    for (const html of ['<p>|</p>', '<p>|аб|</p>'])
      expect(insertHardBreak(open(html).state)).toBe(false)
  })

  // The last argument is the side, -1 for above and 1 for below. Where a line is there already,
  // the transaction merely moves the selection.
  it('beside a block is the one that is there, or a new one', () => {
    const { state } = open('<p>а</p><hr>')
    // The paragraph fills places 0 to 3: its start, one letter and its end.
    const rule = 3
    // A missing transaction would fail here as well, since undefined is not false.
    expect(lineBesideBlockTr(state, rule, -1)?.docChanged).toBe(false)
    // Nothing stands below the rule, so a third block is added to the two.
    expect(lineBesideBlockTr(state, rule, 1)?.doc.childCount).toBe(3)
    const below = open('<ul><li><p>а|</p></li></ul><hr>').state
    // The list is the first block, so its size is the place of the rule: one letter in a
    // paragraph, an item and a list makes 7.
    const up = lineBesideBlockTr(below, below.doc.firstChild?.nodeSize ?? 0, -1)
    expect(up?.docChanged).toBe(false)
    // The line above may lie deep inside a block: the caret goes into the paragraph of the last
    // point, and no empty line is put between list and rule.
    expect(up?.selection.$head.parent.type.name).toBe('paragraph')
  })
})

// The tabs go to the start of a line, also when the selection begins in its middle, and a <br>
// starts a line as a paragraph does. A line that the selection just touches at its start is left
// out, as в is in the third row. Points of a list get no tabs.
it.each([
  ['several lines', '<p>|а</p><p>б|</p><p>в</p>', '\t\tа\n\t\tб\nв'],
  ['a whole line', '<p>|а|</p><p>б</p>', '\t\tа\nб'],
  ['a line of a paragraph', '<p>а<br>б|б<br>|в</p>', 'а\n\t\tбб\nв'],
  ['what is beside a list', '<p>|а</p><ul><li><p>б|</p></li></ul>', '\t\tа\nб'],
  ['the whole page', '<p>а</p><p>б</p>', '\t\tа\n\t\tб'],
])('Tab moves %s in, and Shift+Tab back', (_name, before, after) => {
  const view = open(before)
  // A row without bars means the whole page, which takes an AllSelection.
  if (!before.includes('|')) {
    view.dispatch(view.state.tr.setSelection(new AllSelection(view.state.doc)))
  }
  // The state is read again for each press, so the second one works on what the first has left,
  // selection included.
  for (const command of [insertTab, insertTab]) command(view.state, view.dispatch)
  // Both separators are line breaks, so paragraphs and <br> read alike in the expected text.
  expect(view.state.doc.textBetween(0, view.state.doc.content.size, '\n', '\n')).toBe(after)
  for (const command of [outdentTab, outdentTab]) command(view.state, view.dispatch)
  // As many steps back as there were in must give the first page again, with no tab left over and
  // none taken too many.
  expect(docToHtml(view.state.doc)).toBe(before.replaceAll('|', ''))
})

describe('a key in a list', () => {
  // What stays behind matters in these rows: one empty point to write in after deleting, and the
  // two outer halves а and г when a selection across points is split, with no empty point between
  // them. A new task above a ticked one is open, while the tick and the caret stay with the words.
  it.each([
    [
      'deletes the selected items but one',
      deleteSelectedItems,
      '<ul><li><p>|а</p></li><li><p>б|</p></li></ul><p>в</p>',
      '<ul><li><p>|</p></li></ul><p>в</p>',
    ],
    [
      'replaces what is selected by a new item',
      splitSelectedItems,
      '<ul><li><p>а|б</p></li><li><p>в|г</p></li></ul>',
      '<ul><li><p>а</p></li><li><p>|г</p></li></ul>',
    ],
    [
      'makes a line of the first task',
      liftFirstChecklistItem,
      `<p>а</p>${tasks('x |б', 'в')}`,
      `<p>а</p><p>|б</p>${tasks('в')}`,
    ],
    [
      'puts a task above a ticked one',
      splitChecklistItem,
      tasks('x |а', 'б'),
      tasks('', 'x |а', 'б'),
    ],
  ])('%s', (_name, command, before, after) => {
    const view = open(before)
    expect(command(view.state, view.dispatch)).toBe(true)
    expect(shown(view)).toBe(after)
  })
})

// The selection runs from the end of the first line to the end of the second. It holds no letter
// of the first, which is aligned all the same.
it('aligns every line of the selection, and left is no alignment', () => {
  const view = open('<p>а|</p><h1 style="text-align: right">б|</h1>')
  setBlockAlign(view, 'center')
  expect(docToHtml(view.state.doc)).toBe(
    '<p style="text-align: center">а</p><h1 style="text-align: center">б</h1>',
  )
  // Left takes the style away instead of writing it, so a page that was aligned and set back
  // equals one that never was.
  setBlockAlign(view, 'left')
  expect(docToHtml(view.state.doc)).toBe('<p>а</p><h1>б</h1>')
})

it('aligns and lists what stands in each of several selected cells', () => {
  const view = open('<table><tr><td>|а</td><td>б</td></tr><tr><td>в</td><td>г</td></tr></table>')
  // The places of the cells in reading order: а, б, в, г.
  const cells: number[] = []
  view.state.doc.descendants(({ type }, pos) => {
    if (type.name === 'table_cell') cells.push(pos)
  })
  // Drawn from the lower cell to the upper one.
  const { doc, tr } = view.state
  // From в up to а, so the anchor lies behind the head. This covers the first column, and б and г
  // have to stay as they are.
  view.dispatch(tr.setSelection(CellSelection.create(doc, cells[2] ?? 0, cells[0])))
  setBlockAlign(view, 'center')
  // Works on both cells only if the alignment before it has kept the selection of cells.
  toggleBulletList(view)
  // The alignment belongs to the paragraph and has to be still there once a list is around it.
  const item = (text: string) =>
    `<td><ul><li><p style="text-align: center">${text}</p></li></ul></td>`
  expect(docToHtml(view.state.doc)).toContain(
    `<tr>${item('а')}<td><p>б</p></td></tr><tr>${item('в')}<td><p>г</p></td></tr>`,
  )
})

it('keeps a line at the end of every page', () => {
  const end = (html: string) => {
    const doc = reader.htmlToDoc(html)
    // When there is nothing to mend, the rules hand back no page, and the one that was read
    // counts.
    return (normalizeDocumentInvariants(doc, doc.type.schema) ?? doc).lastChild as Node
  }
  expect(end('<hr>').type.name).toBe('paragraph')
  // A page that ends in a line gets no second one.
  expect(end('<p>а</p>').textContent).toBe('а')
  expect(isBlankDoc(reader.htmlToDoc(''))).toBe(true)
})

it('replaces words by words of the same look, whatever is to be typed next', () => {
  const { state } = open('<p>кот| <b>кот</b> <a href="https://example.org/">кот</a></p>')
  const { matches } = searchNote(state.doc, 'кот', NO_SEARCH_FLAGS)
  // A stored mark is meant for the next typed letter. The replacement must not pick it up, but
  // take its look from the word it replaces: plain, bold or linked.
  const tr = state.tr.addStoredMark(state.schema.mark('italic'))
  expect(docToHtml(replaceMatches(tr, matches, 'пёс').doc)).toBe(
    '<p>пёс <strong>пёс</strong> <a href="https://example.org/">пёс</a></p>',
  )
})

// The signs are soft hyphens and a combining accent. A match starts at its first letter and takes
// in the signs within and behind it, so the hyphen in front of the first word stays, and the one
// at the end of the bold word goes.
it('finds words with signs that nobody types, and replaces them whole', () => {
  const { state } = open(
    '<p>|\u00adдо\u00adго\u00adво\u0301р, <b>дого\u0301вор\u00ad</b> и договор</p>',
  )
  // Such signs are ignored in what is typed, too. Both rounds start from the same page, as
  // `state.tr` is new each time.
  for (const typed of ['договор', 'до\u00adго\u00adвор']) {
    const { matches } = searchNote(state.doc, typed, NO_SEARCH_FLAGS)
    expect(docToHtml(replaceMatches(state.tr, matches, 'акт').doc)).toBe(
      '<p>\u00adакт, <strong>акт</strong> и акт</p>',
    )
  }
})

// Ё is found by е, but й is a letter of its own and is not found by и. With capitals counting,
// marks count as well.
it('finds letters with marks by those without, unless capitals count', () => {
  const { state } = open('<p>|Café, cafe, Ёлка, мой, всё</p>')
  const found = (typed: string, caseSensitive = false) =>
    searchNote(state.doc, typed, { ...NO_SEARCH_FLAGS, caseSensitive }).matches.map(
      ({ from, to }) => state.doc.textBetween(from, to),
    )
  expect(found('cafe')).toEqual(['Café', 'cafe'])
  expect(found('café')).toEqual(['Café', 'cafe'])
  expect(found('cafe', true)).toEqual(['cafe'])
  expect(found('елка')).toEqual(['Ёлка'])
  expect(found('все')).toEqual(['всё'])
  expect(found('все', true)).toEqual([])
  expect(found('мои')).toEqual([])

  // In this form a letter and its mark are two characters, й being и and a breve. Typed мои must
  // still not match мой, though its letters are all there.
  const copied = open(`<p>|${'мой, всё, café Ü'.normalize('NFD')}</p>`).state
  const count = (isPlain: boolean) =>
    ['мои', 'мой', 'все', 'cafe', 'café'].map(
      typed => searchNote(copied.doc, typed, NO_SEARCH_FLAGS, 9, isPlain).matches.length,
    )
  // With `true` the plain spellings все and cafe are found as well, with `false` just the marked
  // ones, however the page stores them.
  expect(count(true)).toEqual([0, 1, 1, 1, 1])
  expect(count(false)).toEqual([0, 1, 0, 0, 1])
  const { matches } = searchNote(copied.doc, 'café', NO_SEARCH_FLAGS)
  // The mark of é goes with its letter instead of clinging to the new word, and the text around
  // keeps its split form.
  expect(replaceMatches(copied.tr, matches, 'чай').doc.textContent).toBe(
    `${'мой, всё'.normalize('NFD')}, чай ${'Ü'.normalize('NFD')}`,
  )
})

it('finds all quotes by those of a keyboard, and replaces them as they are typed', () => {
  const { doc } = open('<p>|«Ива», “Ива”, „Ива“ и "Ива" О’Генри, ОʼГенри</p>').state
  // Text begins at 1 in the first paragraph, so `from - 1` is the index in the string above: the
  // quotes open at 0, 7, 14 and 22.
  const places = (typed: string, isReading: boolean) =>
    searchNote(doc, typed, NO_SEARCH_FLAGS, 9, isReading).matches.map(({ from }) => from - 1)
  expect(places('"Ива"', true)).toEqual([0, 7, 14, 22])
  // Without the last argument set, a straight quote matches a straight one alone, so no other kind
  // is replaced by mistake.
  expect(places('"Ива"', false)).toEqual([22])
  expect(places("о'генри", true)).toEqual([28, 37])
})

it('finds thousands however they are parted, letter by letter, and replaces them as they are typed', () => {
  const { doc } = open('<p>|85,000 85\u00a0000, 1 285 000,5 и 85, 85 00</p>').state
  const places = (typed: string, isReading = true) =>
    searchNote(doc, typed, NO_SEARCH_FLAGS, 9, isReading).matches.map(({ from }) => from - 1)
  // A number that is still being typed, 85,00, finds the same places as the full one. The match at
  // 18 lies inside 285 000, as a search goes by letters and not by whole numbers.
  for (const typed of ['85,000', '85 000', '85,00']) expect(places(typed)).toEqual([0, 7, 18])
  // The sign after 85 can stand for a gap before thousands or for itself: 29 is the plain "85,"
  // and 33, "85 00", is no match, while the next line has it the other way round.
  expect(places('85,')).toEqual([0, 7, 18, 29])
  expect(places('85 00')).toEqual([0, 7, 18, 33])
  expect(places('1,285,000,5')).toEqual([15])
  expect(places('85,000', false)).toEqual([0])
})

it('replaces in code, captions and titles too, but not the names of files or half a bold word', () => {
  // The word stands in five places: twice in the title, then in the text, the caption and the
  // code. Two in one title show that the second is still hit after the first has changed its
  // length.
  const page = (word: string) =>
    `<div class="note-section"><div class="note-section-header"><span class="note-section-title">${word} и ${word}</span></div><div class="note-section-body"><p>${word}</p></div></div>` +
    `<figure class="note-img-figure"><img data-attachment-id="a"><figcaption>${word}</figcaption></figure>` +
    `<div class="note-code-block"><span class="note-code-source-store">let ${word}</span></div>`
  const { state } = open(`${page('кот')}<p>|</p>`)
  const found = searchNote(state.doc, 'кот', NO_SEARCH_FLAGS)
  const { doc } = replaceMatches(state.tr, found.matches, 'котёнок')
  // Compared with the same page read afresh with the new word. `eq` looks at attributes too, so
  // text that is kept outside the content is checked as well.
  expect(doc.eq(reader.htmlToDoc(`${page('котёнок')}<p></p>`))).toBe(true)

  const file = '<div class="note-file-chip" data-file-id="f" data-filename="кот.txt"></div>'
  // Three finds: the name of the file, a plain word, and one that is bold from its second letter
  // on.
  const mixed = reader.htmlToDoc(`${file}<p>кот и к<b>от</b></p>`)
  const replaced = searchNote(mixed, 'кот', NO_SEARCH_FLAGS, undefined, false)
  // For replacing, the plain word is the one match, and the other two are counted in `others`. A
  // search for reading, below, has all three as matches.
  expect([replaced.matches.length, replaced.others, replaced.replaceable]).toEqual([1, 2, true])
  expect(searchNote(mixed, 'кот', NO_SEARCH_FLAGS).matches).toHaveLength(3)
})

describe('a table from the clipboard', () => {
  // Leaves the backgrounds out. A text that a parser refuses gives no grid, and `?.` passes that
  // on as undefined, which the rows expect.
  const texts = (grid: ReturnType<typeof parseTsv>) => grid?.map(row => row.map(cell => cell.text))

  // A quoted cell may hold a line break, which becomes a space, and a doubled quote inside it is a
  // single one; "г" on one line keeps its quotes. An empty line is a row with one empty cell, but
  // a line with words and no tab means that the text is no table.
  it.each([
    ['lines with tabs', 'а\tб\n\nв\tг\n', [['а', 'б'], [''], ['в', 'г']]],
    [
      'a cell of two lines',
      'а\t"б\n""в"""\r\n"г"\tд',
      [
        ['а', 'б "в"'],
        ['"г"', 'д'],
      ],
    ],
    [
      'an empty row',
      'а\tб\n\t\nв\tг',
      [
        ['а', 'б'],
        ['', ''],
        ['в', 'г'],
      ],
    ],
    ['one line without a tab', 'а\tб\nв', undefined],
    ['an indented text', '\tа\n\tб', undefined],
  ])('%s', (_name, text, rows) => expect(texts(parseTsv(text))).toEqual(rows))

  // The line of dashes is not a row of the result, and an escaped bar belongs to the text of its
  // cell.
  it.each([
    [
      'Markdown',
      '| а | б |\n|---|:-:|\n| x \\| y | 2 |',
      [
        ['а', 'б'],
        ['x | y', '2'],
      ],
    ],
    ['one column', '| а |\n|---|\n| 1 |', undefined],
  ])('%s', (_name, text, rows) => expect(texts(parseMarkdownTable(text))).toEqual(rows))

  it('is taken only when it stands alone', () => {
    const table =
      '<table><tr><td style="background: red">1<td bgcolor="#FFF" colspan="2">2<br>\n  3</table>'
    // An empty paragraph beside the table does no harm. The cell across two columns gives its text
    // and an empty place, so the row has three. White counts as no background, and the break with
    // the spaces after it shrinks to one space.
    expect(analyzeHtmlTable(`<p><o:p></o:p></p>${table}`)).toEqual({
      state: 'clean',
      grid: [
        [
          { text: '1', background: 'red' },
          { text: '2 3', background: null },
          { text: '', background: null },
        ],
      ],
    })
    // The plain text has a tab and would pass for a grid, yet it is not used instead: that would
    // drop the heading without a word.
    expect(parseClipboardGrid(`<h1>х</h1>${table}`, 'а\tб')).toBeNull()
    expect(parseClipboardGrid(table + table, 'а\tб')).toBeNull()
    // A caption or a picture would be lost in a grid of texts, so either one is enough to refuse.
    // It goes in front of the first row.
    for (const more of ['<caption>х</caption>', '<tr><td><img src="https://example.org/a.png">']) {
      expect(parseClipboardGrid(table.replace('<tr>', `${more}<tr>`), 'а\tб')).toBeNull()
    }
  })

  it('is written into the table under the caret, which grows', () => {
    const view = open('<table><tr><th>а</th><th>б</th></tr><tr><td>в</td><td>г|</td></tr></table>')
    // The grid starts in the cell of the caret, second row and second column. Two by two from
    // there needs three by three, so a row and a column are added, with empty cells where nothing
    // was pasted.
    expect(pasteGridIntoTable(view.state, view.dispatch, parseTsv('1\t2\n3\t4') ?? [])).toBe(true)
    const rows = view.state.doc.firstChild as Node
    const cells = rows.children.map(row => row.children.map(cell => cell.textContent))
    expect(cells).toEqual([
      ['а', 'б', ''],
      ['в', '1', '2'],
      ['', '3', '4'],
    ])
    // Growing the table must not turn its header cells into ordinary ones.
    expect(rows.firstChild?.firstChild?.type.name).toBe('table_header')
  })

  it('splits the merged cells that it reaches into, and moves nothing', () => {
    const merged = '<tr><td>а|</td><td rowspan="2">б</td></tr><tr><td colspan="1">в</td></tr>'
    // The line in front keeps the table from starting at 0, so places inside the table have to be
    // turned into places on the page.
    const view = open(`<p>до</p><table>${merged}<tr><td colspan="2">г</td></tr></table>`)
    pasteGridIntoTable(view.state, view.dispatch, parseTsv('1\t2') ?? [])
    const rows = view.state.doc.child(1).children
    // б went down over two rows and is split: 2 replaces it above, and an empty cell fills its
    // place beside в. The grid doesn't reach г, which stays one cell across both columns.
    expect(rows.map(row => row.children.map(cell => cell.textContent))).toEqual([
      ['1', '2'],
      ['в', ''],
      ['г'],
    ])
  })
})
