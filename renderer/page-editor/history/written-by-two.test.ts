// @vitest-environment jsdom
import { Fragment } from 'prosemirror-model'
import { Selection, TextSelection, type Transaction } from 'prosemirror-state'
import { TableMap } from 'prosemirror-tables'
import type { EditorView } from 'prosemirror-view'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { canonicalizeNoteDocForPersist } from '../../../shared/editor/canonical'
import { randomOf } from '../../../shared/editor/testing'
import { useToastStore } from '../../ui'
import { htmlToDoc } from '../core/page-reader'
import { docReplaceRange } from '../core/replace-range'
import type { PageUndoCache } from '../core/undo-cache-port'
import type { EditorSession } from '../editor/editor-session'
import { caretAt, openPage, press, type } from '../editor/testing'
import {
  execAddColumn,
  execAddRow,
  execDeleteColumn,
  execDeleteRow,
} from '../tables/commands/structure-commands'
import { execMoveRow, execToggleSortColumn, isSortActive } from '../tables/contents/row-order'
import { featuresOf } from '../tables/contents/table-attrs'
import { cellPosAt, type TableEditor, tablesIn } from '../tables/contents/table-place'
import { withInvariants } from './history-log'

// The clock stands still unless a test moves it, so nothing that waits for a timer runs by itself
// and no time passes between two letters.
beforeEach(() => {
  vi.useFakeTimers()
  // jsdom has no layout.
  Element.prototype.checkVisibility = () => false
  Element.prototype.scrollIntoView = () => {}
})
afterEach(() => {
  vi.useRealTimers()
})

/**
 * One block of each kind in which a caret may land: heading, marked text, list, table and plain
 * paragraphs. None of it looks like a numbered word, so the counts in check start at zero.
 */
const START =
  '<h1>План</h1><p>раз <strong>два</strong></p><ul><li><p>а</p></li><li><p>б</p></li></ul><table><tr><td><p>в</p></td><td><p>г</p></td></tr></table><p>конец</p>'

// Two write in one page. One of them also deletes his lines, goes back and forth, and starts anew; the
// other brings some of those lines back. TYPING_SEEDS=17 repeats a run, TYPING_SEEDS=1-1000 takes as many.
const [firstSeed = 1, lastSeed = firstSeed] = (process.env.TYPING_SEEDS ?? '1-20')
  .split('-')
  .map(Number)
/**
 * A single number leaves lastSeed at its default, firstSeed: "17" gives [17], while "1-20" gives
 * twenty seeds.
 */
const seeds = Array.from({ length: lastSeed - firstSeed + 1 }, (_, at) => firstSeed + at)

/**
 * One real session, whose undo is tested, and a second writer who exists only as text passed to
 * show. Words carry a running number, so check can tell for each one whether it was lost or
 * doubled.
 */
class Pair {
  /**
   * The number of the next own word, and so also how many were written. It goes on over a restart,
   * or a word would be used twice.
   */
  mine = 0
  theirs = 0
  private session: EditorSession
  /**
   * What a session last handed to its undo cache. It outlives the session, so that the next one
   * can load it.
   */
  private stored: Awaited<ReturnType<PageUndoCache['loadPersisted']>> = null

  constructor(private readonly random: () => number) {
    this.session = this.open(START)
  }

  private open(value: string): EditorSession {
    // Taken at opening: loadPersisted answers with the history that the session before has left,
    // even if this one has written a newer one by then.
    const { stored } = this
    const undoCache: PageUndoCache = {
      getNoteHistory: () => undefined,
      getNoteStepLog: () => undefined,
      setNoteHistoryFromStepLog: (_log, state) => {
        this.stored = state && { kind: 'note', state }
      },
      loadPersisted: async () => stored,
      onFlush: () => () => {},
    }
    return openPage(value, { itemId: 'n_1', undoCache })
  }

  /**
   * A whole number from 0 to count - 1. For a count of 0 it is 0, which deleteOwnLine relies on
   * when it finds no line.
   */
  below(count: number): number {
    return Math.floor(this.random() * count)
  }

