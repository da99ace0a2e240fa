import { Fragment, type Node, type ResolvedPos, Slice } from 'prosemirror-model'
import { type Selection, TextSelection } from 'prosemirror-state'
import { TableMap } from 'prosemirror-tables'
import type { Transform } from 'prosemirror-transform'
import { withWholeTables } from '../../../shared/editor/table-places'

// A frame of which only some lines are selected stays where it is, with its title: the lines alone
// come along. One that is selected to its end comes whole, and takes in nothing behind it. So does one
// that wouldn't stay: its title would be lost. `cut`: the page without what is selected.
export function withoutCutFrames(slice: Slice, selection: Selection, cut: () => Transform): Slice {
  const { $from, $to } = selection
  // A block can be dragged while something else is selected.
  if (!(selection instanceof TextSelection) || !slice.eq(selection.content())) return slice
  const commonDepth = $from.sharedDepth($to.pos)
  const start = openEdge(slice.content, $from, { depth: 0, commonDepth, dir: -1 })
  const end = openEdge(start.content, $to, { depth: 0, commonDepth, dir: 1, cut })
  return new Slice(end.content, start.open, end.open)
}

// Each value of a table that is selected in part keeps its column: where others are left out there
// are empty cells.
function withAllColumns(cut: Node, $edge: ResolvedPos, depth: number, dir: -1 | 1): Node {
  if (dir > 0) return withWholeTables(cut)
  const { map, width } = TableMap.get($edge.node(depth))
  const first = map.indexOf($edge.before(depth + 2) - $edge.start(depth))
  const isLeftOut = new Set(map.slice(0, first))
  const row = $edge.index(depth)
  const rows = cut.children.map((line, at) => {
    const cells = [...line.children]
    const places = map.slice((row + at) * width, (row + at + 1) * width)
    const empty = () => cut.type.schema.nodes.table_cell?.createAndFill() ?? []
    const left = places.flatMap((place, column) => {
      if (isLeftOut.has(place)) return empty()
      const isFirst = place !== places[column - 1] && place !== map[(row + at - 1) * width + column]
      return isFirst ? (cells.shift() ?? []) : []
    })
    return line.copy(Fragment.from(left))
  })
  return withWholeTables(cut.copy(Fragment.from(rows)))
}

interface Edge {
  // Of the block in the page that the content comes from.
  depth: number
  // So deep lies what both ends are in.
  commonDepth: number
  dir: -1 | 1
  // For the end alone.
  cut?: () => Transform
}

// `open`: how many blocks the edge lies in.
function openEdge(
  content: Fragment,
  $edge: ResolvedPos,
  edge: Edge,
): { content: Fragment; open: number } {
  const { dir, commonDepth, cut } = edge
  const depth = edge.depth + 1
  const index = dir < 0 ? 0 : content.childCount - 1
  const node = depth > $edge.depth ? null : content.maybeChild(index)
  if (!node) return { content, open: 0 }
  const inner = openEdge(node.content, $edge, { ...edge, depth })
  if (depth > commonDepth && node.type.spec.tableRole === 'table') {
    const table = withAllColumns(node.copy(inner.content), $edge, depth, dir)
    return { content: content.replaceChild(index, table), open: 0 }
  }
  const isFrame = depth > commonDepth && node.type.spec.traits?.isFrame
  const isWhole =
    $edge.pos === $edge[dir < 0 ? 'start' : 'end'](depth) - dir * ($edge.depth - depth)
  if (isFrame && !isWhole && (!cut || staysBehind($edge, depth, cut()))) {
    const blocks = content.content.toSpliced(index, 1, ...inner.content.content)
    return { content: Fragment.from(blocks), open: inner.open }
  }
  return {
    content: content.replaceChild(index, node.copy(inner.content)),
    open: isFrame && dir > 0 ? 0 : inner.open + 1,
  }
}

// What is left of its last line can join the words before the selection: then no frame is there any more.
function staysBehind($to: ResolvedPos, depth: number, { doc, mapping }: Transform): boolean {
  const { type, attrs } = $to.node(depth)
  const $rest = doc.resolve(mapping.map($to.pos))
  for (let around = $rest.depth; around > 0; around--) {
    const behind = doc.nodeAt($rest.after(around))
    if ([$rest.node(around), behind].some(each => each?.hasMarkup(type, attrs))) return true
  }
  return false
}
