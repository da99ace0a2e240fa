// @vitest-environment jsdom

import { EditorState, Selection, TextSelection, type Transaction } from 'prosemirror-state'
import { CellSelection, tableEditing } from 'prosemirror-tables'
import type { DecorationSet } from 'prosemirror-view'
import { describe, expect, it } from 'vitest'
import {
  type AggKind,
  parseTableAggs,
  TABLE_AGG_ORDER,
} from '../../../../shared/editor/column-totals'
import { NoteReader } from '../../../../shared/editor/read-html'
import { parseTableFilters } from '../../../../shared/editor/row-filters'
import { randomOf } from '../../../../shared/editor/testing'
import { writeBlock } from '../../../../shared/editor/write-html'
import { asShown } from '../../../../shared/editor/written-totals'
import { pasteCellsIntoTable, pasteGridIntoTable } from '../../clipboard-grid'
import { unfoldAround } from '../../navigation/anchor-reveal'
import { cellText, gridCell } from '../contents/cells'
import {
  countTableExemptRows,
  isRowHidden,
  shownRows,
  tableFeaturesPlugin,
} from '../contents/filter-plugin'
import { activeFilters } from '../contents/filters'
import {
  execMoveRow,
  execToggleHeaderRow,
  execToggleSortColumn,
  execToggleTableSort,
} from '../contents/row-order'
import { computeTableSummary } from '../contents/summary'
import { featuresOf, parseTableFormats } from '../contents/table-attrs'
import { cellPosAt, type TableEditor } from '../contents/table-place'
import {
  execSetColumnAgg,
  execSetColumnFilter,
  execToggleColumnNumberFormat,
  execToggleTableFilter,
  reapplyTableFilter,
} from './feature-commands'
import {
  addRowOnTabAtEnd,
  execAddColumn,
  execAddRow,
  execDeleteColumn,
  execDeleteRow,
  execDeleteTable,
  execMergeCells,
  execSelectColumn,
  execSelectRow,
  execSplitCell,
  runTableToolbarCommand,
} from './structure-commands'

const reader = new NoteReader(document.implementation.createHTMLDocument(''))

// A page without its window.
class Editor implements TableEditor {
  state: EditorState
  /**
   * One entry for each dispatch that changed the document, with the transactions that plugins
   * appended to it. Moving the selection adds none, so one undo takes back one command.
   */
  readonly done: Transaction[][] = []

  /**
   * The first row is written as header cells. The table opens the document, which is why position
   * 0 stands for it throughout these tests.
   */
  constructor(rows: readonly (readonly string[])[], attrs = '') {
    const lines = rows.map((row, at) => {
      const tag = at === 0 ? 'th' : 'td'
      return `<tr>${row.map(text => `<${tag}>${text}</${tag}>`).join('')}</tr>`
    })
    const doc = reader.htmlToDoc(`<table ${attrs}>${lines.join('')}</table><p>после</p>`)
    this.state = EditorState.create({ doc, plugins: [tableFeaturesPlugin(), tableEditing()] })
  }

  dispatch = (tr: Transaction) => {
    // applyTransaction, unlike apply, also returns what the plugins appended. Without those steps
    // undo would invert against the wrong documents.
    const { state, transactions } = this.state.applyTransaction(tr)
    this.state = state
    if (transactions.some(each => each.docChanged)) this.done.push([...transactions])
  }

  focus = () => {}

  /**
   * Takes back the last entry by inverting its steps from last to first, each against the document
   * it was applied to. The result is applied directly and not through dispatch, so an undo is not
   * recorded and can't be undone itself.
   */
  undo(): void {
    const { tr } = this.state
    for (const { steps, docs } of this.done.pop()?.reverse() ?? []) {
      for (let at = steps.length - 1; at >= 0; at--) {
        const [step, doc] = [steps[at], docs[at]]
        if (step && doc) tr.step(step.invert(doc))
      }
    }
    this.state = this.state.apply(tr)
  }

