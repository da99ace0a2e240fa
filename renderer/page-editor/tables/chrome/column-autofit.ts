/*
 * Fits one table column to its widest measurable cell. The column's unmerged cells are collected,
 * with formatted numbers put in place of typed ones, and drawn in a hidden table outside the
 * editor whose rendered width is the answer. That width is rounded, limited and written to the
 * colwidth attribute of the cells in one transaction. The result is false when nothing was
 * measured or nothing had to change.
 */
import { DOMSerializer, type Node } from 'prosemirror-model'
import { TableMap } from 'prosemirror-tables'
import type { EditorView } from 'prosemirror-view'
import { gridCell, isCovered } from '../contents/cells'
import { numericCellDisplay } from '../contents/number-format'
import { featuresOf, parseTableFormats, TABLE_COL_MAX_WIDTH } from '../contents/table-attrs'
import { cellPosAt, type TablePlace, tableAround } from '../contents/table-place'
import { syncTableDomAttrs } from './table-dom'

const AUTOFIT_MIN_WIDTH = 25

// As wide as the widest thing in the column. False: there is nothing to fit it to.
export function autofitColumnAtCell(
  view: EditorView,
  cellPos: number,
  spanColumn: 'first' | 'last',
): boolean {
  const $cell = view.state.doc.resolve(cellPos)
  const place = tableAround($cell)
  if (!view.editable || !place) return false
  // The map counts from the start of the table's content, hence the extra 1. The right edge is
  // exclusive: a cell over columns 1 and 2 has left 1 and right 3, so 'last' gives 2.
  const { left, right } = TableMap.get(place.table).findCell(cellPos - place.tablePos - 1)
  const column = spanColumn === 'first' ? left : right - 1
  const width = measureWidth(view, place.table, column, cellsAsShown(place.table, column))
  if (!width) return false
  // Rounding up keeps a fraction of a pixel from wrapping the text: 80.2 becomes 81, while 12 is
  // raised to 25.
  const wanted = Math.min(TABLE_COL_MAX_WIDTH, Math.max(AUTOFIT_MIN_WIDTH, Math.ceil(width)))
  return setColumnWidth(view, place, column, wanted)
}

function cellsAsShown(table: Node, column: number): Node[] {
  const isNumber = parseTableFormats(featuresOf(table).formats)[column] === 'number'
  return table.children.flatMap((_, row) => {
    const cell = gridCell(table, row, column)
    // The width of a cell over several columns says nothing about this one alone.
    if (!cell || cell.attrs.colspan > 1 || cell.attrs.rowspan > 1 || !isMeasurable(cell)) return []
    const number = isNumber ? numericCellDisplay(cell, table, column) : null
    if (number === null) return [cell]
    const { schema } = cell.type
    // Type and attributes are kept, so a header cell is still recognised when measureWidth adds
    // the filter button.
    return [cell.type.create(cell.attrs, schema.node('paragraph', null, schema.text(number)))]
  })
}

function isMeasurable(cell: Node): boolean {
  const only = cell.childCount === 1 ? cell.firstChild : null
  let isFit = !(only?.isTextblock && only.childCount === 0)
  cell.descendants(({ type, attrs }) => {
    const isOpenWidth = type.name === 'image_figure' && !attrs.width
    // Returning false only skips the children of that node. Its siblings are still visited, and
    // &&= keeps them from turning the answer back to true.
    isFit &&= !type.spec.traits?.fillsWidth && !isOpenWidth
    return isFit
  })
  return isFit
}

// Out of sight, in a table of the same looks.
function measureWidth(
  view: EditorView,
  table: Node,
  column: number,
  cells: readonly Node[],
): number {
  if (cells.length === 0) return 0
  const outer = document.createElement('div')
  outer.className = view.dom.parentElement?.className ?? ''
  // Hidden by visibility, the copy is still laid out; with display none its width would be 0.
  outer.style.cssText = 'position: absolute; left: -100000px; top: 0; visibility: hidden'
  const inner = outer.appendChild(document.createElement('div'))
  inner.className = `${view.dom.className} note-table-frame`
  const copy = inner.appendChild(document.createElement('table'))
  copy.style.cssText = 'width: max-content; min-width: 0; table-layout: auto; margin: 0'
  syncTableDomAttrs(copy, table)
  const body = copy.appendChild(document.createElement('tbody'))
  const serializer = DOMSerializer.fromSchema(view.state.schema)
  const { rowNumbers, filterEnabled } = featuresOf(table)
  for (const cell of cells) {
    const drawn = serializer.serializeNode(cell) as HTMLElement // cells are elements
    // One row for each cell makes a table of a single column, as wide as its widest cell.
    body.appendChild(document.createElement('tr')).append(drawn)
    // The numbers of rows take their room too.
    if (rowNumbers && column === 0) drawn.classList.add('note-table-rownum-cell')
    if (!filterEnabled || cell.type.name !== 'table_header') continue
    drawn.appendChild(document.createElement('button')).className = 'note-table-filter-btn'
  }
  document.body.append(outer)
  try {
    return copy.getBoundingClientRect().width
  } finally {
    outer.remove()
  }
}

function setColumnWidth(
  view: EditorView,
  place: TablePlace,
  column: number,
  width: number,
): boolean {
  const { tr } = view.state
  const map = TableMap.get(place.table)
  // Setting an attribute moves no positions, so the map and places of the old table hold for the
  // whole loop.
  for (let row = 0; row < map.height; row++) {
    const cell = gridCell(place.table, row, column)
    const pos = cellPosAt(place, row, column)
    const isSeen =
      row > 0 && isCovered(map, row, column) && pos === cellPosAt(place, row - 1, column)
    if (!cell || pos === null || isSeen) continue
    const { colspan, colwidth } = cell.attrs
    // Index within the cell's own widths: for column 2 in a cell that starts at column 1 it is 1.
    const at = column - map.colCount(pos - place.tablePos - 1)
    if (colwidth?.[at] === width) continue
    // Attributes of a node must not be changed in place, hence the copy. Without widths, a cell
    // over two columns given 90 at index 1 gets [0, 90], where 0 means no fixed width.
    const widths: number[] = colwidth ? [...colwidth] : Array(colspan).fill(0)
    widths[at] = width
    tr.setNodeAttribute(pos, 'colwidth', widths)
  }
  if (tr.docChanged) view.dispatch(tr)
  return tr.docChanged
}
