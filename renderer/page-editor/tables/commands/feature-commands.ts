/*
 * Writes the display settings of a table and the colours of its cells as document attributes, and
 * tells whether a column is formatted as numbers. The commands for table attributes hand a
 * function to change, which finds the table, lets the function fill one transaction and dispatches
 * it unless the result is null. Settings by column are parsed, altered at the column's index and
 * serialized again. Where filtering can hide the row with the caret, the same transaction moves
 * the caret.
 */
import type { Node } from 'prosemirror-model'
import type { EditorState, Transaction } from 'prosemirror-state'
import { CellSelection, cellAround, TableMap } from 'prosemirror-tables'
import { type AggKind, parseTableAggs } from '../../../../shared/editor/column-totals'
import { parseTableFilters } from '../../../../shared/editor/row-filters'
import { COLOR_GESTURE_TR } from '../../core/transaction-metas'
import { countTableExemptRows, setTableFilterExemptMeta } from '../contents/filter-plugin'
import { activeFilters, tableBodyRowHidden } from '../contents/filters'
import { ensureHeaderRowTr } from '../contents/row-order'
import { autoPickTableAggs } from '../contents/summary'
import {
  featuresOf,
  parseTableFormats,
  serializeTableAggs,
  serializeTableFilters,
  serializeTableFormats,
  withEntry,
} from '../contents/table-attrs'
import {
  focusTableBodyCellTr,
  resolveTableAt,
  type TableEditor,
  type TablePlace,
  tableAround,
  tableInfoAtPos,
  updateTableAttrs,
} from '../contents/table-place'

// What a table shows of its cells: numbers, filters, totals, formats, colours.

// Null: the command does not apply.
type Change = (tr: Transaction, place: TablePlace) => Transaction | null

/**
 * False comes back both when no table is found and when make returns null. Either way nothing is
 * dispatched, and steps that make has already put into its transaction are lost.
 */
function change(editor: TableEditor, pos: number | undefined, make: Change): boolean {
  const place = resolveTableAt(editor.state, pos)
  const tr = place && make(editor.state.tr, place)
  if (tr) editor.dispatch(tr)
  return tr !== null
}

function changeAndFocus(editor: TableEditor, pos: number | undefined, make: Change): boolean {
  const isDone = change(editor, pos, make)
  if (isDone) editor.focus()
  return isDone
}

export function execToggleRowNumbers(editor: TableEditor, pos?: number): boolean {
  return changeAndFocus(editor, pos, (tr, { table, tablePos }) =>
    updateTableAttrs(tr, tablePos, { rowNumbers: !featuresOf(table).rowNumbers }),
  )
}

export function execToggleStickyFirstCol(editor: TableEditor, pos?: number): boolean {
  return changeAndFocus(editor, pos, (tr, { table, tablePos }) =>
    updateTableAttrs(tr, tablePos, { stickyFirstCol: !featuresOf(table).stickyFirstCol }),
  )
}

export function execToggleTableFilter(editor: TableEditor, pos?: number): boolean {
  return changeAndFocus(editor, pos, (tr, { table, tablePos }) => {
    if (featuresOf(table).filterEnabled) {
      return updateTableAttrs(tr, tablePos, { filterEnabled: false, filters: null })
    }
    // If no header row can be had, the command is given up before the filter is switched on.
    if (!ensureHeaderRowTr(tr, tablePos)) return null
    updateTableAttrs(tr, tablePos, { filterEnabled: true })
    return focusTableBodyCellTr(tr, tablePos)
  })
}

export function execSetColumnFilter(
  editor: TableEditor,
  column: number,
  value: string,
  pos?: number,
): boolean {
  return change(editor, pos, (tr, { table, tablePos }) => {
    const filters = withEntry(parseTableFilters(featuresOf(table).filters), column, value, '')
    updateTableAttrs(tr, tablePos, {
      filterEnabled: true,
      filters: serializeTableFilters(filters),
    })
    return leaveHiddenRowTr(tr, tablePos)
  })
}

// What is typed next must be seen.
function leaveHiddenRowTr(tr: Transaction, tablePos: number): Transaction {
  // Reads the transaction and not the editor state, so conditions set a moment ago in the same
  // transaction already count.
  const place = tableAround(tr.selection.$head)
  const filters = place?.tablePos === tablePos ? activeFilters(place.table) : null
  if (!place || !filters) return tr
  // The depth is that of the table, where index gives the row. For a table at position 0 of the
  // page, resolve(1) has depth 1, and index(1) of a caret in the third row is 2.
  const row = tr.selection.$head.index(tr.doc.resolve(tablePos + 1).depth)
  return tableBodyRowHidden(place.table, row, filters) ? focusTableBodyCellTr(tr, tablePos) : tr
}

