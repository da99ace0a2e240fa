import { Fragment, type Node } from 'prosemirror-model'

// A layout is one grid: the cells of all rows stand in the same columns, and a cell can reach over
// several columns and rows. A cell stands in the first place of its row that none from above covers.

// By its row, and its place among the row's own cells.
export interface LayoutCellCoord {
  r: number
  c: number
}

// In columns and rows of the grid; right and bottom are the first ones beyond it.
export interface PlacedCell extends LayoutCellCoord {
  node: Node
  left: number
  right: number
  top: number
  bottom: number
}

export interface LayoutPlacement {
  placements: readonly PlacedCell[]
  totalCols: number
  totalRows: number
}

export const MAX_COLUMNS = 8
export const MAX_ROWS = 8

type Rows = readonly (readonly Node[])[]

export function computeLayoutPlacement(layout: Node): LayoutPlacement {
  return place(rowsOf(layout))
}

function place(rows: Rows): LayoutPlacement {
  const covered = rows.map(() => new Set<number>())
  const placements: PlacedCell[] = []
  let totalCols = 0
  rows.forEach((cells, r) => {
    let left = 0
    cells.forEach((node, c) => {
      while (covered[r]?.has(left)) left++
      const right = left + clampSpan(node.attrs.colspan, Number.POSITIVE_INFINITY)
      const bottom = r + clampSpan(node.attrs.rowspan, rows.length - r)
      for (let row = r; row < bottom; row++) {
        for (let column = left; column < right; column++) covered[row]?.add(column)
      }
      placements.push({ node, r, c, left, right, top: r, bottom })
      left = right
    })
    totalCols = Math.max(totalCols, left)
  })
  return { placements, totalCols, totalRows: rows.length }
}

function clampSpan(span: unknown, max: number): number {
  const whole = Number.isFinite(span) ? Math.floor(Number(span)) : 1
  return Math.min(Math.max(1, whole), max)
}

export interface LayoutMergeRect {
  cells: readonly PlacedCell[]
  left: number
  right: number
  top: number
  bottom: number
}

// The smallest rectangle with both cells in it that cuts none in two.
export function resolveMergeRect(
  layout: Node,
  anchor: LayoutCellCoord,
  head: LayoutCellCoord,
): LayoutMergeRect | null {
  const { placements } = computeLayoutPlacement(layout)
  const at = ({ r, c }: LayoutCellCoord) => placements.find(cell => cell.r === r && cell.c === c)
  const [first, last] = [at(anchor), at(head)]
  if (!first || !last) return null
  let rect = around(first, last)
  for (;;) {
    const cut = placements.find(cell => overlaps(cell, rect) && !isInside(cell, rect))
    if (!cut) break
    rect = around(rect, cut)
  }
  return { ...rect, cells: placements.filter(cell => isInside(cell, rect)) }
}

type Box = Pick<PlacedCell, 'left' | 'right' | 'top' | 'bottom'>

function around(a: Box, b: Box): Box {
  return {
    left: Math.min(a.left, b.left),
    right: Math.max(a.right, b.right),
    top: Math.min(a.top, b.top),
    bottom: Math.max(a.bottom, b.bottom),
  }
}

function overlaps(a: Box, b: Box): boolean {
  return a.left < b.right && b.left < a.right && a.top < b.bottom && b.top < a.bottom
}

function isInside(cell: Box, rect: Box): boolean {
  return (
    cell.left >= rect.left &&
    cell.right <= rect.right &&
    cell.top >= rect.top &&
    cell.bottom <= rect.bottom
  )
}

// Null: nothing to merge.
export function mergeLayoutCells(
  layout: Node,
  anchor: LayoutCellCoord,
  head: LayoutCellCoord,
): Node | null {
  const rect = resolveMergeRect(layout, anchor, head)
  const kept = rect?.cells.find(cell => cell.left === rect.left && cell.top === rect.top)
  if (!rect || !kept || rect.cells.length < 2) return null
  const content = rect.cells.flatMap(({ node }) => (isEmptyCell(node) ? [] : node.children))
  const merged = layout.type.schema.nodes.layout_column?.createAndFill(
    { colspan: rect.right - rect.left, rowspan: rect.bottom - rect.top },
    content,
  )
  if (!merged) return null
  const rows = rowsOf(layout).map((cells, r) =>
    cells.flatMap((cell, c) => {
      if (r === kept.r && c === kept.c) return merged
      return rect.cells.some(each => each.r === r && each.c === c) ? [] : cell
    }),
  )
  return withRows(layout, withoutEmptyRows(rows))
}

// The places that it gives up are taken by the cells behind it, and new ones stand at the end.
export function splitLayoutCellAt(layout: Node, { r, c }: LayoutCellCoord): Node | null {
  const cell = rowsOf(layout)[r]?.[c]
  if (!cell || (cell.attrs.colspan <= 1 && cell.attrs.rowspan <= 1)) return null
  const single = withSpans(cell, 1, 1)
  const rows = rowsOf(layout).map(cells => cells.map(each => (each === cell ? single : each)))
  return withRows(layout, fillHoles(layout, rows))
}

export function addLayoutColumn(layout: Node): Node | null {
  if (computeLayoutPlacement(layout).totalCols >= MAX_COLUMNS) return null
  const rows = rowsOf(layout).map(cells => [...cells, emptyColumn(layout)])
  const { colSizes } = layout.attrs
  return withRows(layout, rows, { colSizes: colSizes && [...colSizes, 1] })
}

