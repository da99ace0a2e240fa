import { type Attrs, Fragment, type Node } from 'prosemirror-model'
import { zelkoraSchema } from '../../../shared/editor'
import { placedCells } from '../../../shared/editor/table-places'
import { fitted, Unwritable } from './fitting'
import type { PageRewriting } from './rewritten-page'

// A table in Markdown has as many cells in each row, and one line in each cell. What that leaves of a
// stored table must not come back in its place.

export function rewrittenTable(
  page: PageRewriting,
  attrs: Attrs,
  [stored, given, now]: readonly [stored: Node, given: Node, now: Node],
): Node[] {
  const places = new MergedPlaces()
  const own = places.apart(stored).children
  const [read, come] = [given.children, now.children]
  // An empty head isn't told. Another one takes its place.
  const isHeadTold = read.length === own.length
  const hidden = isHeadTold ? [] : own.slice(0, 1)
  const head = isHead(come[0]) ? [] : hidden
  if (read.length !== own.length - hidden.length) throw new Unwritable('llmTrouble.mergedCells')
  const rows = page.list(
    own.slice(hidden.length),
    read.map(row => [row]),
    come,
  )
  const isAsWide = now.firstChild?.childCount === given.firstChild?.childCount
  const table = stored.type.create(
    isAsWide || hasSameStart(given, now) ? attrs : { ...attrs, ...noColumns },
    places.together([...head, ...rows.filter(row => !page.isLine(row))]),
  )
  return [table, ...rows.filter(page.isLine)]
}

// Sorting, filters and totals name columns by their places.
const noColumns = { sortCol: null, sortDir: null, filters: null, aggs: null, formats: null }

function hasSameStart(given: Node, now: Node): boolean {
  const [names, others] = [given, now].map(
    table => table.firstChild?.children.map(cell => cell.textContent) ?? [],
  ) as [string[], string[]]
  return names.slice(0, others.length).every((name, index) => name === others[index])
}

function isHead(row: Node | undefined): boolean {
  return row?.firstChild?.type === zelkoraSchema.nodes.table_header
}

// The assistant reads the places that merged cells cover as empty cells. Those that he leaves as
// they are, beside the same cell, it covers again. Where he changed them it is split.
class MergedPlaces {
  // By the cell that stands in a covered place: how far it is from the merged one.
  private readonly covered = new Map<Node, { row: number; column: number }>()

  // With a cell in each place.
  apart(table: Node): Node {
    const { rows } = placedCells(table)
    const grid = rows.map((): Node[] => [])
    for (const [at, cells] of rows.entries()) {
      for (const { cell, column, height, width } of cells) {
        for (let row = 0; row < height; row++) {
          for (let right = 0; right < width; right++) {
            const line = grid[at + row] ?? []
            const isFirst = row + right === 0
            line[column + right] = isFirst ? cell : this.coveredPlace(cell, { row, column: right })
          }
        }
      }
    }
    return table.copy(
      Fragment.from(table.children.map((row, at) => row.copy(Fragment.from(grid[at] ?? [])))),
    )
  }

  private coveredPlace({ type }: Node, distance: { row: number; column: number }): Node {
    const cell = type.create(null, zelkoraSchema.node('paragraph'))
    this.covered.set(cell, distance)
    return cell
  }

  together(rows: readonly Node[]): Node[] {
    const gone = rows.map(() => new Set<number>())
    const cells = rows.map((row, at) =>
      row.children.map((cell, column) => {
        const { colspan, rowspan, colwidth } = cell.attrs
        if (colspan * rowspan === 1) return cell
        const places = Array.from({ length: colspan * rowspan - 1 }, (_, index) => ({
          row: Math.floor((index + 1) / colspan),
          column: (index + 1) % colspan,
        }))
        const isWhole = places.every(place => {
          const known = this.covered.get(
            rows[at + place.row]?.maybeChild(column + place.column) as Node,
          )
          return known?.row === place.row && known.column === place.column
        })
        if (!isWhole) {
          const widths = colwidth?.slice(0, 1) ?? null
          return cell.type.create(
            { ...cell.attrs, colspan: 1, rowspan: 1, colwidth: widths },
            cell.content,
          )
        }
        for (const place of places) gone[at + place.row]?.add(column + place.column)
        return cell
      }),
    )
    return rows.map((row, at) =>
      row.copy(Fragment.from(cells[at]?.filter((_, column) => !gone[at]?.has(column)) ?? [])),
    )
  }
}

export function rewrittenRow(page: PageRewriting, stored: Node, given: Node, now: Node): Node[] {
  const cells =
    now.childCount === given.childCount
      ? stored.children.flatMap((cell, index) =>
          page.heir(
            cell,
            given.children.slice(index, index + 1),
            now.children.slice(index, index + 1),
          ),
        )
      : page.list(
          stored.children,
          given.children.map(cell => [cell]),
          now.children,
        )
  const row = stored.copy(Fragment.from(cells.filter(cell => !page.isLine(cell))))
  return [row, ...cells.filter(page.isLine)]
}

export function rewrittenCell(
  page: PageRewriting,
  attrs: Attrs,
  [stored, given, now]: readonly [stored: Node, given: Node, now: Node],
): Node[] {
  const type = now.type === given.type ? stored.type : now.type
  const isOneLine = stored.childCount === 1 && stored.firstChild?.isTextblock
  const linesOf = (cell: Node) => (isOneLine ? cell.children : cell.children.flatMap(cutAtBreaks))
  const read = linesOf(given)
  // Of a list or of code only its words were read.
  const isWhole = stored.children.every(node => node.isTextblock)
  if (!isWhole) throw new Unwritable('llmTrouble.mergedCells')
  return fitted(type, attrs, page.blocks(stored.children, read, linesOf(now)))
}

function cutAtBreaks(block: Node): Node[] {
  const lines: Node[] = []
  let start = 0
  block.forEach((child, offset) => {
    if (child.type.name !== 'hard_break') return
    lines.push(block.cut(start, offset))
    start = offset + 1
  })
  return [...lines, start > 0 ? block.cut(start) : block]
}
