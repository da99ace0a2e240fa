// @vitest-environment jsdom
import { type Node, Slice } from 'prosemirror-model'
import { Selection, TextSelection } from 'prosemirror-state'
import { CellSelection, TableMap } from 'prosemirror-tables'
import { afterEach, beforeAll, expect, it, vi } from 'vitest'
import { randomOf } from '../../../shared/editor/testing'
import { writeBlock } from '../../../shared/editor/write-html'
import { asShown } from '../../../shared/editor/written-totals'
import { execToggleMark, setBlockAlign, toggleBulletList } from '../commands'
import { forgetCaret } from '../core/late-caret'
import type { EditorSession } from '../editor/editor-session'
import { caretAt, openPage, press, type } from '../editor/testing'
import { execSetColumnFilter, execToggleTableFilter } from './commands/feature-commands'
import {
  execAddColumn,
  execAddRow,
  execDeleteColumn,
  execDeleteRow,
  execMergeCells,
  execSelectColumn,
  execSelectRow,
  execSplitCell,
} from './commands/structure-commands'
import { hiddenRows, isRowHidden } from './contents/filter-plugin'
import { activeFilters } from './contents/filters'
import {
  execMoveRow,
  execToggleHeaderRow,
  execToggleSortColumn,
  execToggleTableSort,
  isSortActive,
} from './contents/row-order'
import { featuresOf, tableHasHeaderRow } from './contents/table-attrs'
import { cellPosAt, safeSelectedRect, tablesIn } from './contents/table-place'

// Whatever one does in a table, each value stays in its row and column, and undo leads back to
// where it began. TYPING_SEEDS=17 repeats a walk, TYPING_SEEDS=1-1000 takes as many.
const [firstSeed = 1, lastSeed = firstSeed] = (process.env.TYPING_SEEDS ?? '1-40')
  .split('-')
  .map(Number)
/**
 * A single number leaves lastSeed equal to firstSeed, which makes one walk; 3-5 makes 5 - 3 + 1 =
 * 3 walks, with the seeds 3, 4 and 5.
 */
const seeds = Array.from({ length: lastSeed - firstSeed + 1 }, (_, at) => firstSeed + at)
// Few enough for all of them to be kept.
const STEPS = 25

// Each value is a letter of its own.
const VALUE = /[\u4e00-\u9fff]/g

let page: EditorSession | undefined
beforeAll(() => {
  // jsdom has no layout.
  Range.prototype.getClientRects = () => document.body.getClientRects()
  Range.prototype.getBoundingClientRect = () => document.body.getBoundingClientRect()
  Element.prototype.checkVisibility = () => false
})
afterEach(() => {
  page?.destroy()
  page = undefined
})

/**
 * Each string is a row and each word in it a cell, so 'а б' gives two cells. An empty cell can't
 * be written this way.
 */
const rowsOf = (...rows: string[]) =>
  rows.map(row => `<tr>${row.replace(/\S+/g, '<td><p>$&</p></td>')}</tr>`).join('')

// "|" is the caret. So many cells are selected then, and what one types goes into the first.
it.each([
  [
    'by words, from the first cell of a row',
    'а б',
    '|в г',
    ['Control+ArrowLeft'],
    1,
    ['а б', 'ёв г'],
  ],
  ['by words, to the cell before', 'а б', 'в |г', ['Control+ArrowLeft'], 2, ['а б', 'в ё']],
  ['up, in the top row', 'а бв|г', 'д е', ['ArrowUp'], 1, ['а ёг', 'д е']],
  ['down, in the last row', 'а б', 'в г|д', ['ArrowDown'], 1, ['а б', 'в гё']],
  ['beyond the edge', 'а б|', 'в г', ['ArrowDown', 'ArrowDown', 'ArrowRight'], 2, ['а ё', 'в г']],
])('a selection with Shift stays in the table: %s', (_name, one, other, keys, cells, rows) => {
  const session = openPage(`<p>до</p><table>${rowsOf(one, other)}</table>`)
  page = session
  const { view } = session
  let caret = 0
  view.state.doc.descendants(({ text }, pos) => {
    if (text?.includes('|')) caret = pos + text.indexOf('|')
  })
  // The mark goes and the caret comes in one transaction. The position was found before the
  // deletion but stays right, as only what lies behind it moves.
  const { tr } = view.state
  tr.delete(caret, caret + 1)
  view.dispatch(tr.setSelection(TextSelection.create(tr.doc, caret)))
  for (const key of keys) {
    // 'Control+ArrowLeft' becomes 'ArrowLeft', and since the two differ, ctrlKey is set; a plain
    // arrow stays equal to its key.
    const arrow = key.replace('Control+', '')
    expect(press(session, arrow, { shiftKey: true, ctrlKey: arrow !== key })).toBe(true)
  }
  // A selection of cells has a range for each cell, while one of text has a single range. So 1
  // stands for text within a cell, where what lies behind the caret outlives the typing, as the г
  // in 'ёг' does.
  expect(view.state.selection.ranges).toHaveLength(cells)
  type(session, 'ё')
  const written = tablesIn(view.state.doc)[0]?.table.children ?? []
  expect(written.map(row => row.children.map(textOf).join(' '))).toEqual(rows)
})