  get table() {
    const table = this.state.doc.firstChild
    if (!table) throw new Error('No table')
    return table
  }

  cellPos(row: number, column: number): number {
    return cellPosAt({ table: this.table, tablePos: 0 }, row, column) ?? 0
  }

  // The caret, or the cells up to another one.
  at(row: number, column: number, toRow = row, toColumn = column): this {
    const { doc, tr } = this.state
    const [from, to] = [this.cellPos(row, column), this.cellPos(toRow, toColumn)]
    // One position further is inside the cell, from where the nearest place for a caret is its
    // first text.
    const selection =
      from === to ? Selection.near(doc.resolve(from + 1)) : CellSelection.create(doc, from, to)
    this.dispatch(tr.setSelection(selection))
    return this
  }

  texts(): string[][] {
    return this.table.children.map((line, row) =>
      line.children.map((_, column) => cellText(gridCell(this.table, row, column) ?? line).written),
    )
  }

  shownRows(): string[] {
    return this.texts()
      .filter((_, row) => !isRowHidden(this.state, 0, row))
      .map(row => row.join(' '))
  }
}

interface Column {
  filter: string
  agg: AggKind
  isNumber: boolean
}

// The same table as plain lists. Rows stand in the order that the user gave them.
interface Model {
  /**
   * A column or row is known by its object, not by its index or content: "sorted" points at a
   * member of "columns", and "shown" holds the same arrays as "rows". Here "shown" is the order in
   * the document and still includes rows that a filter hides.
   */
  columns: Column[]
  header: string[]
  rows: string[][]
  sorted: { column: Column; isDown: boolean } | null
  shown: string[][]
}

