import { Fragment, type ResolvedPos, Slice } from 'prosemirror-model'
import { type Selection, TextSelection } from 'prosemirror-state'

// A frame of which only some lines are selected stays where it is, with its title: the lines alone
// come along. One that is selected to its end comes whole, and takes in nothing behind it.
export function withoutCutFrames(slice: Slice, selection: Selection): Slice {
  const { $from, $to } = selection
  // A block can be dragged while something else is selected.
  if (!(selection instanceof TextSelection) || !slice.eq(selection.content())) return slice
  const commonDepth = $from.sharedDepth($to.pos)
  const start = openEdge(slice.content, $from, { depth: 0, commonDepth, dir: -1 })
  const end = openEdge(start.content, $to, { depth: 0, commonDepth, dir: 1 })
  return new Slice(end.content, start.open, end.open)
}

interface Edge {
  // Of the block in the page that the content comes from.
  depth: number
  // So deep lies what both ends are in.
  commonDepth: number
  dir: -1 | 1
}

// `open`: how many blocks the edge lies in.
function openEdge(
  content: Fragment,
  $edge: ResolvedPos,
  edge: Edge,
): { content: Fragment; open: number } {
  const { dir, commonDepth } = edge
  const depth = edge.depth + 1
  const index = dir < 0 ? 0 : content.childCount - 1
  const node = depth > $edge.depth ? null : content.maybeChild(index)
  if (!node) return { content, open: 0 }
  const inner = openEdge(node.content, $edge, { ...edge, depth })
  const isFrame = depth > commonDepth && node.type.spec.traits?.isFrame
  const isWhole =
    $edge.pos === $edge[dir < 0 ? 'start' : 'end'](depth) - dir * ($edge.depth - depth)
  if (isFrame && !isWhole) {
    const blocks = content.content.toSpliced(index, 1, ...inner.content.content)
    return { content: Fragment.from(blocks), open: inner.open }
  }
  return {
    content: content.replaceChild(index, node.copy(inner.content)),
    open: isFrame && dir > 0 ? 0 : inner.open + 1,
  }
}
