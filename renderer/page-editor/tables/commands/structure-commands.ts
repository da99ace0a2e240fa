/*
 * Changes the shape of a table: adds and removes rows and columns, merges and splits cells,
 * deletes the table, and selects whole lines. Adding and deleting rows or columns starts from the
 * selected rectangle and ends in one transaction. That rectangle describes the table as it was, so
 * steps that follow a change look the table up again in tr.doc. Column changes also carry filters,
 * totals, formats and sorting along. Commands given a cell or table position first see to it that
 * the caret is there, as the code they call reads the selection.
 */
import type { Node } from 'prosemirror-model'
import { type Command, type EditorState, Selection, type Transaction } from 'prosemirror-state'
import {
  addColumn,
  addRow,
  CellSelection,
  deleteTable,
  mergeCells,
  removeColumn,
  removeRow,
  splitCell,
  TableMap,
  type TableRect,
} from 'prosemirror-tables'
import { parseTableAggs } from '../../../../shared/editor/column-totals'
import { parseTableFilters } from '../../../../shared/editor/row-filters'
import { SCROLL_SUPPRESS_TR } from '../../core/transaction-metas'
import { type ColumnChange, shiftColumnBindings } from '../contents/column-bindings'
import { isRowHidden, setTableFilterExemptMeta } from '../contents/filter-plugin'
import { isSortActive, nextRowIdx, restoreBodyRowOrderTr } from '../contents/row-order'
import {
  featuresOf,
  parseTableFormats,
  serializeTableAggs,
  serializeTableFilters,
  serializeTableFormats,
} from '../contents/table-attrs'
import {
  caretIntoCellTr,
  caretIntoRowTr,
  cellPosAt,
  resolveTableAt,
  rowStart,
  safeSelectedRect,
  type TableEditor,
  tableAround,
  tableInfoAtPos,
  updateTableAttrs,
} from '../contents/table-place'
import { isLastRow } from './last-row'

// Rows and columns, cells that become one, and the table itself.

function insertRowTr(state: EditorState, rect: TableRect, row: number): Transaction {
  const tablePos = rect.tableStart - 1
  const tr = addRow(state.tr, rect, row)
  const rowIdx = nextRowIdx(rect.table)
  // The start is measured in the old table, which is enough: the rows before the new one keep
  // their size.
  if (rowIdx !== null) tr.setNodeAttribute(rowStart(rect.table, tablePos, row), 'rowIdx', rowIdx)
  return caretIntoRowTr(tr, tablePos, row).scrollIntoView()
}

// A sorted table takes new rows at its end: nobody could tell where an empty one belongs.
export function execAddRow(editor: TableEditor, side: 'above' | 'below'): boolean {
  const rect = safeSelectedRect(editor.state)
  if (!rect) return false
  const row = side === 'above' ? rect.top : rect.bottom
  // In a sorted table of 5 rows, a row asked for at index 2 goes in at index 5.
  const place = isSortActive(rect.table) ? rect.map.height : row
  editor.dispatch(insertRowTr(editor.state, rect, place))
  editor.focus()
  return true
}

// Tab in the last cell goes on in a new row.
export const addRowOnTabAtEnd: Command = (state, dispatch) => {
  const rect = safeSelectedRect(state)
  if (!rect || rect.right !== rect.map.width || !isLastRow(state, rect)) return false
  // Goes in at the very end and not at rect.bottom, as hidden rows may lie between. Without
  // dispatch the command only tells that it applies.
  dispatch?.(insertRowTr(state, rect, rect.map.height))
  return true
}

export function execInsertRowAtCell(
  editor: TableEditor,
  cellPos: number,
  side: 'above' | 'below',
): boolean {
  return selectInsideCell(editor, cellPos) && execAddRow(editor, side)
}

export function execInsertColumnAtCell(
  editor: TableEditor,
  cellPos: number,
  side: 'left' | 'right',
): boolean {
  return selectInsideCell(editor, cellPos) && execAddColumn(editor, side)
}

export function selectInsideCell(editor: TableEditor, cellPos: number): boolean {
  const { doc, tr } = editor.state
  // nodeAt can throw outside the document, hence the bounds. The roles cell and header_cell both
  // contain the word tested for.
  const cell = cellPos >= 0 && cellPos < doc.content.size ? doc.nodeAt(cellPos) : null
  if (!cell?.type.spec.tableRole?.includes('cell')) return false
  editor.dispatch(caretIntoCellTr(tr, cellPos))
  return true
}