  text(): string {
    return this.session.getValue()
  }

  write(): void {
    const { state, dispatch } = this.session.view
    const { $from } = TextSelection.near(state.doc.resolve(this.below(state.doc.content.size)))
    // The caret goes to the end of the textblock around the random place. In the middle it could
    // split a numbered word, and check would miss it.
    dispatch(state.tr.setSelection(TextSelection.create(state.doc, $from.end())))
    // Half of the time the word begins a new textblock. This is how lines come about that hold
    // nothing but own words, the ones deleteOwnLine looks for.
    if (this.below(2) === 0) press(this.session, 'Enter')
    // The underscore closes the number: without it a search for word 1 would also find words 10 to
    // 19.
    type(this.session, ` м${this.mine++}_`)
  }

  // Answers the text before.
  deleteOwnLine(): string {
    const before = this.text()
    const { state, dispatch } = this.session.view
    const lines: { from: number; to: number }[] = []
    // Looks only at the direct children of the page, so own words in a list or a table stay. A
    // line such as " м3_ м7_" matches, "раз м3_" does not, since it holds text of the start page.
    state.doc.forEach((line, from) => {
      const isOwn = /^( м\d+_)+$/.test(line.textContent)
      if (isOwn && line.isTextblock) lines.push({ from, to: from + line.nodeSize })
    })
    // Without such a line this is undefined and nothing is deleted. The text is answered all the
    // same.
    const line = lines[this.below(lines.length)]
    if (line) dispatch(state.tr.delete(line.from, line.to))
    return before
  }

  show(text: string): void {
    this.session.showValue(text)
  }

  moveBlock(): void {
    const { doc } = this.session.view.state
    const blocks = [...doc.children]
    // The block is taken out first and then put in at one of the places that remain. Of five
    // blocks four are left, with places 0 to 4, so it may land at the end or where it was.
    const [block] = blocks.splice(this.below(blocks.length), 1)
    const moved = blocks.toSpliced(this.below(blocks.length + 1), 0, block!)
    // Behind a table each window has a line.
    this.show(canonicalizeNoteDocForPersist(withInvariants(doc.copy(Fragment.from(moved)))))
  }

  writeBeside(): void {
    // The lookahead cuts before a tag without removing it, so joining the pieces gives the same
    // text again. It also cuts before a paragraph inside an entry or a cell, so the new one may
    // land in there.
    const blocks = this.text().split(/(?=<(?:p|ul|table)>)/)
    const at = this.below(blocks.length + 1)
    this.show(blocks.toSpliced(at, 0, `<p>и${this.theirs++}_</p>`).join(''))
  }

  go(way: 'undo' | 'redo', times = 100): void {
    // Ends at the first call that answers false, or after the given number of times. The page is
    // checked behind each single step, so a loss shows at the step that caused it.
    for (let time = 0; time < times && this.session[way](); time++) this.check()
  }

  async restart(): Promise<void> {
    const left = this.text()
    // The old session has to end before the new one opens: it hands over its log when destroyed,
    // and open reads what is stored at that moment.
    this.end()
    this.session = this.open(left)
    // Moves no time, but lets the promise of loadPersisted settle, so that the history is there
    // before the next random step.
    await vi.advanceTimersByTimeAsync(0)
  }

  end(): void {
    this.session.destroy()
  }

  /**
   * Throws if the page breaks its schema. The other writer's words must each be there exactly
   * once, as no undo here may take them. Own words may be missing, because they can be undone or
   * deleted, but none may stand there twice.
   */
  check(): void {
    this.session.view.state.doc.check()
    const text = this.text()
    const countOf = (word: string) => text.split(word).length - 1
    for (let word = 0; word < this.theirs; word++) expect(countOf(`и${word}_`)).toBe(1)
    for (let word = 0; word < this.mine; word++) expect(countOf(`м${word}_`)).toBeLessThan(2)
  }
}

/**
 * Each entry is as likely as the next, so writing comes up three times in ten. The entry that
 * shows the answer of deleteOwnLine plays the other writer bringing the line back.
 */