it('cells stay selected when the browser tells late what it shows of them', () => {
  page = openPage(`<table>${rowsOf('а', 'б')}</table><p>конец</p>`)
  const { view } = page
  // Only an element that is in the document can take the focus.
  document.body.append(view.dom)
  view.focus()
  const { doc, tr } = view.state
  // The table begins at 0, its first row at 1 and the first cell at 2. That cell is 5 long, a
  // letter within a paragraph within the cell, so it ends at 7, the row at 8, and the second row's
  // cell begins at 9.
  view.dispatch(tr.setSelection(CellSelection.create(doc, 2, 9)))
  forgetCaret(view)
  view.dom.dispatchEvent(new KeyboardEvent('keydown', { key: 'Control' }))
  expect(view.state.selection.ranges).toHaveLength(2)
})

it.each([
  ['', true],
  ['data-table-sort="true"', false],
])(
  'rows of a table can be dragged by their numbers, unless it is to be sorted: %s',
  (sort, can) => {
    page = openPage(`<table data-row-numbers="true" ${sort}>${rowsOf('а', 'б')}</table>`)
    const { dom } = page.view
    const press = new MouseEvent('mousedown', { bubbles: true })
    dom.querySelector('.note-table-rownum-badge')?.dispatchEvent(press)
    // buttons: 1 says that the main button is still held, which makes the move a drag.
    window.dispatchEvent(new MouseEvent('mousemove', { buttons: 1, clientY: 9 }))
    expect(dom.matches('.note-table-row-dragging')).toBe(can)
  },
)