describe('numbers follow their column through everything that is done to a table', () => {
  // The seed decides all that is random in a run, so a failing run can be repeated by its number.
  it.each(Array.from({ length: 30 }, (_, seed) => seed))('run %i', seed => {
    const random = randomOf(seed)
    const below = (count: number) => Math.floor(random() * count)
    let made = 0
    // The nine first values lie between 501 and 1296, so filters drawn from ">0" to ">1999" may
    // hide all rows, some or none.
    const row = () => [0, 1, 2].map(() => String(1000 + made++ * 37 - below(500)))
    const rows = [row(), row(), row()]
    const header = ['a', 'b', 'c']
    const editor = new Editor([header, ...rows])
    execToggleTableFilter(editor)
    const plain = (): Column => ({ filter: '', agg: 'none', isNumber: false })
    // "rows" and "shown" are one array at first. That does no harm, since actions change only a
    // copy, in which they are two.
    let model: Model = { columns: header.map(plain), header, rows, sorted: null, shown: rows }
    const past: Model[] = []

    // Copies columns and rows once each and looks the new ones up by the old. Were "shown" or
    // "sorted" copied separately, the comparisons by identity in the actions would find nothing.
    const copy = ({ columns, header, rows, sorted, shown }: Model): Model => {
      const own = new Map(columns.map(column => [column, { ...column }]))
      const lines = new Map(rows.map(row => [row, [...row]]))
      const same = <Key, Value>(map: Map<Key, Value>, key: Key) => map.get(key) as Value
      return {
        columns: [...own.values()],
        header: [...header],
        rows: [...lines.values()],
        sorted: sorted && { ...sorted, column: same(own, sorted.column) },
        shown: shown.map(row => same(lines, row)),
      }
    }

    const sort = (now: Model, column: Column, isDown: boolean) => {
      const at = now.columns.indexOf(column)
      const value = (row: string[]) => row[at] ?? ''
      // Numbers are compared by value. An empty cell is compared as text and so comes first going
      // up and last going down. Equal rows keep the order they had, since the sort is stable.
      now.shown.sort((a, b) => {
        const isText = value(a) === '' || value(b) === ''
        const order = isText
          ? value(a).localeCompare(value(b), undefined, { numeric: true })
          : Number(value(a)) - Number(value(b))
        return isDown ? -order : order
      })
    }

    // The caret can't be put into a row that is hidden.
    const shownRow = () => {
      // The result is a row of the table, where 0 is the header, so row n of the body is n - 1 in
      // the lists of the model.
      const rows = editor
        .texts()
        .flatMap((_, row) => (isRowHidden(editor.state, 0, row) ? [] : row))
      return rows[below(rows.length)] ?? 0
    }

    // Each action changes the copied model and does the same in the editor. False means that the
    // command did nothing or was not tried, and the copy is then thrown away.
    const actions: ((now: Model) => boolean)[] = [
      now => {
        const at = below(now.columns.length)
        const isLeft = random() < 0.5
        const place = isLeft ? at : at + 1
        now.columns.splice(place, 0, plain())
        now.header.splice(place, 0, '')
        for (const each of now.rows) each.splice(place, 0, '')
        return execAddColumn(editor.at(0, at), isLeft ? 'left' : 'right')
      },
      now => {
        const at = below(now.columns.length)
        // One or two neighbouring columns are deleted, but never past the last. With three columns
        // and at = 2, "to" stays 2.
        const to = Math.min(now.columns.length - 1, at + below(2))
        if (to - at + 1 === now.columns.length) return false
        const gone = now.columns.splice(at, to - at + 1)
        for (const each of [now.header, ...now.rows]) each.splice(at, to - at + 1)
        // Without its column the sorting ends, and the rows return to the user's order.
        if (now.sorted && gone.includes(now.sorted.column)) {
          now.sorted = null
          now.shown = [...now.rows]
        }
        return execDeleteColumn(editor.at(0, at, 0, to))
      },
      now => {
        const at = shownRow()
        const added = now.columns.map(() => '')
        // The header takes index 0 of the table, so "at" is already the place below the caret's
        // row: from row 2 the new one goes to index 2 of "shown". In a sorted table it goes to the
        // end of both lists instead.
        now.shown.splice(now.sorted ? now.shown.length : at, 0, added)
        now.rows = now.sorted ? [...now.rows, added] : [...now.shown]
        return execAddRow(editor.at(at, 0), 'below')
      },
      now => {
        const at = shownRow()
        // The header and the last row of the body are left alone, so that the model always has
        // both.
        if (at === 0 || now.shown.length < 2) return false
        const [gone] = now.shown.splice(at - 1, 1)
        now.rows = now.rows.filter(each => each !== gone)
        return execDeleteRow(editor.at(at, 0))
      },
      now => {
        if (now.sorted) return false
        // "from" is a row of the body, "to" a gap between rows, which is why it may equal their
        // number.
        const [from, to] = [below(now.rows.length), below(now.rows.length + 1)]
        const [moved] = now.rows.splice(from, 1)
        // Taking the row out moves later gaps up by one. With a, b, c, from 0 and to 2, the row is
        // put back at 1, which gives b, a, c.
        if (moved) now.rows.splice(to > from ? to - 1 : to, 0, moved)
        now.shown = [...now.rows]
        // The gaps on both sides of the row leave it where it is. The command may report false
        // there, and the unchanged model is still right.
        return execMoveRow(editor, 0, from, to) || to === from || to === from + 1
      },
      now => {
        const at = below(now.columns.length)
        const column = now.columns[at] as Column
        const isSame = now.sorted?.column === column
        // Pressing one column goes round in three: ascending, descending, then back to the user's
        // order. Pressing another column starts with ascending.
        if (isSame && now.sorted?.isDown) {
          now.sorted = null
          now.shown = [...now.rows]
        } else {
          now.sorted = { column, isDown: isSame }
          sort(now, column, isSame)
        }
        return execToggleSortColumn(editor, at, 0)
      },
      now => {
        const at = below(now.columns.length)
        const filter = random() < 0.5 ? '' : `>${below(2000)}`
        Object.assign(now.columns[at] as Column, { filter })
        return execSetColumnFilter(editor, at, filter, 0)
      },
      now => {
        const at = below(now.columns.length)
        const agg = TABLE_AGG_ORDER[below(TABLE_AGG_ORDER.length)] as AggKind
        Object.assign(now.columns[at] as Column, { agg })
        return execSetColumnAgg(editor, at, agg, 0)
      },
      now => {
        const at = below(now.columns.length)
        const column = now.columns[at] as Column
        column.isNumber = !column.isNumber
        return execToggleColumnNumberFormat(editor, editor.cellPos(1, at), 0)
      },
    ]

    const check = () => {
      const { filters, aggs, formats, sortCol, sortDir } = featuresOf(editor.table)
      const { columns, sorted } = model
      // The lists in the attributes may be shorter than the table is wide, so missing entries
      // count as neutral before the comparison.
      const padded = <Entry>(list: Entry[], neutral: Entry) =>
        columns.map((_, at) => list[at] ?? neutral)
      // The texts are compared with hidden rows among them: setting a filter must neither remove
      // nor reorder anything.
      expect(editor.texts()).toEqual([model.header, ...model.shown])
      expect(padded(parseTableFilters(filters), '')).toEqual(columns.map(({ filter }) => filter))
      expect(padded(parseTableAggs(aggs), 'none')).toEqual(columns.map(({ agg }) => agg))
      expect(padded(parseTableFormats(formats), 'text')).toEqual(
        columns.map(({ isNumber }) => (isNumber ? 'number' : 'text')),
      )
      expect(sortCol).toBe(sorted ? columns.indexOf(sorted.column) : null)
      expect(sortDir).toBe(sorted && (sorted.isDown ? 'desc' : 'asc'))
    }

    for (let step = 0; step < 60; step++) {
      if (past.length > 0 && random() < 0.15) {
        model = past.pop() as Model
        editor.undo()
      } else {
        const next = copy(model)
        const before = editor.done.length
        const isDone = actions[below(actions.length)]?.(next)
        // The model is remembered only if the editor recorded a change. So both histories have the
        // same length, and an undo leads both to the same moment.
        if (editor.done.length > before) past.push(model)
        if (isDone) model = next
      }
      check()
    }
  })
})