export function execAddColumn(editor: TableEditor, side: 'left' | 'right'): boolean {
  const rect = safeSelectedRect(editor.state)
  if (!rect) return false
  const at = side === 'left' ? rect.left : rect.right
  const tablePos = rect.tableStart - 1
  const tr = addColumn(editor.state.tr, rect, at)
  // This and the next call need the added column to be in tr.doc already. With at = 1, what was
  // column 2 is now column 3.
  keepHeaderRow(tr, tablePos, at)
  remapColumnBindingsTr(tr, tablePos, { kind: 'insert', at })
  caretNearTr(tr, tablePos, rect.top, at).scrollIntoView()
  editor.dispatch(setTableFilterExemptMeta(tr, { keepExempt: tablePos }))
  editor.focus()
  return true
}

// At the edge of a table that has only its header row the library adds a plain cell.
function keepHeaderRow(tr: Transaction, tablePos: number, column: number): void {
  const row = tr.doc.nodeAt(tablePos)?.firstChild
  const { table_header: header } = tr.doc.type.schema.nodes
  const others = row?.children.filter((_, at) => at !== column) ?? []
  const cell = row?.maybeChild(column)
  // A plain cell becomes a header only if all its neighbours in the first row are headers. A first
  // row of mixed cells is left as it is.
  if (!cell || cell.type === header || !others.every(({ type }) => type === header)) return
  const before = row?.children.slice(0, column) ?? []
  // The openings of the table and of the row come before the first cell. With the table at 10 and
  // cells of size 4, column 2 is at 12 + 4 + 4 = 20.
  const pos = before.reduce((at, { nodeSize }) => at + nodeSize, tablePos + 2)
  if (header) tr.setNodeMarkup(pos, header, cell.attrs)
}

export function execDeleteColumn(editor: TableEditor): boolean {
  const rect = safeSelectedRect(editor.state)
  if (!rect || (rect.left === 0 && rect.right === rect.map.width)) return false
  const { left, right, tableStart } = rect
  const tablePos = tableStart - 1
  const { tr } = editor.state
  let place: TableRect | null = rect
  // From right to left, so the indexes still to come hold: for columns 1 and 2, first 2, then 1.
  // The map is rebuilt each time because removeColumn takes cell positions from it.
  for (let column = right - 1; column >= left && place; column--) {
    removeColumn(tr, place, column)
    const table: Node | undefined = tableInfoAtPos(tr.doc, tablePos)?.table
    place = table ? { ...rect, table, map: TableMap.get(table) } : null
  }
  remapColumnBindingsTr(tr, tablePos, { kind: 'delete', from: left, count: right - left })
  caretNearTr(tr, tablePos, rect.top, left)
  editor.dispatch(setTableFilterExemptMeta(tr, { keepExempt: tablePos }))
  editor.focus()
  return true
}

// Filters, totals, formats and sorting stay with their columns.
function remapColumnBindingsTr(tr: Transaction, tablePos: number, change: ColumnChange): void {
  // The node has its new shape here, but its attributes still count by the old columns.
  const place = tableInfoAtPos(tr.doc, tablePos)
  if (!place) return
  const features = featuresOf(place.table)
  const { filters, aggs, formats, sortCol } = shiftColumnBindings(
    {
      filters: parseTableFilters(features.filters),
      aggs: parseTableAggs(features.aggs),
      formats: parseTableFormats(features.formats),
      sortCol: features.sortCol,
    },
    change,
  )
  // place.table stays the node from before this call, which is why isSortActive below can still
  // tell that the table was sorted.
  updateTableAttrs(tr, tablePos, {
    filters: serializeTableFilters(filters),
    aggs: serializeTableAggs(aggs),
    formats: serializeTableFormats(formats),
    sortCol,
    sortDir: sortCol === null ? null : features.sortDir,
  })
  // By what was sorted nobody sees any more.
  if (isSortActive(place.table) && sortCol === null) restoreBodyRowOrderTr(tr, tablePos)
}