const ways: ((pair: Pair) => unknown)[] = [
  pair => pair.write(),
  pair => pair.write(),
  pair => pair.write(),
  pair => pair.writeBeside(),
  pair => pair.moveBlock(),
  pair => pair.show(pair.deleteOwnLine()),
  pair => pair.deleteOwnLine(),
  pair => pair.go('undo', 1 + pair.below(4)),
  pair => pair.go('redo', 1 + pair.below(4)),
  pair => pair.restart(),
]

it.each(seeds)('nothing is lost to an undo, nor there twice (seed %i)', async seed => {
  const pair = new Pair(randomOf(seed))
  for (let step = 0; step < 30; step++) {
    await ways[pair.below(ways.length)]?.(pair)
    pair.check()
  }
  // The random steps may have ended in the middle of the history. Going to its end first gives a
  // fixed text, to which undoing everything and redoing it has to lead back.
  pair.go('redo')
  const end = pair.text()
  pair.go('undo')
  pair.go('redo')
  expect(pair.text()).toBe(end)
  pair.end()
})

/**
 * A constant and not written in place, because by compares the act with it to tell an undo from a
 * change.
 */
const undo = (hand: EditorSession) => hand.undo()

// Both show the same table. Its first row and column name the others, and each value names its own.
class TableOfTwo {
  /**
   * Two real sessions, each with its own history. A value is the name of its row without the dot,
   * then that of its column: р1. and к1. give р1к1., so one in the wrong place is found by its
   * text alone.
   */
  readonly hands = [0, 1].map(() =>
    openPage(
      '<p>план</p><table><tr><th><p>итог</p></th><th><p>к1.</p></th><th><p>к2.</p></th></tr><tr><td><p>р1.</p></td><td><p>р1к1.</p></td><td><p>р1к2.</p></td></tr><tr><td><p>р2.</p></td><td><p>р2к1.</p></td><td><p>р2к2.</p></td></tr></table><p>конец</p>',
    ),
  )
  // Whether each step of a hand was made above the table. Null: here some can't be undone.
  private readonly isAbove = new Map(this.hands.map(hand => [hand, [] as (boolean | null)[]]))
  /**
   * Rows and columns share this count. The table begins with numbers 1 and 2, so the first new
   * name gets 3.
   */
  private names = 2

  constructor(private readonly random: () => number) {}

  below(count: number): number {
    return Math.floor(this.random() * count)
  }

  // Both are told what came of it.
  by(hand: EditorSession, act: (hand: EditorSession) => unknown): void {
    // The text is compared before and after the act. What stands in front of the table tells on
    // which side the change was made. An undo that changed nothing is passed on as null, and a
    // redo counts as a new step, since it can be undone again.
    const before = hand.getValue()
    act(hand)
    const text = hand.getValue()
    const isAbove = before.split('<table')[0] !== text.split('<table')[0]
    if (act === undo) this.checkUndone(hand, before === text ? null : isAbove)
    else if (before !== text) this.isAbove.get(hand)!.push(isAbove)
    // The hand that acted is shown its own text too, which must do no harm. Both pages are updated
    // before either is checked.
    for (const each of this.hands) each.showValue(text)
    for (const each of this.hands) this.check(each)
  }

  // Whoever has to do without a step sees that nothing happens, and no older one goes in its place.
  private checkUndone(hand: EditorSession, isAbove: boolean | null): void {
    // The steps of this hand, the latest last. Without a null on top, the side of the undone
    // change must be that of the latest step. A null says that some steps were dropped, but not
    // how many, so older ones are skipped until the side fits: with [true, false, null] an undo
    // above the table takes off null and false and ends at true. If none fits, the list runs out
    // and the test fails.
    const steps = this.isAbove.get(hand)!
    if (isAbove === null) {
      if (steps.length > 0) steps.push(null)
      return
    }
    let last = steps.pop()
    if (last === null) while (last !== undefined && last !== isAbove) last = steps.pop()
    expect(last).toBe(isAbove)
  }

