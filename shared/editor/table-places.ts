import { Fragment, type Node } from 'prosemirror-model'

// Where the cells of a table stand. A merged one takes several places, and keeps those below it
// from the rows that follow.

interface PlacedCell {
  cell: Node
  column: number
  // As far as there is room.
  width: number
  height: number
}

interface PlacedTable {
  rows: PlacedCell[][]
  width: number
  // By row, how many places no cell takes.
  missing: number[]
}

export function placedCells(table: Node): PlacedTable {
  // By column, the first row that nothing from above reaches into.
  const free: number[] = []
  const taken = table.children.map(() => 0)
  const rows = table.children.map((row, at) => {
    const isTaken = (column: number) => (free[column] ?? 0) > at
    let column = 0
    return row.children.map(cell => {
      while (isTaken(column)) column += 1
      const height = Math.min(cell.attrs.rowspan, table.childCount - at)
      let width = 1
      while (width < cell.attrs.colspan && !isTaken(column + width)) width += 1
      for (let below = at; below < at + height; below++) taken[below] = (taken[below] ?? 0) + width
      for (let right = 0; right < width; right++) free[column + right] = at + height
      column += width
      return { cell, column: column - width, width, height }
    })
  })
  return { rows, width: free.length, missing: taken.map(count => free.length - count) }
}

// Row by row, the cell in each place. Where a merged one covers several it stands in the first, and
// the others are null.
export function tablePlaces(table: Node): (Node | null)[][] {
  const { rows, width } = placedCells(table)
  return rows.map(cells => {
    const places = Array<Node | null>(width).fill(null)
    for (const { cell, column } of cells) places[column] = cell
    return places
  })
}

// With all tables in it whole. E-mails and archives have rows that are too short: what is missing
// stands at their ends. The editor's library would put it in front of some, at the first letter that
// is typed, and their values below the wrong heading.
export function withWholeTables(node: Node): Node {
  if (node.isTextblock || node.isLeaf) return node
  const children = node.children.map(withWholeTables)
  const isSame = children.every((child, at) => child === node.child(at))
  const own = isSame ? node : node.copy(Fragment.from(children))
  return own.type.spec.tableRole === 'table' ? wholeTable(own) : own
}

function wholeTable(table: Node): Node {
  const { rows, missing } = placedCells(table)
  const isFitting = ({ cell: { attrs }, height, width }: PlacedCell) =>
    attrs.colspan === width && attrs.rowspan === height
  if (missing.every(count => count === 0) && rows.flat().every(isFitting)) return table
  const { table_cell: plain, table_header: header } = table.type.schema.nodes
  return table.copy(
    Fragment.from(
      table.children.map((row, at) => {
        const cells = (rows[at] ?? []).map(place => (isFitting(place) ? place.cell : fitted(place)))
        const isHead = at === 0 && cells.length > 0 && cells.every(({ type }) => type === header)
        const empty = (isHead ? header : plain)?.createAndFill()
        const added = empty ? Array<Node>(missing[at] ?? 0).fill(empty) : []
        return row.copy(Fragment.from([...cells, ...added]))
      }),
    ),
  )
}

function fitted({ cell, height, width }: PlacedCell): Node {
  const colwidth = cell.attrs.colwidth?.slice(0, width) ?? null
  const attrs = { ...cell.attrs, colspan: width, rowspan: height, colwidth }
  return cell.type.create(attrs, cell.content)
}
