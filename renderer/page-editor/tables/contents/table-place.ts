import type { Node, ResolvedPos } from 'prosemirror-model'
import { type EditorState, Selection, type Transaction } from 'prosemirror-state'
import { selectedRect, TableMap, type TableRect } from 'prosemirror-tables'
import type { EditorView } from 'prosemirror-view'
import type { TableFeatures } from '../../../../shared/editor/schema/table-nodes'
import { activeFilters, tableBodyRowHidden } from './filters'
import { firstBodyRow, isNoteTable } from './table-attrs'

// Where tables stand in the page, and where the caret goes in them.

export interface TablePlace {
  table: Node
  // Before the table.
  tablePos: number
}

// What commands need of the editor.
export type TableEditor = Pick<EditorView, 'state' | 'dispatch' | 'focus'>

const NONE: readonly TablePlace[] = []
const known = new WeakMap<Node, readonly TablePlace[]>()

// All tables inside a node, by their distance from its content. Asked at every key: what did not
// change is not looked through again.
export function tablesIn(node: Node): readonly TablePlace[] {
  if (node.isTextblock || node.isLeaf) return NONE
  const before = known.get(node)
  if (before) return before
  const found: TablePlace[] = []
  node.forEach((child, offset) => {
    if (isNoteTable(child)) found.push({ table: child, tablePos: offset })
    for (const { table, tablePos } of tablesIn(child)) {
      found.push({ table, tablePos: offset + 1 + tablePos })
    }
  })
  const places = found.length > 0 ? found : NONE
  known.set(node, places)
  return places
}

export function tableInfoAtPos(doc: Node, pos: number): TablePlace | null {
  const table = pos >= 0 && pos <= doc.content.size ? doc.nodeAt(pos) : null
  return isNoteTable(table) ? { table, tablePos: pos } : null
}

// The innermost one.
export function tableAround($pos: ResolvedPos): TablePlace | null {
  for (let { depth } = $pos; depth > 0; depth--) {
    const table = $pos.node(depth)
    if (isNoteTable(table)) return { table, tablePos: $pos.before(depth) }
  }
  return null
}

// A command that names a table never falls upon another one.
export function resolveTableAt({ doc, selection }: EditorState, pos?: number): TablePlace | null {
  return pos === undefined ? tableAround(selection.$from) : tableInfoAtPos(doc, pos)
}

export function safeSelectedRect(state: EditorState): TableRect | null {
  if (!tableAround(state.selection.$from)) return null
  try {
    return selectedRect(state)
  } catch {
    return null
  }
}

export function rowStart(table: Node, tablePos: number, row: number): number {
  let pos = tablePos + 1
  for (let at = 0; at < row; at++) pos += table.child(at).nodeSize
  return pos
}

// Changes no position: carets and marks in the table stay where they are.
export function updateTableAttrs(
  tr: Transaction,
  tablePos: number,
  patch: Partial<TableFeatures>,
): Transaction {
  for (const [name, value] of Object.entries(patch)) {
    if (tr.doc.nodeAt(tablePos)?.attrs[name] !== value) tr.setNodeAttribute(tablePos, name, value)
  }
  return tr
}

export function replaceTableTr(tr: Transaction, tablePos: number, next: Node): Transaction {
  const table = tr.doc.nodeAt(tablePos)
  return table ? tr.replaceWith(tablePos, tablePos + table.nodeSize, next) : tr
}

export function caretIntoCellTr(tr: Transaction, cellPos: number): Transaction {
  return tr.setSelection(Selection.near(tr.doc.resolve(cellPos + 1), 1))
}

// Into the first cell that begins in the row.
export function caretIntoRowTr(tr: Transaction, tablePos: number, row: number): Transaction {
  const place = tableInfoAtPos(tr.doc, tablePos)
  const hasCells = place && row < place.table.childCount && place.table.child(row).childCount > 0
  return hasCells ? caretIntoCellTr(tr, rowStart(place.table, tablePos, row) + 1) : tr
}

// Into a column of the first row of data that is shown.
export function focusTableBodyCellTr(tr: Transaction, tablePos: number, column = 0): Transaction {
  const place = tableInfoAtPos(tr.doc, tablePos)
  if (!place) return tr
  const { table } = place
  const filters = activeFilters(table) ?? []
  let row: number = firstBodyRow(table)
  while (row < table.childCount && tableBodyRowHidden(table, row, filters)) row++
  const cellPos = cellPosAt(place, row < table.childCount ? row : 0, column)
  return cellPos === null ? tr : caretIntoCellTr(tr, cellPos)
}

// The cell that covers a place of the grid.
export function cellPosAt({ table, tablePos }: TablePlace, row: number, column: number) {
  const { map, width, height } = TableMap.get(table)
  const isInside = row >= 0 && row < height && column >= 0 && column < width
  const offset = isInside ? map[row * width + column] : undefined
  return offset === undefined ? null : tablePos + 1 + offset
}