export function removeLayoutColumn(layout: Node): Node | null {
  const { placements, totalCols } = computeLayoutPlacement(layout)
  if (totalCols <= 1) return null
  const rows = rowsOf(layout).map((_, r) =>
    placements
      .filter(cell => cell.r === r && cell.left < totalCols - 1)
      .map(({ node, left, right }) =>
        right < totalCols ? node : withSpans(node, right - left - 1, node.attrs.rowspan),
      ),
  )
  const sizes = layout.attrs.colSizes?.slice(0, -1)
  return withRows(layout, withoutEmptyRows(rows), { colSizes: sizes?.length ? sizes : null })
}

export function addLayoutRow(layout: Node): Node | null {
  const { totalCols, totalRows } = computeLayoutPlacement(layout)
  if (totalRows >= MAX_ROWS) return null
  const row = Array.from({ length: Math.max(1, totalCols) }, () => emptyColumn(layout))
  return withRows(layout, [...rowsOf(layout), row])
}

export function removeLayoutRow(layout: Node): Node | null {
  const rows = rowsOf(layout)
  return rows.length <= 1 ? null : withRows(layout, withoutEmptyRows([...rows.slice(0, -1), []]))
}

// All that stands in it, cell by cell.
export function unwrappedLayout(layout: Node): Fragment {
  const blocks = rowsOf(layout).flatMap(cells => cells.flatMap(cell => cell.children))
  return Fragment.from(blocks)
}

// A row without cells of its own goes, and what reaches over it becomes that much lower: else the
// grid would keep a row that nobody sees.
function withoutEmptyRows(rows: Rows): Rows {
  const { placements } = place(rows)
  const isGone = (row: number) => rows[row]?.length === 0
  return rows
    .map((cells, r) =>
      cells.map((cell, c) => {
        const placed = placements.find(each => each.r === r && each.c === c)
        const { top = r, bottom = r + 1 } = placed ?? {}
        let height = 0
        for (let row = top; row < bottom; row++) if (!isGone(row)) height++
        return height === cell.attrs.rowspan ? cell : withSpans(cell, cell.attrs.colspan, height)
      }),
    )
    .filter(cells => cells.length > 0)
}

function fillHoles(layout: Node, rows: Rows): Rows {
  const { placements, totalCols: needed } = place(rows)
  // Columns that only one cell held are kept, too.
  const totalCols = Math.max(needed, computeLayoutPlacement(layout).totalCols)
  return rows.map((_, r) => {
    const filled: Node[] = []
    for (let column = 0; column < totalCols; ) {
      const cell = placements.find(
        each => each.top <= r && r < each.bottom && each.left <= column && column < each.right,
      )
      if (!cell) filled.push(emptyColumn(layout))
      else if (cell.r === r) filled.push(cell.node)
      column = cell?.right ?? column + 1
    }
    return filled.length > 0 ? filled : [emptyColumn(layout)]
  })
}

function withRows(layout: Node, rows: Rows, attrs: object = {}): Node | null {
  const row = layout.type.schema.nodes.layout_row
  if (!row || rows.length === 0) return null
  return layout.type.create(
    { ...layout.attrs, ...attrs },
    rows.map(cells => row.create(null, cells)),
  )
}

function rowsOf(layout: Node): Rows {
  return layout.children.map(row => row.children)
}

function withSpans(cell: Node, colspan: number, rowspan: number): Node {
  return cell.type.create({ ...cell.attrs, colspan, rowspan }, cell.content)
}

function emptyColumn(layout: Node): Node {
  const column = layout.type.schema.nodes.layout_column?.createAndFill()
  if (!column) throw new Error('The schema has no columns')
  return column
}

function isEmptyCell(cell: Node): boolean {
  const [only] = cell.children
  return cell.childCount === 1 && only?.type.name === 'paragraph' && only.content.size === 0
}

// The share of each column, when they fit the grid.
export function normalizeSizes(count: number, sizes: unknown): number[] | null {
  const isFit =
    Array.isArray(sizes) &&
    sizes.length === count &&
    sizes.every(size => Number.isFinite(size) && size > 0)
  return isFit ? [...sizes] : null
}

// What stands in a column never makes it wider than its share.
export function columnTemplate(count: number, sizes: unknown): string {
  const known = normalizeSizes(count, sizes)
  return known
    ? known.map(size => `minmax(0, ${size}fr)`).join(' ')
    : `repeat(${Math.max(1, count)}, minmax(0, 1fr))`
}

const MIN_SHARE = 0.15

// Of two neighbours one grows by what the other loses.
export function resizeColsAtDivider(
  sizes: readonly number[],
  divider: number,
  travelPx: number,
  widthPx: number,
): number[] {
  const total = sizes.reduce((sum, size) => sum + size, 0)
  const [left = 0, right = 0] = sizes.slice(divider, divider + 2)
  const min = Math.min(total * MIN_SHARE, left, right)
  const travel = widthPx > 0 ? (travelPx / widthPx) * total : 0
  const nextLeft = Math.min(Math.max(min, left + travel), left + right - min)
  return sizes.toSpliced(divider, 2, nextLeft, left + right - nextLeft)
}