it('the numbers of rows pass over those that a merged cell reaches into, on paper, too', () => {
  const session = openPage(
    `<table data-row-numbers="true">${rowsOf('а', 'б', 'в', 'г', 'д')}</table>`,
  )
  page = session
  const { view } = session
  const numbers = () =>
    [...view.dom.querySelectorAll('.note-table-rownum-badge')].map(badge => badge.textContent)
  const merge = (from: number, to: number) => {
    const { doc, tr } = view.state
    // Looked up in the current document each time, since the merge before has changed the
    // positions.
    const cellPos = (row: number) => cellPosAt(tablesIn(doc)[0]!, row, 0)!
    view.dispatch(tr.setSelection(CellSelection.create(doc, cellPos(from), cellPos(to))))
    execMergeCells(view)
  }
  // Rows 2 and 3 now share a cell, so five rows carry four numbers. The next merge joins rows 0
  // and 1 and leaves three.
  merge(2, 3)
  expect(numbers()).toEqual(['1', '2', '3', '4'])
  merge(0, 1)
  expect(numbers()).toEqual(['1', '2', '3'])
  const paper = asShown(writeBlock(tablesIn(view.state.doc)[0]!.table), 'ru')
  const written = [...paper.matchAll(/row-number">(\d*)/g)].map(([, number]) => number)
  // In the written page the rows that a merged cell reaches into are still there, with an empty
  // number: the second and the fourth of the five.
  expect(written).toEqual(['1', '', '2', '', '3'])
})

it('cells that hold a picture or a file are emptied, too, and written over', () => {
  const picture = '<figure class="note-img-figure note-img-right"><img src="a"></figure>'
  const file = '<div class="note-file-chip" data-filename="a.pdf"></div>'
  const right = '<p style="text-align: right">а</p>'
  const cells = [picture, file, `<p>а</p>${picture}`, right].map(held => `<td>${held}</td>`)
  const session = openPage(`<table><tr>${cells.join('')}</tr></table>`)
  page = session
  const { view } = session
  // For each cell of the row its text, followed by the name and alignment of every block in it, so
  // a picture left behind would show up as a further block.
  const lines = () =>
    view.state.doc.firstChild?.firstChild?.children.map(cell => [
      textOf(cell),
      ...cell.children.map(({ type, attrs }) => [type.name, attrs.align]),
    ])
  const empty = ['', ['paragraph', null]]
  caretAt(session, 'а')
  execSelectRow(view)
  press(session, 'Delete')
  // Each cell comes down to one empty paragraph. The last one was a paragraph before and keeps its
  // alignment.
  expect(lines()).toEqual([empty, empty, empty, ['', ['paragraph', 'right']]])
  // Brings the pictures and the file back, so typing over them starts from the same cells as
  // deleting did.
  session.undo()
  execSelectRow(view)
  type(session, 'б')
  expect(lines()?.[0]).toEqual(['б', ['paragraph', null]])
})

it('Tab in the last row makes a new one, also when somebody has put one below in that moment', () => {
  const now = vi.spyOn(Date, 'now')
  const table = (...rows: string[]) => `<table>${rowsOf(...rows)}</table><p>конец</p>`
  // Opens a page, lets a second row arrive from outside, waits by the mocked clock and presses Tab
  // twice: once to get from the first cell to the second, once to leave the last cell of the row.
  const written = (waitedMs: number) => {
    now.mockReturnValue(1e12)
    const session = openPage(table('а 1'))
    page = session
    caretAt(session, 'а')
    session.showValue(table('а 1', 'б 2'))
    now.mockReturnValue(1e12 + waitedMs)
    press(session, 'Tab')
    press(session, 'Tab')
    type(session, 'в')
    return tablesIn(session.view.state.doc)[0]?.table.children.map(textOf)
  }
  // After 100 ms the row that has just come isn't taken for the goal, and a third row is made
  // between nothing and the end. After 2000 ms the caret goes into the row that came, and the
  // letter replaces its б.
  expect(written(100)).toEqual(['а1', 'б2', 'в'])
  // He has seen it, and goes there.
  expect(written(2000)).toEqual(['а1', 'в2'])
  now.mockRestore()
})

interface Place {
  row: number
  column: number
}

// A value can be pasted into several cells.
type Places = Map<string, Place[]>

// In the first place of a merged cell.
function placesIn(table: Node): Places {
  const places: Places = new Map()
  const map = TableMap.get(table)
  // A merged cell fills several places of the map with the same offset; the set visits it once, so
  // its values aren't counted twice.
  for (const offset of new Set(map.map)) {
    const { left, top } = map.findCell(offset)
    for (const [value] of textOf(table.nodeAt(offset)).matchAll(VALUE)) {
      places.set(value, [...(places.get(value) ?? []), { row: top, column: left }])
    }
  }
  return places
}

/**
 * Leaves out values that stand in several places, since nobody could say which of the copies ought
 * to have moved where.
 */
function onlyOnce(places: Places): [string, Place][] {
  return [...places].flatMap(([value, [place, ...more]]) =>
    place && more.length === 0 ? [[value, place] as const] : [],
  )
}

function textOf(node: Node | null): string {
  return node?.textContent ?? ''
}

function valuesIn(text: string): string[] {
  return [...text.matchAll(VALUE)].map(([value]) => value)
}

// Where a value of before stands now. Null: it is gone, or anywhere.
type Move = (place: Place, value: string, now: Places) => Place | null

/**
 * The expectation for whatever should leave rows and columns as they are, and for commands that
 * did nothing.
 */
const stay: Move = place => place

it.each(seeds)('values stay in their row and column on walk %i', seed => {
  // Every choice of the walk is drawn from this one source, so the same seed gives the same walk.
  // A draw added or left out shifts all that come after it.
  const random = randomOf(seed)
  // A whole number from 0 up to count - 1: below(3) gives 0, 1 or 2.
  const below = (count: number) => Math.floor(random() * count)
  // The list must not be empty, or the result is undefined in spite of its type.
  const pick = <T>(list: readonly T[]): T => list[below(list.length)]!
  let count = 0
  // Counts up from the first letter that VALUE matches and never repeats one, so a letter found
  // later tells which cell or line it came from.
  const value = () => String.fromCharCode(0x4e00 + count++)

  // From 2 to 4 columns and from 2 to 5 rows.
  const [width, height] = [2 + below(3), 2 + below(4)]
  const headTag = pick(['th', 'td'])
  const rows = Array.from({ length: height }, (_, row) => {
    const tag = row === 0 ? headTag : 'td'
    // Not all rows are equally long.
    const cells = Array.from({ length: width - (below(7) ? 0 : 1) }, () => {
      // On average one cell in nine reaches over two columns or two rows.
      const span = below(9) ? '' : pick([' colspan="2"', ' rowspan="2"'])
      return `<${tag}${span}><p>${value()}</p></${tag}>`
    })
    return `<tr>${cells.join('')}</tr>`
  })
  const line = () => `<p>${value()}</p>`
  const around = pick([
    (table: string) => table,
    (table: string) => line() + table,
    (table: string) => `<blockquote>${table}${line()}</blockquote>`,
    (table: string) =>
      `<div class="note-layout"><div class="note-layout-row"><div class="note-layout-col">${table}</div><div class="note-layout-col">${line()}</div></div></div>`,
  ])
  const session = openPage(around(`<table>${rows.join('')}</table>`) + line())
  page = session
  const { view } = session
  // Kept for the end, where undoing everything has to lead back to it.
  const start = view.state.doc

  const tablePlace = () => tablesIn(view.state.doc)[0]!
  const anyCell = () => {
    const { table, tablePos } = tablePlace()
    // The map counts from inside the table, hence the 1. A merged cell is in it several times and
    // is picked more often for that.
    return view.state.doc.resolve(tablePos + 1 + pick(TableMap.get(table).map))
  }
  // Null outside a table, despite the mark: call it only while the selection is in one, or test
  // the result as 'move cells' does.
  const rect = () => safeSelectedRect(view.state)!
  const select = (selection: Selection) => view.dispatch(view.state.tr.setSelection(selection))
  const arrows = ['ArrowUp', 'ArrowDown', 'ArrowLeft', 'ArrowRight']

  // The ways to select something. Each step picks one of them by its key, so a new entry takes
  // part without further changes, though it alters the walks of known seeds.
  const selections = {
    caret() {
      const $cell = anyCell()
      // The last position inside the cell: one at 10 with a size of 5 ends at 15, so this is 14.
      // From there the search for a caret goes backwards, from the beginning it goes forwards.
      const end = $cell.pos + ($cell.nodeAfter?.nodeSize ?? 0) - 1
      const [at, dir] = pick([[$cell.pos + 1, 1] as const, [end, -1] as const])
      select(Selection.near(view.state.doc.resolve(at), dir))
    },
    // As the browser extends it by keys that the editor leaves to it, or by a press with Shift.
    text() {
      const { doc } = view.state
      // Places in rows that a filter hides are left out, as nobody could put a caret there.
      const isShown = (pos: number) => hiddenRows(view.state, { from: pos, to: pos }).size === 0
      const places = placesToWrite(doc).filter(isShown)
      select(TextSelection.create(doc, pick(places), pick(places)))
    },
    cells: () => select(new CellSelection(anyCell(), anyCell())),
    keys() {
      selections.caret()
      // Between one and three presses, each with an arrow of its own and in one case of three with
      // Control, so a selection can grow, shrink and turn.
      for (let times = 1 + below(3); times > 0; times--) {
        press(session, pick(arrows), { shiftKey: true, ctrlKey: below(3) === 0 })
      }
    },
    all() {
      selections.caret()
      for (let times = 1 + below(3); times > 0; times--) press(session, 'a', { ctrlKey: true })
    },
    line() {
      selections.caret()
      pick([execSelectRow, execSelectColumn])(view)
    },
  }

  const shownRows = () => {
    const { table, tablePos } = tablePlace()
    const rows = table.children.map((_, row) => row)
    return rows.filter(row => !isRowHidden(view.state, tablePos, row))
  }

  const hiddenLines = () => {
    const shown = shownRows()
    // Gives the rows themselves, not their numbers, so that they can be compared with the table
    // after a step.
    return tablePlace().table.children.filter((_, row) => !shown.includes(row))
  }

  // Rows in another order: each stays whole.
  const inOtherOrder = (known: Places, isKept: (place: Place) => boolean = () => true): Move => {
    // Follows a row by one value that stood in it. If the letter kept for row 2 is now in row 0,
    // every value of row 2 is expected in row 0, in its old column. A row without such a letter
    // gives null and isn't checked. isKept leaves out values that the command itself removes,
    // since they would lead nowhere.
    const kept = onlyOnce(known).filter(([, place]) => isKept(place))
    const first = new Map(kept.map(([value, { row }]) => [row, value]))
    return ({ row, column }, _value, now) => {
      const [found] = now.get(first.get(row) ?? '') ?? []
      return found ? { row: found.row, column } : null
    }
  }
  const take = (kind: 'copy' | 'cut') => {
    const copied = new Map<string, string>()
    // Remembers what the editor puts on the clipboard by its kind; a plain event carries it, and
    // what wasn't written is read back as empty text.
    const clipboardData = {
      clearData() {},
      setData: (kind: string, text: string) => copied.set(kind, text),
    }
    const event = new Event(kind, { bubbles: true, cancelable: true })
    view.dom.dispatchEvent(Object.assign(event, { clipboardData }))
    return { html: copied.get('text/html') ?? '', text: copied.get('text/plain') ?? '' }
  }
  const copy = () => {
    // Collected before copying. None of the values in hidden rows may turn up in the copied text.
    const hidden = hiddenLines().flatMap(line => valuesIn(textOf(line)))
    expect(valuesIn(take('copy').text).filter(value => hidden.includes(value))).toEqual([])
  }
  // Nothing is gone that wouldn't come back with a paste.
  const cut = () => {
    const before = valuesIn(view.state.doc.textContent)
    const { html, text } = take('cut')
    // What is still in the page and what went to the clipboard are taken together: each letter of
    // before has to be in one of them.
    const left = valuesIn(view.state.doc.textContent + text)
    expect(before.filter(value => !left.includes(value))).toEqual([])
    return html
  }
  const paste = (kind: 'text/html' | 'text/plain', text: string) => {
    // Answers only for the kind that is pasted, so the editor can't fall back on another one.
    const clipboardData = { getData: (wanted: string) => (wanted === kind ? text : ''), items: [] }
    const event = Object.assign(new Event('paste'), { clipboardData }) as unknown as ClipboardEvent
    if (kind === 'text/html') view.pasteHTML(text, event)
    else view.pasteText(text, event)
  }

  // What is typed and pasted changes no row and no column.
  const inText: Record<string, () => void> = {
    type: () => type(session, value()),
    copy,
    cut,
    'change its looks': () => {
      const bold = () => execToggleMark(view, 'bold')
      pick([bold, () => setBlockAlign(view, 'right'), () => toggleBulletList(view)])()
    },
    'insert a block': () => pick(Object.values(session.blockActions()))?.(),
    'move or double a line': () => {
      press(session, pick(['ArrowUp', 'ArrowDown']), { altKey: true, shiftKey: below(3) === 0 })
    },
    'undo and redo': () => {
      const before = String(view.state.doc)
      let times = 0
      // below(9) is drawn anew on each turn, so the loop ends by chance or when nothing is left to
      // undo. times counts only the undos that worked, and as many redos must restore the
      // document.
      while (times < below(9) && session.undo()) times += 1
      while (times-- > 0) session.redo()
      expect(String(view.state.doc)).toBe(before)
    },
    'paste a word': () => paste('text/plain', value()),
  }
  // Each of these keys becomes an action under its own name.
  for (const key of ['Backspace', 'Delete', 'Enter']) inText[key] = () => press(session, key)
  // Done in the table.
  const inTable: Record<string, (known: Places) => Move> = {
    'add a column': () => {
      // Read before the command runs, as it is in the columns of before that the expected move is
      // told. The same holds for the other entries.
      const { left, right } = rect()
      const side = pick(['left', 'right'] as const)
      execAddColumn(view, side)
      // With column 1 selected, a new column on the left makes at 1, so column 1 moves to 2. On
      // the right at is 2, and column 1 stays.
      const at = side === 'left' ? left : right
      return ({ row, column }) => ({ row, column: column + Number(column >= at) })
    },
    'delete columns': known => {
      const { left, right, table } = rect()
      if (!execDeleteColumn(view)) return stay
      // The selection's right is one past its last column, so a value in that column is kept.
      const isKept = ({ column }: Place) => column < left || right <= column
      // By what was sorted can be gone.
      const rows = isSortActive(table) ? inOtherOrder(known, isKept) : stay
      return (place, value, now) => {
        // Where a row can't be followed, its old number is used. The columns behind the gap move
        // up: with left 1 and right 3, column 3 goes to 3 - 3 + 1 = 1.
        const { row = place.row } = rows(place, value, now) ?? {}
        const { column } = place
        return isKept(place)
          ? { row, column: column < left ? column : column - right + left }
          : null
      }
    },
    'add a row': () => {
      const { top, bottom, map, table } = rect()
      const side = pick(['above', 'below'] as const)
      execAddRow(view, side)
      // In a sorted table the new row is expected at the end, whichever side was asked for. No row
      // has a number as high as map.height, so none moves.
      const at = isSortActive(table) ? map.height : side === 'above' ? top : bottom
      return ({ row, column }) => ({ row: row + Number(row >= at), column })
    },
    'delete rows': () => {
      const { top, bottom, map } = rect()
      // Rows that a filter hides between the selected ones are expected to stay. If rows 1 and 3
      // go, row 2 becomes 1 and row 4 becomes 2.
      const gone = shownRows().filter(row => top <= row && row < bottom)
      if (!execDeleteRow(view) || gone.length === map.height) return stay
      return ({ row, column }) =>
        gone.includes(row) ? null : { row: row - gone.filter(each => each < row).length, column }
    },
    'merge cells': () => {
      const { top, left, bottom, right, table } = rect()
      // Tested before the command, so with a filter at work or a sorted table no merge is even
      // tried.
      const isFree = !activeFilters(table) && !isSortActive(table)
      if (!isFree || !execMergeCells(view)) return stay
      return place => {
        const { row, column } = place
        const isMerged = top <= row && row < bottom && left <= column && column < right
        // All values of the merged cells end up in its first place, which is also where placesIn
        // reports them.
        return isMerged ? { row: top, column: left } : place
      }
    },
    'split a cell': () => {
      execSplitCell(view)
      // A value is known by the first place of its cell, and there it stays when the cell is
      // split.
      return stay
    },
    'sort by a column': known => {
      execToggleSortColumn(view, rect().left)
      return inOtherOrder(known)
    },
    'sort or not': known => {
      execToggleTableSort(view)
      return inOtherOrder(known)
    },
    'move a row': known => {
      const { tableStart, map } = rect()
      // The target may equal the height, which is one further than the row to move can be: it
      // means behind the last row.
      execMoveRow(view, tableStart - 1, below(map.height), below(map.height + 1))
      return inOtherOrder(known)
    },
    'head or not': () => {
      execToggleHeaderRow(view)
      return stay
    },
    'filter or not': () => {
      execToggleTableFilter(view)
      return stay
    },
    'filter a column': known => {
      const { left, table } = rect()
      // In two cases of three a value is picked to be hidden. The additional letter stands in no
      // cell, so a filter that matches nothing is tried, too.
      const hidden = below(3) ? pick([...known.keys(), 'а']) : ''
      if (featuresOf(table).filterEnabled) execSetColumnFilter(view, left, hidden && `!${hidden}`)
      return stay
    },
    'move cells': () => {
      const from = rect()
      // The rows that take part are noted before the cut, without those that a filter hides.
      const taken = shownRows().filter(row => from.top <= row && row < from.bottom)
      // Only whole cells keep their shape on the way; a piece of text would join the cell that it
      // is pasted into.
      if (!(view.state.selection instanceof CellSelection)) return stay
      const html = cut()
      selections.caret()
      // Beside a table of which a filter hides all.
      if (!rect()) return stay
      const { top, left, map } = rect()
      const under = shownRows().filter(row => row >= top)
      // The pasted rows go into the shown rows from the caret on, and into new ones at the end
      // when those run out. With rows 2 and 4 shown, a height of 5 and three rows taken, the goals
      // are 2, 4 and 5 + 2 - 2 = 5.
      const rows = taken.map((_, at) => under[at] ?? map.height + at - under.length)
      paste('text/html', html)
      return ({ row, column }) => {
        // The values that were cut move with the block. Those that lay where it landed are written
        // over, so nothing is expected of them; all others stay.
        const isTaken = taken.includes(row) && from.left <= column && column < from.right
        const right = left + from.right - from.left
        if (isTaken)
          return { row: rows[taken.indexOf(row)] ?? 0, column: column - from.left + left }
        return rows.includes(row) && left <= column && column < right ? null : { row, column }
      }
    },
    drag: () => {
      const { doc, selection } = view.state
      // Noted before the drag. The dragged letters may land anywhere, even outside the table, so
      // only the others are held to their places.
      const moved = selectedValues(doc, selection)
      if (!(selection instanceof TextSelection) || selection.empty) return stay
      dragSelection(session, pick(placesToWrite(doc)))
      return (place, value) => (moved.has(value) ? null : place)
    },
    'paste lines': () => {
      const { top, left } = rect()
      // Two lines can write over two cells, the first shown ones from the caret's row on; in that
      // column no value of theirs is expected.
      const rows = shownRows().filter(row => row >= top)
      paste('text/html', line() + line())
      // Below one another, into cells that are selected.
      return place => (place.column === left && rows.slice(0, 2).includes(place.row) ? null : place)
    },
    'paste cells': () => {
      const { top, left } = rect()
      const rows = shownRows().filter(row => row >= top)
      // A block of two by two, with tabs between the cells and a line break between the rows, as a
      // spreadsheet would hand it over as text.
      const cells = [0, 1].map(() => [value(), value()])
      paste('text/plain', cells.map(row => row.join('\t')).join('\n'))
      return ({ row, column }) => {
        const isOver = rows.slice(0, 2).includes(row) && left <= column && column < left + 2
        return isOver ? null : { row, column }
      }
    },
  }
  // Half of the walks begin with a filter that hides the value under the caret, so that hidden
  // rows are met from the first step.
  if (below(2)) {
    selections.caret()
    execToggleTableFilter(view)
    const [hidden] = valuesIn(textOf(view.state.selection.$from.parent))
    if (hidden) execSetColumnFilter(view, rect().left, `!${hidden}`)
  }
  for (let step = 0; step < STEPS; step++) {
    const how = pick(Object.keys(selections) as (keyof typeof selections)[])
    selections[how]()
    // Outside the table only the actions on text are drawn, as the others need a selected
    // rectangle.
    const isInTable = safeSelectedRect(view.state) !== null
    const name = pick(Object.keys(isInTable ? { ...inText, ...inTable } : inText))
    const { doc, selection } = view.state
    const { table, tablePos } = tablePlace()
    const known = placesIn(table)
    // Actions on text must leave hidden rows alone, so these are noted first. Table commands may
    // rightly change them, and nothing is noted for those.
    const hidden = inText[name] ? hiddenLines() : []
    const spared = selectedValues(doc, selection)
    // A name belongs to one of the two records, so one of these calls acts and the other does
    // nothing. An action on text is expected to keep all places.
    const move = inTable[name]?.(known) ?? stay
    inText[name]?.()
    // Goes with each failure: how it was selected, what was done, and the document before and
    // after.
    const told = `${how}, ${name} at ${selection.constructor.name} ${selection.anchor}-${selection.head} in ${doc}\nnow ${view.state.doc}`
    // Throws when the content breaks the schema.
    view.state.doc.check()
    const [after, ...others] = tablesIn(view.state.doc)
    // The first cell's text begins 4 after the table's position: past the openings of the table,
    // the row, the cell and the paragraph. A selection from there or before, reaching beyond the
    // table's end, holds all of it.
    const isWhole = selection.from <= tablePos + 4 && tablePos + table.nodeSize < selection.to
    const isOther = isWhole && name.startsWith('paste')
    if (!after || others.length > 0 || isOther) {
      // It was selected as a whole, and is gone, another one or there twice.
      session.undo()
      // One undo has to bring the table back, and the walk goes on from there without comparing
      // places.
      expect(tablesIn(view.state.doc).length, told).toBe(1)
      continue
    }
    const { problems } = TableMap.get(after.table)
    // Null says that the rows are equally long and that no merged cells collide.
    expect(problems, told).toBe(null)
    if (!tableHasHeaderRow(after.table)) expect(hiddenLines(), told).toEqual([])
    // Compared by content, so a hidden row may have another number after the step but must be in
    // the table unchanged.
    const isChanged = (line: Node) => !after.table.children.some(each => each.eq(line))
    expect(hidden.filter(isChanged).map(String), told).toEqual([])
    const now = placesIn(after.table)
    const wrong = onlyOnce(known).flatMap(([value, place]) => {
      const wanted = move(place, value, now)
      const found = now.get(value)
      // Skipped are values that nothing is expected of, and selected ones that are gone. A value
      // that vanished without having been selected is wrong.
      if (!wanted || (!found && spared.has(value))) return []
      // One right place is enough, as a value may have been doubled by the step.
      const isRight = found?.some(
        ({ row, column }) => row === wanted.row && column === wanted.column,
      )
      return isRight ? [] : `${value} at ${JSON.stringify(place)} went to ${JSON.stringify(found)}`
    })
    expect(wrong, told).toEqual([])
  }
  // Undone steps are redone first, so that end is the furthest state of the history. Undoing all
  // must give the first document, and redoing all must give this one again.
  while (session.redo());
  const end = view.state.doc
  while (session.undo());
  expect(String(view.state.doc)).toBe(String(start))
  while (session.redo());
  expect(String(view.state.doc)).toBe(String(end))
})

// To another place of the page.
function dragSelection({ view }: EditorSession, to: number): void {
  let slice = Slice.empty
  const start = () => {
    slice = view.state.selection.content()
  }
  // Added after the view's own listeners, so it runs behind them and takes the selection as they
  // leave it.
  view.dom.addEventListener('dragstart', start, { once: true })
  view.dom.dispatchEvent(new Event('dragstart'))
  const { dom, text, slice: moved } = view.serializeForClipboard(slice)
  // What the view remembers during a drag is set by hand. move: true makes the drop take the
  // content away from its old place.
  Object.assign(view, { dragging: { slice: moved, move: true } })
  // Without layout no point on the screen leads to a position, so the goal of the drop is given
  // outright.
  view.posAtCoords = () => ({ pos: to, inside: -1 })
  const getData = (kind: string) => (kind === 'text/html' ? dom.innerHTML : text)
  const dataTransfer = { files: [], items: [], getData }
  view.dom.dispatchEvent(
    Object.assign(new MouseEvent('drop', { cancelable: true }), { dataTransfer }),
  )
}

function placesToWrite(doc: Node): number[] {
  const places: number[] = []
  doc.descendants(({ content, isTextblock }, pos) => {
    // The beginning and the end of each block of text. For an empty block they are the same
    // position, which is then in the list twice.
    if (isTextblock) places.push(pos + 1, pos + 1 + content.size)
  })
  return places
}

// Those that a key may take: with a caret, the letters beside it.
function selectedValues(doc: Node, selection: Selection): Set<string> {
  const { $from, $to, empty } = selection
  if (empty) {
    // Where there is no letter the word "undefined" gets into the string, which does no harm:
    // valuesIn picks out only the letters of VALUE.
    return new Set(
      valuesIn(`${$from.nodeBefore?.text?.slice(-1)}${$to.nodeAfter?.text?.slice(0, 1)}`),
    )
  }
  return new Set(
    selection.ranges.flatMap(range =>
      valuesIn(doc.textBetween(range.$from.pos, range.$to.pos, ' ')),
    ),
  )
}