  private caretIn({ view }: EditorSession, row: number, column: number): string {
    // Puts the caret at the end of the cell and answers its text. An empty answer stands for an
    // empty cell as well as for a missing one.
    const [place] = tablesIn(view.state.doc)
    const pos = place && cellPosAt(place, row, column)
    if (pos === null || pos === undefined) return ''
    const cell = view.state.doc.nodeAt(pos)
    // One before the end of the cell is still inside it. Searching backwards from there finds the
    // end of its last line.
    const caret = Selection.near(view.state.doc.resolve(pos + (cell?.nodeSize ?? 0) - 1), -1)
    view.dispatch(view.state.tr.setSelection(caret))
    return cell?.textContent ?? ''
  }

  private anywhere({ view }: EditorSession): [number, number] {
    // Leaves out row 0 and column 0, which hold the names. In a table of three rows this gives row
    // 1 or 2.
    const map = TableMap.get(tablesIn(view.state.doc)[0]!.table)
    return [1 + this.below(map.height - 1), 1 + this.below(map.width - 1)]
  }

  write(hand: EditorSession): void {
    const [row, column] = this.anywhere(hand)
    // Reading a name moves the caret as well, so the target cell has to be read last: typing goes
    // to where the last call left it. A filled cell is left as it is.
    const name = this.caretIn(hand, row, 0).replace('.', '') + this.caretIn(hand, 0, column)
    if (this.caretIn(hand, row, column) === '') type(hand, name)
  }

  writeAbove(hand: EditorSession): void {
    const { state, dispatch } = hand.view
    // Position 1 is the start of the first paragraph, so this changes only what is in front of the
    // table.
    dispatch(state.tr.setSelection(TextSelection.create(state.doc, 1)))
    type(hand, 'и')
  }

  addRow(hand: EditorSession): void {
    const [row] = this.anywhere(hand)
    this.caretIn(hand, row, 0)
    const { table } = tablesIn(hand.view.state.doc)[0]!
    // In a sorted table the new row is expected at the bottom, otherwise below the caret. With
    // three rows, the header included, the bottom is index 3.
    const place = isSortActive(table) ? table.childCount : row + 1
    execAddRow(this.naming(hand, place, 0), 'below')
  }

  addColumn(hand: EditorSession): void {
    const [, column] = this.anywhere(hand)
    this.caretIn(hand, 0, column)
    execAddColumn(this.naming(hand, 0, column + 1), 'right')
  }

  // In the same step: nobody could tell two empty ones apart.
  private naming({ view }: EditorSession, row: number, column: number): TableEditor {
    // The command gets an editor whose dispatch adds the name to the command's own transaction.
    // The place is looked up in tr.doc, because the new cell exists only there, and + 2 steps over
    // the openings of the cell and its paragraph.
    const dispatch = (tr: Transaction) => {
      const pos = cellPosAt(tablesIn(tr.doc)[0]!, row, column) ?? 0
      view.dispatch(tr.insertText(`${row === 0 ? 'к' : 'р'}${++this.names}.`, pos + 2))
    }
    return { state: view.state, dispatch, focus() {} }
  }

  deleteLine(hand: EditorSession): void {
    const [row, column] = this.anywhere(hand)
    const { width, height } = TableMap.get(tablesIn(hand.view.state.doc)[0]!.table)
    this.caretIn(hand, row, column)
    // A row goes only if more than two are left, and so does a column, which keeps the names and
    // at least one line of values. When a row was drawn but can't go, a column is tried.
    if (this.below(2) === 0 && height > 2) execDeleteRow(hand.view)
    else if (width > 2) execDeleteColumn(hand.view)
  }

  clear(hand: EditorSession): void {
    const [row, column] = this.anywhere(hand)
    this.caretIn(hand, row, column)
    const { state, dispatch } = hand.view
    const { $from } = state.selection
    // Empties the line with the caret and leaves the cell, so that write may fill it again.
    dispatch(state.tr.delete($from.start(), $from.end()))
  }