it('a row added under a filter stays until the filter is applied anew', () => {
  const filter = `data-table-filter="true" data-note-filters='["=да"]'`
  const editor = new Editor([['x'], ['да'], ['нет']], filter)
  // The header is always among the shown rows, though it doesn't match the filter itself.
  expect(editor.shownRows()).toEqual(['x', 'да'])
  // The last cell that is shown.
  expect(addRowOnTabAtEnd(editor.at(1, 0).state, editor.dispatch)).toBe(true)
  editor.dispatch(editor.state.tr.insertText('может'))
  // "может" does not match "=да", yet the new row is exempt. Adding a column after this must not
  // lose the exemption.
  expect(editor.shownRows()).toEqual(['x', 'да', 'может'])
  execAddColumn(editor, 'right')
  expect(countTableExemptRows(editor.state, 0)).toBe(1)
  expect(reapplyTableFilter(editor, 0)).toBe(true)
  // The space at the end comes from joining with the empty cell of the added column.
  expect(editor.shownRows()).toEqual(['x ', 'да '])
  expect(reapplyTableFilter(editor, 0)).toBe(false)
  // One that was there before stays while it is written in.
  editor.at(1, 0).dispatch(editor.state.tr.insertText('!'))
  expect(editor.shownRows()).toEqual(['x ', '!да '])
  // Once the caret is in another row, "!да" is judged by the filter again and hidden.
  editor.at(0, 0)
  expect(editor.shownRows()).toEqual(['x '])
})