// Hides the rows that were added since.
export function reapplyTableFilter(editor: TableEditor, tablePos: number): boolean {
  if (countTableExemptRows(editor.state, tablePos) === 0) return false
  // tableBodyRowHidden is told nothing of exempt rows, so a caret in one is moved out in the same
  // transaction that ends the exemption.
  const tr = leaveHiddenRowTr(editor.state.tr, tablePos)
  editor.dispatch(setTableFilterExemptMeta(tr, { clear: 'table', tablePos }))
  editor.focus()
  return true
}

export function execToggleTableSummary(editor: TableEditor, pos?: number): boolean {
  return changeAndFocus(editor, pos, (tr, { table, tablePos }) => {
    const { summaryEnabled, aggs } = featuresOf(table)
    // Totals are picked automatically only while none are stored. Switching off keeps aggs, so
    // switching on again brings back the earlier choice.
    const isFirst = !summaryEnabled && !aggs
    return updateTableAttrs(tr, tablePos, {
      summaryEnabled: !summaryEnabled,
      ...(isFirst && { aggs: serializeTableAggs(autoPickTableAggs(table)) }),
    })
  })
}

export function execSetColumnAgg(
  editor: TableEditor,
  column: number,
  kind: AggKind,
  pos?: number,
): boolean {
  return change(editor, pos, (tr, { table, tablePos }) => {
    const aggs = withEntry(parseTableAggs(featuresOf(table).aggs), column, kind, 'none')
    return updateTableAttrs(tr, tablePos, { summaryEnabled: true, aggs: serializeTableAggs(aggs) })
  })
}

export function execToggleColumnNumberFormat(
  editor: TableEditor,
  cellPos: number,
  pos?: number,
): boolean {
  return change(editor, pos, (tr, { table, tablePos }) => {
    const column = columnAtCell(table, tablePos, cellPos)
    if (column === null) return null
    const formats = parseTableFormats(featuresOf(table).formats)
    const next = formats[column] === 'number' ? 'text' : 'number'
    return updateTableAttrs(tr, tablePos, {
      formats: serializeTableFormats(withEntry(formats, column, next, 'text')),
    })
  })
}

export function isColumnNumberFormatAtCell(
  doc: Node,
  tablePos: number,
  cellPos: number | null,
): boolean {
  const place = tableInfoAtPos(doc, tablePos)
  const column = place && cellPos !== null ? columnAtCell(place.table, tablePos, cellPos) : null
  return (
    place !== null &&
    column !== null &&
    parseTableFormats(featuresOf(place.table).formats)[column] === 'number'
  )
}

// Where the cell begins.
function columnAtCell(table: Node, tablePos: number, cellPos: number): number | null {
  const { map, width } = TableMap.get(table)
  // The map holds positions counted from inside the table: with the table at 10, its first cell at
  // 12 has entry 1. In a map 3 wide, index 4 is column 1. A cell that spans columns is listed
  // several times, and the first hit is its left one.
  const at = map.indexOf(cellPos - tablePos - 1)
  return at < 0 ? null : at % width
}

// Of the selected cells, or of the one with the caret. Colours that are chosen in one go share a
// gesture and are undone in one.
export function execSetCellBackground(
  editor: TableEditor,
  background: string | null,
  gesture?: string,
): boolean {
  const cells = visibleCells(editor.state)
  if (cells.length === 0) return false
  const { tr } = editor.state
  for (const { cell, pos } of cells) {
    // Only attributes change, so the positions gathered before the loop hold. Cells that have the
    // colour already are skipped. If all have it nothing is dispatched, though the command still
    // counts as done.
    if (cell.attrs.background !== background) tr.setNodeAttribute(pos, 'background', background)
  }
  if (gesture) tr.setMeta(COLOR_GESTURE_TR, gesture)
  if (tr.docChanged) editor.dispatch(tr)
  editor.focus()
  return true
}

// The selected ones, or that with the caret.
export function visibleCells({ selection }: EditorState): { cell: Node; pos: number }[] {
  if (!(selection instanceof CellSelection)) {
    const $cell = cellAround(selection.$from)
    return $cell?.nodeAfter ? [{ cell: $cell.nodeAfter, pos: $cell.pos }] : []
  }
  const cells = selection.ranges.map(({ $from }) => ({ cell: $from.parent, pos: $from.before() }))
  // The library puts the head cell first among the ranges. Document order lets a caller that
  // replaces contents go through them in reverse without shifting the positions still to come.
  return cells.sort((one, other) => one.pos - other.pos)
}