  sort({ view }: EditorSession): void {
    const { table } = tablesIn(view.state.doc)[0]!
    execToggleSortColumn(view, this.below(TableMap.get(table).width))
  }

  moveRow({ view }: EditorSession): void {
    const { table, tablePos } = tablesIn(view.state.doc)[0]!
    // The header isn't counted. With two rows below it the first number is 0 or 1 and the second 0
    // to 2.
    const rows = table.childCount - 1
    execMoveRow(view, tablePos, this.below(rows), this.below(rows + 1))
  }

  check({ view }: EditorSession): void {
    view.state.doc.check()
    const { table } = tablesIn(view.state.doc)[0]!
    // The map lists overlapping cells and rows of unequal length as problems; null means that the
    // table is regular. The sort buttons must fit it too: one for each column, or none where
    // sorting is off.
    expect(TableMap.get(table).problems).toBeNull()
    const { length } = view.dom.querySelectorAll('.note-table-sort')
    expect(length).toBe(featuresOf(table).sortEnabled ? TableMap.get(table).width : 0)
    const [head = [], ...rows] = table.children.map(row =>
      row.children.map(cell => cell.textContent),
    )
    // No name may occur twice: a row or column that an undo brought back beside itself would show
    // here.
    const names = [...head, ...rows.map(([name = '']) => name)]
    expect(names).toEqual([...new Set(names)])
    for (const [name = '', ...values] of rows) {
      // The first cell is cut off from values, so value 0 belongs to head[1]. Empty cells are
      // passed over, as clearing and new lines leave them.
      values.forEach((value, at) => {
        if (value) expect(value).toBe(name.replace('.', '') + head[at + 1])
      })
    }
  }
}

it.each(seeds)('in a table of two each value stays in its row and column (seed %i)', seed => {
  const pair = new TableOfTwo(randomOf(seed))
  const ways: ((hand: EditorSession) => unknown)[] = [
    hand => pair.write(hand),
    hand => pair.write(hand),
    hand => pair.writeAbove(hand),
    hand => pair.addRow(hand),
    hand => pair.addColumn(hand),
    hand => pair.deleteLine(hand),
    hand => pair.clear(hand),
    hand => pair.sort(hand),
    hand => pair.moveRow(hand),
    undo,
    undo,
    hand => hand.redo(),
  ]
  for (let step = 0; step < 30; step++) {
    pair.by(pair.hands[pair.below(2)]!, ways[pair.below(ways.length)]!)
  }
  // At last each hand undoes all it can, then redoes it, and both pages are checked after each
  // step.
  for (const way of ['undo', 'redo'] as const) {
    for (const hand of pair.hands) {
      for (let isDone = true; isDone; ) {
        pair.by(hand, each => {
          isDone = each[way]()
        })
      }
    }
  }
  for (const hand of pair.hands) hand.destroy()
})

/**
 * Each run of characters without a blank becomes a cell. The "_" may only go afterwards: removed
 * earlier, it would leave nothing to make the empty cell from.
 */
const rowsOf = (...rows: string[]) =>
  rows
    .map(row => `<tr>${row.replace(/\S+/g, '<td><p>$&</p></td>')}</tr>`.replace(/_/g, ''))
    .join('')
const tableOf = (...rows: string[]) => `<p>план</p><table>${rowsOf(...rows)}</table><p>конец</p>`