it('totals are of the rows that one sees', () => {
  const filter = `data-table-filter="true" data-note-filters='["<50"]' data-note-aggs='["sum"]'`
  const editor = new Editor([['x'], ['40'], ['60'], ['2']], filter)
  const total = () => {
    const { state, table } = editor
    return computeTableSummary(table, shownRows(state, { table, tablePos: 0 }), 'ru')[0]?.value
  }
  expect(total()).toBe('42')
  // Typing before "40" makes it "140", which no longer passes "<50" but stays while the caret is
  // in it: 140 + 2 = 142. When the caret leaves, only 2 remains.
  editor.at(1, 0).dispatch(editor.state.tr.insertText('1'))
  expect(total()).toBe('142')
  editor.at(3, 0)
  expect(total()).toBe('2')
})

it('what a filter hides is neither deleted nor walked into', () => {
  const filter = `data-table-filter="true" data-note-filters='["!нет"]'`
  const editor = new Editor([['x'], ['1'], ['нет'], ['3'], ['4']], filter)
  // The caret is sent from row 1 into the hidden row 2 and lands in the next shown row in that
  // direction.
  editor.at(1, 0).at(2, 0)
  expect(editor.state.selection.$from.parent.textContent).toBe('3')
  // The selected cells reach across the hidden row, which has to survive the deletion.
  execDeleteRow(editor.at(1, 0, 3, 0))
  expect(editor.texts()).toEqual([['x'], ['нет'], ['4']])
})

it('a cell that tells what its column means shows and hides others', () => {
  const features = `data-table-filter="true" data-note-filters='[">1000"]' data-note-formats='["number"]'`
  const editor = new Editor([['x'], ['1.250'], ['950'], ['2.400']], features)
  const shown = () => shownRows(editor.state, { table: editor.table, tablePos: 0 })
  // Taken alone, "1.250" and "2.400" are read as little more than 1 and 2, so none passes ">1000".
  expect(shown()).toEqual([0])
  // The text starts two positions into the cell, after the openings of cell and paragraph. The
  // comma in "2.400,50" shows that the dot groups thousands, so "1.250" becomes 1250 and passes
  // too.
  editor.dispatch(editor.state.tr.insertText(',50', editor.cellPos(3, 0) + 2 + '2.400'.length))
  expect(shown()).toEqual([0, 1, 3])
  const written = asShown(writeBlock(editor.table), 'ru')
  expect(written.match(/(?<=>)\d[^<]*/g)).toEqual(['1&nbsp;250', '2.400,50'])
})

it('a filter hides nothing in a table that has no header row any more', () => {
  const filter = `data-table-filter="true" data-note-filters='["!нет"]'`
  const editor = new Editor([['Бюджет'], ['x'], ['нет'], ['3']], filter)
  const written = () => asShown(writeBlock(editor.table), 'ru')
  for (const lose of [execDeleteRow, execToggleHeaderRow]) {
    lose(editor.at(0, 0))
    // Only the last three rows are compared, because deleting the header leaves three rows and
    // toggling it leaves four.
    expect(editor.shownRows().slice(-3)).toEqual(['x', 'нет', '3'])
    expect(written()).toContain('нет</p>')
    editor.undo()
    expect(editor.shownRows()).toEqual(['Бюджет', 'x', '3'])
    expect(written()).not.toContain('нет</p>')
  }
})

it('the caret stays beside the row or the column that was deleted, and goes into a new one', () => {
  const editor = new Editor([
    ['а', 'б', 'в'],
    ['г', 'д', 'е'],
    ['ж', 'з', 'и'],
    ['к', 'л', 'м'],
  ])
  const written = () => editor.state.selection.$head.parent.textContent
  // Below the last row there is nothing, so the caret goes up from "л" to "з". The next deletion
  // takes "д", and the caret goes to the row that moves up, which is "з" again.
  execDeleteRow(editor.at(3, 1))
  expect(written()).toBe('з')
  execDeleteRow(editor.at(1, 1))
  expect(written()).toBe('з')
  execDeleteColumn(editor.at(1, 2))
  expect(written()).toBe('з')
  execDeleteColumn(editor.at(0, 0))
  expect(written()).toBe('б')
  for (const side of ['right', 'left'] as const) {
    execAddColumn(editor, side)
    editor.dispatch(editor.state.tr.insertText(side))
  }
  // The second column is added to the left of the first new one, since the caret was still in
  // that.
  expect(editor.texts()[0]).toEqual(['б', 'left', 'right'])
})

