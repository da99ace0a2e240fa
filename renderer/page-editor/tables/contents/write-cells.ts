import { Fragment, type Node } from 'prosemirror-model'
import { TableMap } from 'prosemirror-tables'
import { takesMergedCells } from './row-order'

// Cells that are written over those of a table, from one place on. The library's own way of it puts
// what it splits off merged cells into other columns.

interface Placed {
  cell: Node
  // Its first place.
  row: number
  column: number
}

export interface CellRange {
  // Those of the table that are written to: what a filter hides between them stays.
  rows: readonly number[]
  left: number
  width: number
}

// The table grows as needed, and what is written is repeated to fill the range. A merged cell that
// it reaches into is split.
export function withCellsWritten(
  table: Node,
  written: Node,
  { rows, left, width }: CellRange,
): Node {
  const [old, come] = [placesOf(table), placesOf(written)]
  const { table_cell: plain } = table.type.schema.nodes
  const empty = (like?: Node) => (like?.type ?? plain)?.createAndFill() as Node
  const lines = new Map(rows.map((row, at) => [row, at]))
  const columns = Math.max(old[0]?.length ?? 0, left + width)
  const isWritten = (column: number) => left <= column && column < left + width
  const split = new Set(
    rows.flatMap(
      row => old[row]?.filter(({ cell }, column) => isWritten(column) && isMerged(cell)) ?? [],
    ),
  )
  // Around hidden rows nothing can be merged.
  const isApart = !takesMergedCells(table) || rows.some((row, at) => row !== (rows[0] ?? 0) + at)

  const cellAt = (row: number, column: number): Node | null => {
    const under = old[row]?.[column]
    const line = lines.get(row)
    if (line === undefined || !isWritten(column)) {
      if (!under) return empty()
      const isFirst = under.row === row && under.column === column
      if (!split.has(under)) return isFirst ? under.cell : null
      return isFirst ? spanning(under.cell, 1, 1) : empty(under.cell)
    }
    const [at, offset] = [line % come.length, (column - left) % (come[0]?.length ?? 1)]
    const own = come[at]?.[offset]
    if (!own) return empty(under?.cell)
    if (own.row !== at || own.column !== offset) return isApart ? empty(under?.cell) : null
    const { background, colspan, rowspan } = own.cell.attrs
    const spans = isApart
      ? { colspan: 1, rowspan: 1 }
      : {
          colspan: Math.min(colspan, left + width - column),
          rowspan: Math.min(rowspan, rows.length - line),
        }
    const isAlike = under && !isMerged(under.cell) && spans.colspan === 1
    const colwidth = isAlike ? under.cell.attrs.colwidth : null
    // Whether it is one of a header its place tells.
    const type = under?.cell.type ?? plain ?? own.cell.type
    return type.create({ ...spans, background, colwidth }, own.cell.content)
  }

  const height = Math.max(old.length, (rows.at(-1) ?? -1) + 1)
  const lineType = table.child(0).type
  return table.copy(
    Fragment.from(
      Array.from({ length: height }, (_, row) => {
        const cells = Array.from({ length: columns }, (_, column) => cellAt(row, column))
        const present = cells.filter(cell => cell !== null)
        return lineType.create(table.maybeChild(row)?.attrs ?? null, present)
      }),
    ),
  )
}

// By row and column. One that covers several places stands in each of them.
function placesOf(table: Node): Placed[][] {
  const { map, width, height } = TableMap.get(table)
  const known = new Map<number, Placed>()
  return Array.from({ length: height }, (_, row) =>
    Array.from({ length: width }, (_, column) => {
      const offset = map[row * width + column] ?? 0
      const placed = known.get(offset) ?? { cell: table.nodeAt(offset) as Node, row, column }
      known.set(offset, placed)
      return placed
    }),
  )
}

function isMerged({ attrs }: Node): boolean {
  return attrs.colspan > 1 || attrs.rowspan > 1
}

function spanning(cell: Node, colspan: number, rowspan: number): Node {
  const colwidth = cell.attrs.colwidth?.slice(0, colspan) ?? null
  return cell.type.create({ ...cell.attrs, colspan, rowspan, colwidth }, cell.content)
}