// He has written "!" above the table before. "_" is an empty cell.
it.each<[string, (view: EditorView) => unknown, string[], string[]]>([
  [
    'a column comes back without moving a value that was written meanwhile',
    execDeleteColumn,
    ['кто вес', 'а 2', '_ 7'],
    ['кто цена вес', 'а 1 2', '_ _ 7'],
  ],
  [
    'a new column goes from a row of somebody else, too',
    view => execAddColumn(view, 'left'),
    ['кто _ цена вес', 'а _ 1 2', '_ _ _ 7'],
    ['кто цена вес', 'а 1 2', '_ _ 7'],
  ],
  [
    'a new column stays for what somebody has written in it',
    view => execAddColumn(view, 'left'),
    ['кто _ цена вес', 'а _ 1 2', '_ 7 _ _'],
    ['кто _ цена вес', 'а _ 1 2', '_ 7 _ _'],
  ],
  [
    'a row in which somebody was writing stands there once',
    execDeleteRow,
    ['кто цена вес', 'а 1 25'],
    ['кто цена вес', 'а 1 25'],
  ],
])('behind a change by another hand %s', (_name, act, theirs, undone) => {
  const session = openPage(tableOf('кто цена вес', 'а 1 2'))
  caretAt(session, 'план')
  type(session, '!')
  caretAt(session, '1')
  act(session.view)
  // The other hand has already seen the "!", so its text has to contain it. Otherwise it would
  // look as if he had deleted it.
  session.showValue(tableOf(...theirs).replace('план', 'план!'))
  const rows = () =>
    tablesIn(session.view.state.doc)[0]?.table.children.map(row =>
      row.children.map(({ textContent }) => textContent || '_').join(' '),
    )
  // Undoes the change to the table and the older "!" as well. The paragraph without it shows that
  // the older step was still reached.
  while (session.undo());
  expect(rows()).toEqual(undone)
  expect(session.getValue()).toContain('<p>план</p>')
  while (session.redo());
  expect(rows()).toEqual(theirs)
  session.destroy()
})

const sorted = (...rows: string[]) => `<table>${rowsOf('что сколько')}${rowsOf(...rows)}</table>`
const listOf = (...entries: string[]) =>
  `<ul>${entries.map(entry => `<li><p>${entry}</p></li>`).join('')}</ul>`
const codeOf = (text: string) => `<div class="note-code-block" data-lang="js">${text}</div>`

const columnsOf = (...columns: string[]) => {
  const written = columns.map(each => `<div class="note-layout-col"><p>${each}</p></div>`)
  return `<div class="note-layout"><div class="note-layout-row">${written.join('')}</div></div>`
}