it('a range is pasted into the rows that are shown', () => {
  const filter = `data-table-filter="true" data-note-filters='["!нет"]'`
  const editor = new Editor(
    [
      ['x', ''],
      ['1', ''],
      ['нет', 'важно'],
      ['3', ''],
    ],
    filter,
  )
  const cell = (text: string) => ({ text, background: null })
  const grid = [[cell('а')], [cell('б')], [cell('в')]]
  // The values pass over the hidden row, so "важно" is not overwritten, and a third row is added
  // for the value that finds none.
  pasteGridIntoTable(editor.at(1, 1).state, editor.dispatch, grid)
  expect(editor.texts().slice(1)).toEqual([
    ['1', 'а'],
    ['нет', 'важно'],
    ['3', 'б'],
    ['', 'в'],
  ])
  expect(editor.state.selection.$from.parent.textContent).toBe('в')
})

it('no merged cell tears rows that are hidden or sorted', () => {
  const filter = `data-table-filter="true" data-note-filters='["","вода"]'`
  const merged = `<tr><td rowspan="2"><p>Мы</p></td><td><p>чай</p></td></tr><tr><td><p>вода</p></td></tr>`
  const editor = new Editor(
    [
      ['Кто', 'Что'],
      ['Аня', 'вода'],
    ],
    filter,
  )
  const cells = reader.htmlToDoc(`<table>${merged}</table>`).child(0)
  pasteCellsIntoTable(editor.at(1, 0).state, editor.dispatch, cells)
  // The cell that spanned two rows is split on pasting: its text stays in the upper row, and the
  // lower one gets an empty cell.
  expect(editor.texts().slice(1)).toEqual([
    ['Мы', 'чай'],
    ['', 'вода'],
  ])

  // Two windows have filtered and merged at once.
  const both = `<table data-header-row="true" ${filter}><tbody><tr><th><p>Кто</p></th><th><p>Что</p></th></tr>${merged}</tbody></table>`
  // A table may still arrive with both a filter and merged cells. The filter then has no effect,
  // and the written form is left as it is.
  expect(activeFilters(reader.htmlToDoc(both).child(0))).toBeNull()
  expect(asShown(both, 'ru')).toBe(both)
})

it('a search leads to a row that the filter hides, and nothing else is selected', () => {
  const filter = `data-table-filter="true" data-note-filters='["!нет"]'`
  const editor = new Editor([['x'], ['нет'], ['важно']], filter)
  const [from, to] = [editor.cellPos(1, 0) + 2, editor.cellPos(1, 0) + 4]
  const select = () =>
    editor.state.tr.setSelection(TextSelection.create(editor.state.doc, from, to))
  // An ordinary selection inside a hidden row is not kept, and just a caret is left.
  editor.dispatch(select())
  expect(editor.state.selection.empty).toBe(true)
  const found = select()
  // The row is revealed in the same transaction that selects in it, so the selection holds.
  // Applying the filter anew hides the row again.
  unfoldAround(found, from)
  editor.dispatch(found)
  expect(editor.shownRows()).toEqual(['x', 'нет', 'важно'])
  expect(editor.state.selection.from).toBe(from)
  expect(reapplyTableFilter(editor, 0)).toBe(true)
  expect(editor.shownRows()).toEqual(['x', 'важно'])
})

