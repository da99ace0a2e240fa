/*
 * Turns the lines of a range into headings, text or quotes, as steps on a transaction that the
 * caller passes in. Plain changes of type go first; lines that have to leave a list are taken out
 * by rebuilding the list around them. That rebuild calls itself for lists within lists and hands
 * the pieces back in their old order. Where several quotes or lists are touched, the last is
 * changed first, so that the positions noted for the earlier ones stay right.
 */
import { type Attrs, Fragment, type Node, NodeRange } from 'prosemirror-model'
import type { Transaction } from 'prosemirror-state'
import { liftTarget } from 'prosemirror-transform'
import {
  isLine,
  isList,
  joinAlike,
  partOf,
  pointsIn,
  replaceLines,
  replacePoints,
} from './list-kinds'

// A line is text or a heading, and can stand in a list, in a quote or in both.

// No point of a list can be a heading: it leaves the list.
export function makeHeadings(tr: Transaction, range: NodeRange, level: number): void {
  const toHeading = { name: 'heading', attrs: (line: Node) => ({ ...line.attrs, level }) }
  setLineType(tr, range, toHeading)
  leaveLists(tr, range, toHeading)
}

// Headings and quotes become text. Where there are none, points of lists do.
export function makeText(tr: Transaction, range: NodeRange): void {
  const toText = { name: 'paragraph', attrs: (line: Node) => line.attrs }
  const { doc } = tr
  setLineType(tr, range, toText)
  leaveQuotes(tr, range)
  // The same doc object means that neither call added a step. So points in a quote lose just the
  // quote at first and leave the list at the next call, and the positions of the range still hold
  // here.
  if (tr.doc === doc) leaveLists(tr, range, toText)
}

// Points of a list stay such.
export function quoteLines(tr: Transaction, range: NodeRange): void {
  const { $from, $to, parent, startIndex, endIndex, start, end } = range
  const { blockquote } = tr.doc.type.schema.nodes
  if (!blockquote || $from.blockRange($to, isQuote)) return
  if (parent.canReplaceWith(startIndex, endIndex, blockquote)) {
    const blocks = parent.children.slice(startIndex, endIndex)
    // Those that were quoted before aren't quoted twice.
    const lines = blocks.flatMap(block => (isQuote(block) ? block.children : block))
    replaceLines(tr, start, end, [blockquote.create(null, lines)])
    return
  }
  // Where the parent takes no quote in place of these blocks, whole points are quoted instead. If
  // none are found, the transaction stays as it was.
  const points = pointsIn(range)
  if (!points) return
  const chosen = partOf(points.parent, points.startIndex, points.endIndex)
  replacePoints(tr, points, [blockquote.create(null, chosen)])
}

function isQuote({ type }: Node): boolean {
  return type.name === 'blockquote'
}

interface LineType {
  name: string
  attrs(line: Node): Attrs
}

function setLineType(tr: Transaction, { $from, $to }: NodeRange, { name, attrs }: LineType): void {
  const type = tr.doc.type.schema.nodes[name]
  if (type) tr.setBlockType($from.pos, $to.pos, type, attrs)
}

function leaveQuotes(tr: Transaction, { $from, $to }: NodeRange): void {
  const quotes: number[] = []
  tr.doc.nodesBetween($from.pos, $to.pos, (node, pos) => {
    if (isQuote(node)) quotes.push(pos + 1)
  })
  // Those within others first.
  for (const start of quotes.reverse()) {
    const $start = tr.doc.resolve(start)
    // Cuts the range to this quote. With its content from 5 to 20 and a selection from 10 to 40,
    // 10 to 20 is lifted, and the lines before 10 stay quoted.
    const $first = tr.doc.resolve(Math.max(start, tr.mapping.map($from.pos)))
    const $last = tr.doc.resolve(Math.min($start.end(), tr.mapping.map($to.pos)))
    const range = new NodeRange($first, $last, $start.depth)
    const target = liftTarget(range)
    if (target === null) continue
    const before = tr.steps.length
    tr.lift(range, target)
    // Just the steps of this lift, since range.start and range.end were read after the earlier
    // ones.
    const moved = tr.mapping.slice(before)
    joinAlike(tr, moved.map(range.start, 1), moved.map(range.end, -1))
  }
}

function leaveLists(tr: Transaction, { $from, $to }: NodeRange, { name, attrs }: LineType): void {
  const lists: number[] = []
  tr.doc.nodesBetween($from.pos, $to.pos, (node, pos, parent) => {
    // A list within a point is passed over: withoutChosen reaches it through the list around it.
    if (isList(node) && parent?.type.name !== 'list_item') lists.push(pos)
  })
  // Touching isn't enough. A line at 10 with size 6 ends at 16, so a range that starts at 16
  // leaves it out.
  const isChosen = (pos: number, node: Node) => pos < $to.pos && $from.pos < pos + node.nodeSize
  const toLine = (line: Node) => line.type.schema.node(name, attrs(line), line.content)
  for (const pos of lists.reverse()) {
    const list = tr.doc.nodeAt(pos)
    if (!list) continue
    const parts = withoutChosen(list, pos)
    if (parts.length > 1 || !parts[0]?.eq(list)) replaceLines(tr, pos, pos + list.nodeSize, parts)
  }

  // The chosen lines, and before and behind them what stays a list.
  function withoutChosen(list: Node, start: number): Node[] {
    const made: Node[] = []
    let points: Node[] = []
    let count = 0
    const endList = () => {
      // Numbers go on across the gap. If a list with order 3 and points A to D loses B, A keeps
      // order 3, count becomes 1, and C and D form a list with order 4.
      const { order } = list.attrs
      const numbers = order === undefined ? null : { order: order + count }
      if (points.length > 0) made.push(list.type.create({ ...list.attrs, ...numbers }, points))
      count += points.length
      points = []
    }
    list.forEach((point, offset) => {
      const { stays, leaves } = divide(point, start + 1 + offset)
      if (stays) points.push(stays)
      if (leaves.length === 0) return
      endList()
      made.push(...leaves)
      // What stood below the line goes on with the points behind it.
      if (made.at(-1)?.type === list.type) points = [...(made.pop()?.children ?? [])]
    })
    endList()
    return made
  }

  function divide(point: Node, pos: number): { stays: Node | null; leaves: Node[] } {
    if (point.isTextblock) {
      return isChosen(pos, point)
        ? { stays: null, leaves: [toLine(point)] }
        : { stays: point, leaves: [] }
    }
    const stays: Node[] = []
    const leaves: Node[] = []
    point.forEach((part, offset) => {
      const at = pos + 1 + offset
      const isLeaving = isLine(part) && isChosen(at, part)
      const blocks = isLeaving ? [toLine(part)] : isList(part) ? withoutChosen(part, at) : [part]
      // Behind the first block that leaves, the rest leaves too, or the text would change its
      // order. If y goes from a nested list of x, y and z, the list of x stays in the point, while
      // y and the list of z go out.
      for (const block of blocks) {
        const isOut = leaves.length > 0 || isLeaving || (isList(part) && !isList(block))
        ;(isOut ? leaves : stays).push(block)
      }
    })
    return { stays: stays.length > 0 ? point.copy(Fragment.from(stays)) : null, leaves }
  }
}