// He has written "!" above it before.
it.each<[string, string, string, string, string]>([
  [
    'a row, and the table is sorted',
    sorted('в 3', 'б 2', 'а 1'),
    sorted('в 3', 'а 1'),
    sorted('а 1', 'в 3'),
    sorted('б 2', 'а 1', 'в 3'),
  ],
  [
    'a value, and the table is sorted',
    sorted('в 3', 'б 2', 'а 1'),
    sorted('в 3', 'б _', 'а 1'),
    sorted('а 1', 'б _', 'в 3'),
    sorted('а 1', 'б 2', 'в 3'),
  ],
  [
    'a word, and the table is sorted',
    sorted('в 3кг', 'а 1кг'),
    sorted('в 3кг', 'а 1'),
    sorted('а 1', 'в 3кг'),
    sorted('а 1кг', 'в 3кг'),
  ],
  [
    'an entry, and the list is sorted',
    listOf('в', 'б', 'а'),
    listOf('в', 'а'),
    listOf('а', 'в'),
    listOf('б', 'а', 'в'),
  ],
  [
    'a word of an entry, and the list is sorted',
    listOf('в три', 'б два', 'а один'),
    listOf('в три', 'б', 'а один'),
    listOf('а один', 'б', 'в три'),
    listOf('а один', 'б два', 'в три'),
  ],
  [
    'a word of a paragraph, and that is moved',
    '<p>раз два</p><p>три</p><p>пять</p>',
    '<p>раз</p><p>три</p><p>пять</p>',
    '<p>три</p><p>пять</p><p>раз</p>',
    '<p>три</p><p>пять</p><p>раз два</p>',
  ],
  [
    'a word of code, and that is moved',
    `${codeOf('let a')}<p>три</p><p>пять</p>`,
    `${codeOf('let')}<p>три</p><p>пять</p>`,
    `<p>три</p><p>пять</p>${codeOf('let')}`,
    `<p>три</p><p>пять</p>${codeOf('let a')}`,
  ],
  [
    'a word beside which a column comes',
    columnsOf('раз два', 'три'),
    columnsOf('раз', 'три'),
    columnsOf('новое', 'раз', 'три'),
    columnsOf('новое', 'раз два', 'три'),
  ],
  [
    'a column, and the other one is written in',
    columnsOf('раз', 'два', 'три'),
    columnsOf('раз', 'три'),
    columnsOf('раз и', 'три'),
    columnsOf('раз и', 'два', 'три'),
  ],
  [
    'a word of a column, and the other one is written in, and a paragraph behind is moved',
    `${columnsOf('раз два', 'три')}<p>пять</p><p>шесть</p>`,
    `${columnsOf('раз', 'три')}<p>пять</p><p>шесть</p>`,
    `${columnsOf('раз', 'три и')}<p>шесть</p><p>пять</p>`,
    `${columnsOf('раз два', 'три и')}<p>шесть</p><p>пять</p>`,
  ],
  [
    'a word of a row, and another row is written in and all are sorted',
    sorted('в 3кг', 'б 2', 'а 1кг'),
    sorted('в 3', 'б 2', 'а 1кг'),
    sorted('а 1кг', 'б 2кг', 'в 3'),
    sorted('а 1кг', 'б 2кг', 'в 3кг'),
  ],
])('takes back %s by another hand', (_name, began, changed, theirs, undone) => {
  // Sends the text through a page of its own, so that it is in the form getValue gives and can be
  // compared as a string.
  const text = (body: string) => {
    const page = openPage(`<p>план!</p>${body}<p>конец</p>`)
    const html = page.getValue()
    page.destroy()
    return html
  }
  const session = openPage(text(began).replace('!', ''))
  caretAt(session, 'план')
  type(session, '!')
  const { state, dispatch } = session.view
  // The part in which the two pages differ. Replacing just that in one transaction makes the
  // change one step of the history, as if done by hand.
  const range = docReplaceRange(state.doc, htmlToDoc(text(changed)))!
  dispatch(
    state.tr.replace(
      range.start,
      range.endA,
      htmlToDoc(text(changed)).slice(range.start, range.endB),
    ),
  )
  expect(session.getValue()).toBe(text(changed))
  session.showValue(text(theirs))
  // Undone in a page that the other hand has since rearranged. In the first case the row б stood
  // right before а, and that is where it returns, although the rows are now in the opposite order.
  session.undo()
  expect(session.getValue()).toBe(text(undone))
  session.redo()
  expect(session.getValue()).toBe(text(theirs))
  // The first takes back the change again, the second the "!" written before it.
  session.undo()
  session.undo()
  expect(session.getValue()).toBe(text(undone).replace('!', ''))
  session.destroy()
})

it('a step that is no more is told of, and no older one is undone in its place', () => {
  const session = openPage('<p>раз</p><p>два</p>')
  for (const word of ['раз', 'два']) {
    caretAt(session, word)
    type(session, '!')
  }
  // The second line is replaced, so the latest step has nothing left to act on, while the step in
  // the first line still has.
  session.showValue('<p>раз!</p><p>снова</p>')
  expect(session.undo()).toBe(true)
  expect(session.getValue()).toBe('<p>раз!</p><p>снова</p>')
  expect(useToastStore.getState().toasts).toMatchObject([
    { message: expect.stringContaining('Шаг пропущен') },
  ])
  session.undo()
  expect(session.getValue()).toBe('<p>раз</p><p>снова</p>')
  session.redo()
  // Also where it was the only one.
  session.showValue('<p>иначе</p><p>снова</p>')
  // The skipped step still answers true, as it used up the undo. Only the next finds nothing and
  // answers false.
  expect([session.undo(), session.undo()]).toEqual([true, false])
  // Still a single toast, after a second skipped step.
  expect(useToastStore.getState().toasts).toHaveLength(1)
  session.destroy()
})