it('a filtered row stays out of sight when the table around it is replaced', () => {
  const filter = `data-table-filter="true" data-note-filters='["!нет"]'`
  const editor = new Editor([['x'], ['нет'], ['2'], ['3'], ['нет']], filter)
  const hidden = () => {
    const { state } = editor
    // The features plugin is the first one given to the state. Its decorations are counted, one
    // for each hidden row.
    const decorations = state.plugins[0]?.props.decorations as (now: EditorState) => DecorationSet
    return decorations(state).find().length
  }
  // Row 1 of the body, "2", goes to gap 3, behind "3". The rows are put in anew, and both hidden
  // ones must still be marked.
  execMoveRow(editor, 0, 1, 3)
  expect(editor.texts().flat()).toEqual(['x', 'нет', '3', '2', 'нет'])
  expect(hidden()).toBe(2)
  editor.undo()
  expect(hidden()).toBe(2)
})

it('a row that was moved has the caret', () => {
  const editor = new Editor([['x'], ['1'], ['2'], ['3']]).at(3, 0)
  execMoveRow(editor, 0, 0, 2)
  editor.dispatch(editor.state.tr.insertText('!'))
  // The mark is typed before "1": the caret has left row 3 for the start of the row that was
  // moved.
  expect(editor.texts().flat()).toEqual(['x', '2', '!1', '3'])
})

it('sorting comes back to the order of before, with new rows at the end', () => {
  const editor = new Editor([['x'], ['2'], ['3'], ['1']])
  execToggleTableSort(editor)
  execToggleSortColumn(editor, 0, 0)
  // "Above" is not followed while the table is sorted: the empty row goes to the end, and stays
  // there when sorting is turned off.
  execAddRow(editor.at(1, 0), 'above')
  expect(editor.texts().flat()).toEqual(['x', '1', '2', '3', ''])
  execToggleSortColumn(editor, 0, 0)
  execToggleTableSort(editor)
  expect(editor.texts().flat()).toEqual(['x', '2', '3', '1', ''])
})

it('merged cells and sorting keep out of each other’s way', () => {
  const editor = new Editor([
    ['x', 'y'],
    ['2', '3'],
    ['1', '4'],
  ])
  expect(execMergeCells(editor.at(1, 0, 1, 1))).toBe(true)
  expect([execToggleTableSort(editor, 0), execToggleSortColumn(editor, 0, 0)]).toEqual([
    false,
    false,
  ])
  execSetColumnAgg(editor, 1, 'sum', 0)
  execAddColumn(editor.at(2, 0), 'left')
  // The new first column shifts the total by one place, from the second column to the third.
  expect(parseTableAggs(featuresOf(editor.table).aggs)).toEqual(['none', 'none', 'sum'])
  // With the column added, the merged cell begins at column 1. Once it is split, the table can be
  // sorted.
  expect(execSplitCell(editor.at(1, 1))).toBe(true)
  expect(execToggleTableSort(editor, 0)).toBe(true)
})

it('the row and column of the first selected cell are selected, from wherever one drew', () => {
  const editor = new Editor([
    ['а', 'б'],
    ['в', 'г'],
    ['д', 'е'],
  ])
  const selected = () => {
    const cells: string[] = []
    const { selection } = editor.state
    if (selection instanceof CellSelection)
      selection.forEachCell(cell => cells.push(cell.textContent))
    return cells.join('')
  }
  // The selection is drawn from "е" back to "в", so its first cell is where the drawing ended, not
  // where it began.
  execSelectRow(editor.at(2, 1, 1, 0))
  expect(selected()).toBe('вг')
  execSelectColumn(editor.at(2, 1, 1, 0))
  expect(selected()).toBe('авд')
})

it('a command whose table is gone falls upon no other', () => {
  const editor = new Editor([['x']])
  // The only table starts at 0. The command is given 5 and must do nothing, although the caret is
  // in that table.
  expect(runTableToolbarCommand(editor.at(0, 0), 5, execDeleteTable)).toBe(false)
  expect(editor.texts()).toEqual([['x']])
})
