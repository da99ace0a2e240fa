import { Fragment, type Node } from 'prosemirror-model'
import type { Transaction } from 'prosemirror-state'
import { TABLE_ORDER_TR } from '../../core/transaction-metas'
import { cellText, gridCell, hasMergedBodyCells, shownLocale } from './cells'
import { nextSortDirection, type SortDirection, sortedByText } from './sorting'
import { featuresOf, firstBodyRow, tableHasHeaderRow } from './table-attrs'
import {
  caretIntoRowTr,
  focusTableBodyCellTr,
  replaceTableTr,
  resolveTableAt,
  type TableEditor,
  tableInfoAtPos,
  updateTableAttrs,
} from './table-place'

// While a table is sorted each row knows its place in the order that the user gave it. It is
// numbered when the sorting begins, and forgets its number when that order is back: a row that
// is added to a long table would otherwise change all rows below it.

export function isSortActive(table: Node): boolean {
  const { sortEnabled, sortCol, sortDir } = featuresOf(table)
  return sortEnabled && sortCol !== null && sortDir !== null
}

// Sorting and filtering take whole rows: a cell that reaches into the next one would leave its
// values in other columns.
export function takesMergedCells(table: Node): boolean {
  return !featuresOf(table).filterEnabled && !isSortActive(table)
}

function withBodyRows(table: Node, rows: readonly Node[]): Node {
  const headers = table.children.slice(0, firstBodyRow(table))
  return table.copy(Fragment.from([...headers, ...rows]))
}

function bodyRows(table: Node): Node[] {
  return table.children.slice(firstBodyRow(table))
}

function withRowIdx(row: Node, rowIdx: number | null): Node {
  return row.attrs.rowIdx === rowIdx ? row : row.type.create({ ...row.attrs, rowIdx }, row.content)
}

// Rows that compare equal stay in the order that they have.
function sortedTable(table: Node, column: number, direction: SortDirection): Node {
  const first = firstBodyRow(table)
  const rows = bodyRows(table).map((row, at) => ({
    row,
    text: cellText(gridCell(table, first + at, column)),
  }))
  const sorted = sortedByText(rows, ({ text }) => text, direction, shownLocale())
  return withBodyRows(
    table,
    sorted.map(({ row }) => row),
  )
}

function numberedTable(table: Node): Node {
  return withBodyRows(table, bodyRows(table).map(withRowIdx))
}

// Rows without a number came later, and come last. Those that another window has merged meanwhile
// stay where they are.
function unsortedTable(table: Node): Node {
  const rowIdxOf = (row: Node): number => row.attrs.rowIdx ?? Number.MAX_SAFE_INTEGER
  const rows = bodyRows(table)
  if (!hasMergedBodyCells(table, firstBodyRow(table))) {
    rows.sort((a, b) => rowIdxOf(a) - rowIdxOf(b))
  }
  return withBodyRows(
    table,
    rows.map(row => withRowIdx(row, null)),
  )
}

export function restoreBodyRowOrderTr(tr: Transaction, tablePos: number): Transaction {
  const place = tableInfoAtPos(tr.doc, tablePos)
  return place ? replaceTableTr(tr, tablePos, unsortedTable(place.table)) : tr
}

// The place at the end for a row that joins a sorted table.
export function nextRowIdx(table: Node): number | null {
  if (!isSortActive(table)) return null
  return bodyRows(table).reduce((next, { attrs }) => Math.max(next, (attrs.rowIdx ?? -1) + 1), 0)
}

// The caret stays in its cell.
function setFirstRowHeaderTr(tr: Transaction, tablePos: number, enabled: boolean): Transaction {
  const place = tableInfoAtPos(tr.doc, tablePos)
  const type = tr.doc.type.schema.nodes[enabled ? 'table_header' : 'table_cell']
  if (!place || !type) return tr
  let pos = tablePos + 2
  for (const cell of place.table.firstChild?.children ?? []) {
    if (cell.type !== type) tr.setNodeMarkup(pos, type, cell.attrs)
    pos += cell.nodeSize
  }
  return tr
}

// Sorting and filtering need a header row, and whole rows below it. None where they can't work.
export function ensureHeaderRowTr(tr: Transaction, tablePos: number): Transaction | null {
  setFirstRowHeaderTr(tr, tablePos, true)
  const place = tableInfoAtPos(tr.doc, tablePos)
  return place && !hasMergedBodyCells(place.table, 1) ? tr : null
}