it('the blank before a word that was taken back is no step to tell of', () => {
  const session = openPage('<p>раз</p><p>два</p><p>три</p>')
  caretAt(session, 'раз')
  type(session, ' и')
  session.showValue('<p>два</p><p>три</p><p>раз и</p>')
  // One undo covers both the word and its blank, although a blank ends a typing step in the
  // tracker. The next answers false and doesn't report the blank as skipped.
  expect(session.undo()).toBe(true)
  expect(session.getValue()).toBe('<p>два</p><p>три</p><p>раз</p>')
  expect(session.undo()).toBe(false)
  session.destroy()
})

it('a line that was written anew elsewhere keeps only its own steps', () => {
  const session = openPage('<p>раз</p><p>два</p><p>три</p>')
  for (const word of ['раз', 'два', 'три']) {
    caretAt(session, word)
    type(session, '!')
  }
  session.showValue('<p>раз!</p><p>снова</p><p>три!</p>')
  // The step of the middle line is passed over on the way, and the ones on both sides of it still
  // work.
  while (session.undo());
  expect(session.getValue()).toBe('<p>раз</p><p>снова</p><p>три</p>')
  while (session.redo());
  expect(session.getValue()).toBe('<p>раз!</p><p>снова</p><p>три!</p>')
  session.destroy()
})

it.each([
  ['code', '<div class="note-code-block" data-lang="js">let sum = 1</div>', 'sum = 1', 'sum = 12'],
  [
    'a picture',
    '<figure class="note-img-figure"><img data-attachment-id="a" src="a.png"><figcaption class="note-img-caption">дом</figcaption></figure>',
    'дом',
    'дом у моря',
  ],
])(
  '%s in which somebody was writing as it was deleted stands there once',
  (_n, block, old, now) => {
    const session = openPage(`<p>раз</p>${block}<p>два</p>`)
    const whole = session.getValue()
    const { state, dispatch } = session.view
    // The paragraph takes up 0 to 5, two for its borders and three letters, so 5 to 6 is the block
    // behind it. The text saved before still holds that block, which the other hand shows again
    // with new words.
    dispatch(state.tr.delete(5, 6))
    session.showValue(whole.replaceAll(old, now))
    const shown = session.getValue()
    session.undo()
    expect(session.getValue()).toBe(shown)
    session.destroy()
  },
)

it('a picture deleted by a slip comes back beside what others have written there', () => {
  const [picture, line] = ['<img data-attachment-id="a" src="a.png">', '<p>новое</p>']
  const session = openPage(`<p>раз</p>${picture}<p>два</p>`)
  const { state, dispatch } = session.view
  dispatch(state.tr.delete(5, 6))
  // Unlike above, the other text has no picture, so the undo must bring it back and keep the new
  // line. Which of the two comes first is left open.
  session.showValue(`<p>раз</p>${line}<p>два</p>`)
  session.undo()
  expect(session.getValue()).toContain(line)
  expect(session.getValue()).toContain('a.png')
  session.destroy()
})

it('a deleted word that others have brought back stands there once', () => {
  const session = openPage('<p>раз два три</p>')
  const { state, dispatch } = session.view
  // Text starts at 1, so "раз" ends at 4 and the blank with "два" reaches from there to 8.
  dispatch(state.tr.delete(4, 8))
  session.showValue('<p>раз два три</p>')
  session.undo()
  expect(session.getValue()).toBe('<p>раз два три</p>')
  session.destroy()
})

// For each step behind each change of others a long page is copied.
it('a word is one step, however many letters it has', () => {
  const logs: unknown[] = []
  const undoCache: PageUndoCache = {
    getNoteHistory: () => undefined,
    getNoteStepLog: () => undefined,
    setNoteHistoryFromStepLog: step => logs.push(step?.log),
    loadPersisted: async () => null,
    onFlush: () => () => {},
  }
  const session = openPage('<p>раз</p>', { itemId: 'n_1', undoCache })
  caretAt(session, 'раз')
  type(session, 'два')
  session.destroy()
  // The lists must match in length too: one group with one step. The three letters were put in at
  // 4, so taking them back removes 4 to 7 at once.
  expect(logs).toMatchObject([
    { groups: [{ steps: [{ from: 4 }], inverted: [{ from: 4, to: 7 }] }] },
  ])
})
