import type { Node } from 'prosemirror-model'
import { type EditorState, Selection, TextSelection, type Transaction } from 'prosemirror-state'
import { beginsWithText, caretBeside, deleteApart, emptyParagraph } from '../../core/document-rules'
import type { Reach } from '../../core/reach'
import { isWholeBlockBetween } from '../../core/whole-blocks'
import { beforeNextLine } from '../../core/whole-lines'
import { hiddenRows } from '../../tables/contents/filter-plugin'
import { computeLayoutPlacement, type LayoutCellCoord } from './layout-grid'

// The cells of layouts as places in the page.

export interface LayoutCellHit extends LayoutCellCoord {
  layoutPos: number
}

// The innermost cell with the position in it.
export function cellAtPos(doc: Node, pos: number): LayoutCellHit | null {
  const $pos = doc.resolve(pos)
  for (let depth = $pos.depth; depth >= 2; depth--) {
    if ($pos.node(depth).type.name !== 'layout_column') continue
    return {
      layoutPos: $pos.before(depth - 2),
      r: $pos.index(depth - 2),
      c: $pos.index(depth - 1),
    }
  }
  return null
}

export function isSameCell(one: LayoutCellHit, other: LayoutCellHit | null): boolean {
  return one.layoutPos === other?.layoutPos && one.r === other.r && one.c === other.c
}

// The near end of the cell above or below, or of what stands before or behind the layout.
export function besideCell(doc: Node, { layoutPos, r, c }: LayoutCellHit, dir: -1 | 1): number {
  const layout = doc.nodeAt(layoutPos)
  if (!layout) return layoutPos
  const { placements } = computeLayoutPlacement(layout)
  const own = placements.find(cell => cell.r === r && cell.c === c)
  const beside = placements.find(
    cell =>
      own &&
      (dir < 0 ? cell.bottom === own.top : cell.top === own.bottom) &&
      cell.left <= own.left &&
      own.left < cell.right,
  )
  if (!beside) {
    const edge = dir < 0 ? layoutPos : layoutPos + layout.nodeSize
    const outer = cellAtPos(doc, edge)
    const next = outer && Selection.findFrom(doc.resolve(edge), dir)
    return outer && !(next && isSameCell(outer, cellAtPos(doc, next.head)))
      ? besideCell(doc, outer, dir)
      : edge
  }
  let pos = layoutPos + 2
  for (const row of layout.children.slice(0, beside.r)) pos += row.nodeSize
  for (const cell of layout.child(beside.r).children.slice(0, beside.c)) pos += cell.nodeSize
  return dir < 0 ? pos + beside.node.nodeSize - 1 : pos + 1
}

// What is selected across cells goes, the cells stay: else those behind would move up, and the
// grid fall apart. Nor do the lines join that blocks were selected from. Null: it is about text alone.
export function deleteAcrossCells(state: EditorState): Transaction | null {
  const { doc, selection, tr } = state
  if (!(selection instanceof TextSelection)) return null
  const { from, to } = reachOverBlocks(selection)
  const pieces = piecesAcrossCells(doc, from, to, hiddenRows(state, { from, to }))
  if (pieces.length === 0) {
    if (from === selection.from && to === selection.to) return null
    pieces.push({ from, to, isWhole: false })
  }
  for (const piece of pieces.toReversed()) {
    if (piece.isWhole) tr.replaceWith(piece.from, piece.to, emptyParagraph(doc.type.schema))
    else deleteApart(tr, doc.resolve(piece.from), doc.resolve(piece.to))
  }
  // Where nothing but blocks goes, it stays in the line that they were selected from.
  const place = tr.mapping.map(from === selection.from ? from : selection.anchor, -1)
  return tr.setSelection(caretBeside(tr.doc, place, -1)).scrollIntoView()
}

// Blocks can only be selected from the lines beside them: of a line of which nothing is selected nothing is
// meant. That can't be told of an empty one, which goes along unless the block follows it.
export function reachOverBlocks(selection: Selection): Reach {
  const { $from, $to, from, to } = selection
  const tables = reachingOverTables(selection)
  if (tables.from < from || !isWholeBlockBetween($from, $to)) return tables
  let [behind, end] = [from, from]
  for (let { depth } = $from; end === $from.end(depth); depth--) {
    end = $from.after(depth)
    // Between two cells there is no place for a line.
    if (!$from.node(depth - 1).type.spec.traits?.isGrid) behind = end
  }
  const isBeside = end > from && !beginsWithText($from.doc.resolve(end).nodeAfter, 1)
  if ($from.parentOffset === 0 && !isBeside) return tables
  return { from: behind, to: tables.to > to ? tables.to : beforeNextLine($from, $to) }
}

// From its first place to beyond its end a table is selected as a whole.
function reachingOverTables({ $from, $to }: Selection): Reach {
  const shared = $from.sharedDepth($to.pos)
  let [from, to] = [$from.pos, $to.pos]
  for (let depth = shared + 1; depth <= $from.depth; depth++) {
    const start = $from.before(depth)
    const isFirst = $from.pos - start === $from.depth - depth + 1
    if (isFirst && isTable($from.node(depth))) from = Math.min(from, start)
  }
  for (let depth = shared + 1; depth <= $to.depth; depth++) {
    const end = $to.after(depth)
    const isLast = end - $to.pos === $to.depth - depth + 1
    if (isLast && isTable($to.node(depth))) to = Math.max(to, end)
  }
  return { from, to }
}

function isTable({ type }: Node): boolean {
  return type.spec.tableRole === 'table'
}

interface Piece {
  from: number
  to: number
  // All that a cell holds.
  isWhole: boolean
}

// Rows that a filter hides stay as they are.
function piecesAcrossCells(
  doc: Node,
  from: number,
  to: number,
  hidden: ReadonlySet<number>,
): Piece[] {
  const pieces: Piece[] = []
  let isCut = false
  let outside = from
  doc.nodesBetween(from, to, (node, pos) => {
    const end = pos + node.nodeSize
    if (node.type.name === 'layout' || isTable(node)) {
      // Selected with all that is in it.
      if (from <= pos && end <= to) return false
      if (outside < pos) pieces.push({ from: outside, to: pos, isWhole: false })
      outside = end
      return true
    }
    if (hidden.has(pos)) {
      isCut = true
      return false
    }
    const isCell = node.type.name === 'layout_column' || node.type.spec.tableRole?.endsWith('cell')
    if (!isCell) return true
    const [start, last] = [pos + 1, end - 1]
    if (start <= from && to <= last) {
      outside = from
      return true
    }
    isCut = true
    const piece = { from: Math.max(from, start), to: Math.min(to, last) }
    const isWhole = piece.from === start && piece.to === last
    const within = piecesAcrossCells(doc, piece.from, piece.to, hidden)
    pieces.push(...(within.length > 0 ? within : [{ ...piece, isWhole }]))
    return false
  })
  if (!isCut) return []
  if (outside < to) pieces.push({ from: outside, to, isWhole: false })
  return pieces
}