// Rows that a filter hides between those that are selected stay.
export function execDeleteRow(editor: TableEditor): boolean {
  const { state } = editor
  const rect = safeSelectedRect(state)
  if (!rect) return false
  const { top, bottom, left, map } = rect
  const tablePos = rect.tableStart - 1
  const isShown = (row: number) => !isRowHidden(state, tablePos, row)
  // With rows 2 to 4 selected and 3 hidden, this is 2 and 4.
  const gone = Array.from({ length: bottom - top }, (_, at) => top + at).filter(isShown)
  if (gone.length === 0 || gone.length === map.height) return false
  // The caret goes to the first shown row below, or else to the nearest shown one above. With top
  // 0 and nothing shown below, next is -1, which caretNearTr raises to 0.
  let next = bottom
  while (next < map.height && !isShown(next)) next++
  if (next === map.height) next = top - 1
  while (next > 0 && !isShown(next)) next--
  const { tr } = state
  // Bottom up, so the earlier indexes hold, with the table and its map read anew each time.
  for (const row of gone.reverse()) {
    const table = tableInfoAtPos(tr.doc, tablePos)?.table
    if (table) removeRow(tr, { ...rect, table, map: TableMap.get(table) }, row)
  }
  // Rows above keep their index, rows below move up by the number deleted. With 2 and 4 gone and 5
  // next, the caret goes to row 3.
  editor.dispatch(caretNearTr(tr, tablePos, next < top ? next : next - gone.length, left))
  editor.focus()
  return true
}

// What it stood in may be gone. The next press of the same button is about what lies beside that.
function caretNearTr(tr: Transaction, tablePos: number, row: number, column: number): Transaction {
  const place = tableInfoAtPos(tr.doc, tablePos)
  // After the last of 4 columns is deleted, column 3 is cut to 2.
  const last = place ? TableMap.get(place.table).width - 1 : 0
  const cellPos = place && cellPosAt(place, Math.max(0, row), Math.min(column, last))
  return cellPos === null ? tr : caretIntoCellTr(tr, cellPos)
}

export function execMergeCells(editor: TableEditor): boolean {
  return run(editor, mergeCells)
}

export function execSplitCell(editor: TableEditor): boolean {
  return run(editor, splitCell)
}

export function execDeleteTable(editor: TableEditor): boolean {
  return run(editor, deleteTable)
}

function run(editor: TableEditor, command: Command): boolean {
  const isDone = command(editor.state, editor.dispatch)
  if (isDone) editor.focus()
  return isDone
}

export function execSelectRow(editor: TableEditor): boolean {
  return selectLine(editor, CellSelection.rowSelection)
}

export function execSelectColumn(editor: TableEditor): boolean {
  return selectLine(editor, CellSelection.colSelection)
}

function selectLine(editor: TableEditor, lineOf: typeof CellSelection.rowSelection): boolean {
  const { doc, tr } = editor.state
  const rect = safeSelectedRect(editor.state)
  if (!rect) return false
  const { map, tableStart, top, left } = rect
  // That of the first selected cell, from whichever corner they were drawn. One that reaches down
  // from an earlier row stands for that.
  const row = map.map.slice(top * map.width, (top + 1) * map.width)
  const first = row.find((cell, at) => at >= left && map.findCell(cell).top === top)
  // Map entries count from tableStart. If no cell from left onwards begins in this row, the one at
  // left is taken.
  const $cell = doc.resolve(tableStart + (first ?? row[left] ?? 0))
  // The cell may end far below.
  const line = tr.setSelection(lineOf($cell))
  editor.dispatch(line.setMeta(SCROLL_SUPPRESS_TR, true))
  editor.focus()
  return true
}

// Puts the caret into a table that a menu is about, unless it is there.
export function runTableToolbarCommand(
  editor: TableEditor,
  tablePos: number,
  command: (editor: TableEditor, tablePos: number) => boolean,
): boolean {
  const place = resolveTableAt(editor.state, tablePos)
  if (!place) return false
  if (tableAround(editor.state.selection.$from)?.tablePos !== tablePos) {
    // A dispatch of its own, so that the command finds the caret in editor.state. Moving the caret
    // shifts no position, so tablePos still holds.
    const inside = Selection.near(editor.state.doc.resolve(tablePos + 1), 1)
    editor.dispatch(editor.state.tr.setSelection(inside))
  }
  return command(editor, tablePos)
}