export function execToggleTableSort(editor: TableEditor, pos?: number): boolean {
  const { state } = editor
  const place = resolveTableAt(state, pos)
  if (!place) return false
  const { table, tablePos } = place
  const { tr } = state
  if (featuresOf(table).sortEnabled) {
    updateTableAttrs(tr, tablePos, { sortEnabled: false, sortCol: null, sortDir: null })
    if (isSortActive(table)) restoreBodyRowOrderTr(tr, tablePos)
  } else {
    if (!ensureHeaderRowTr(tr, tablePos)) return false
    updateTableAttrs(tr, tablePos, { sortEnabled: true })
  }
  editor.dispatch(focusTableBodyCellTr(tr, tablePos))
  editor.focus()
  return true
}

// A click on the column's sort button.
export function execToggleSortColumn(editor: TableEditor, column: number, pos?: number): boolean {
  const { state } = editor
  const place = resolveTableAt(state, pos)
  if (!place || hasMergedBodyCells(place.table, firstBodyRow(place.table))) return false
  const { table, tablePos } = place
  const { sortCol, sortDir } = featuresOf(table)
  const direction = nextSortDirection(sortCol, sortDir, column)
  const { tr } = state
  if (direction) {
    updateTableAttrs(tr, tablePos, { sortEnabled: true, sortCol: column, sortDir: direction })
    const now = tr.doc.nodeAt(tablePos) ?? table
    const isNumbered =
      isSortActive(table) && bodyRows(table).some(({ attrs }) => attrs.rowIdx !== null)
    const numbered = isNumbered ? now : numberedTable(now)
    replaceTableTr(tr, tablePos, sortedTable(numbered, column, direction))
  } else {
    updateTableAttrs(tr, tablePos, { sortCol: null, sortDir: null })
    restoreBodyRowOrderTr(tr, tablePos)
  }
  editor.dispatch(focusTableBodyCellTr(tr, tablePos, column).setMeta(TABLE_ORDER_TR, true))
  editor.focus()
  return true
}

export function canReorderRows(table: Node): boolean {
  return !featuresOf(table).sortEnabled && !hasMergedBodyCells(table, firstBodyRow(table))
}

// Rows of data are counted from 0; `insertBefore` may be their number: the end.
export function execMoveRow(
  editor: TableEditor,
  tablePos: number,
  from: number,
  insertBefore: number,
): boolean {
  const { state } = editor
  const place = tableInfoAtPos(state.doc, tablePos)
  if (!place || !canReorderRows(place.table)) return false
  const rows = bodyRows(place.table)
  const order = reorderIndices(rows.length, from, insertBefore)
  if (insertBefore < 0 || insertBefore > rows.length || order.every((row, at) => row === at)) {
    return false
  }
  const moved = order.flatMap(row => rows[row] ?? [])
  const tr = replaceTableTr(state.tr, tablePos, withBodyRows(place.table, moved))
  // The caret would go on behind the table.
  const row = firstBodyRow(place.table) + order.indexOf(from)
  editor.dispatch(caretIntoRowTr(tr, tablePos, row))
  editor.focus()
  return true
}

export function reorderIndices(count: number, from: number, insertBefore: number): number[] {
  const order = Array.from({ length: count }, (_, at) => at)
  if (from < 0 || from >= count || insertBefore === from || insertBefore === from + 1) return order
  order.splice(from, 1)
  order.splice(insertBefore > from ? insertBefore - 1 : insertBefore, 0, from)
  return order
}

export function execToggleHeaderRow(editor: TableEditor, pos?: number): boolean {
  const { state } = editor
  const place = resolveTableAt(state, pos)
  if (!place) return false
  const isOn = tableHasHeaderRow(place.table)
  const tr = setFirstRowHeaderTr(state.tr, place.tablePos, !isOn)
  // A row of data now: it stays the first one when the order of before comes back.
  if (isOn && isSortActive(place.table)) tr.setNodeAttribute(place.tablePos + 1, 'rowIdx', -1)
  if (tr.docChanged) editor.dispatch(tr)
  editor.focus()
  return true
}
