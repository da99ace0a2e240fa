import type { Node, ResolvedPos } from 'prosemirror-model'
import { type Command, Selection, TextSelection } from 'prosemirror-state'
import type { EditorView } from 'prosemirror-view'
import { besideCell, cellAtPos, isSameCell } from '../blocks/layout/layout-cells'
import { beforePage } from '../core/own-carets'
import { columnOf, endOfRow, inRowOf, placeInRow } from '../core/rows'
import { isCrossing, isOneThing, isWholeBlockBetween } from '../core/whole-blocks'
import { cellsBeyond } from '../tables/commands/table-editing'

// Arrows that lead from one line to the next. At whatever can't be written in (a block of code,
// the icon of a callout, the box of a task) the browser's caret leaves the text, and its
// selection sticks or jumps over half the page. Between plain lines its caret does well.

type ArrowKey = 'up' | 'down' | 'left' | 'right'

// A picture, code or a table on the way is for the keys that select it or lead into it.
export function moveCaret(key: ArrowKey): Command {
  return ({ selection, doc, tr }, dispatch, view) => {
    if (!selection.empty || !view || !isLeavingLine(view, key)) return false
    const { $head } = selection
    const dir = directionOf(key)
    const beside = lineBesideCell(view, key)
    const next = beside ?? lineBeyond(selection, dir)
    const isOnlyLines = !isCrossing($head, next, isOneThing)
    if (!beside && !(isOnlyLines && isCrossing($head, next, hasFixedPart))) return false
    const { left } = view.coordsAtPos($head.pos)
    const place = isVertical(key) ? placeInRow(view, next, dir, left) : next.pos
    dispatch?.(tr.setSelection(TextSelection.create(doc, place)).scrollIntoView())
    return true
  }
}

// Above a callout or section that begins the page there is no line to go to. The caret stands before
// it then, and what is typed begins one.
export function leaveFirstFrame(key: 'up' | 'left'): Command {
  return ({ selection, doc, tr }, dispatch, view) => {
    const { $head, empty } = selection
    const isFirst = empty && $head.depth > 1 && $head.start() === Selection.atStart(doc).head
    if (!isFirst || !view || !doc.firstChild?.type.spec.traits?.isFrame) return false
    if (!isLeavingLine(view, key)) return false
    dispatch?.(tr.setSelection(beforePage(doc)).scrollIntoView())
    return true
  }
}

const OPPOSITE = { up: 'down', down: 'up', left: 'right', right: 'left' } as const

// By the selection that each press has made. The opposite key leads back to the one before it, and one up or
// down stays in the column where the first began.
const presses = new WeakMap<Selection, { key: ArrowKey; former: Selection; column: number }>()

// With Shift. What is one thing comes by a press of its own, and takes no words beside it along.
export function extendSelection(key: ArrowKey): Command {
  return ({ selection, tr }, dispatch, view) => {
    if (!view) return false
    const last = presses.get(selection)
    const isBack = last?.key === OPPOSITE[key]
    const column = isVertical(key) ? (last?.column ?? columnOf(view)) : Number.NaN
    const next = isBack ? last.former : extended(view, key, column, last?.former)
    if (!next) return false
    dispatch?.(tr.setSelection(next).scrollIntoView())
    // One that leads nowhere is forgotten.
    if (isBack || next === selection) return true
    presses.set(view.state.selection, { key, former: selection, column })
    return true
  }
}

// Null: the browser does it.
function extended(view: EditorView, key: ArrowKey, column: number, former?: Selection) {
  const { doc, selection } = view.state
  const { $anchor, $head } = selection
  const dir = directionOf(key)
  const cells = isVertical(key) ? cellsBeyond(view.state, 'vert', dir) : null
  if (!(selection instanceof TextSelection)) return cells
  const extendTo = (place: number) => TextSelection.create(doc, $anchor.pos, place)
  const inLine = isVertical(key) ? placeInLine(view, dir, column) : null
  if (inLine !== null) return extendTo(inLine)
  // To the sides the browser does well within a line, and between plain ones.
  if (!isVertical(key) && !isLeavingLine(view, key)) return null
  const edge = edgeOf($head, dir)
  if (cells) return $head.pos === edge || $anchor.pos === edge ? cells : extendTo(edge)
  const next = lineBesideCell(view, key) ?? lineBeyond(selection, dir)
  // The page has no more lines there.
  if (next.pos === $head.pos) return selection
  if (next.sameParent($head) || isWholeBlockBetween($head, next)) {
    // Nothing of an empty line can be selected, but it takes a press as others do.
    const isTaken = $head.parent.content.size > 0 || former?.eq(selection)
    return extendTo($head.pos === edge && isTaken ? next.pos : edge)
  }
  if (isVertical(key)) return extendTo(placeInRow(view, next, dir, column))
  return isCrossing($head, next, hasFixedPart) ? extendTo(next.pos) : null
}

// Null: the line has no more rows there.
function placeInLine(view: EditorView, dir: -1 | 1, column: number): number | null {
  const { doc, selection } = view.state
  const { $head } = selection
  const isBehindRow = selection.empty && column > view.coordsAtPos($head.pos).left
  const end = endOfRow(view, isBehindRow ? doc.resolve($head.pos - 1) : $head, dir)
  // Over a block the head has come to the end of the row above it.
  if (dir < 0 && end < $head.pos && Number.isNaN(column)) return end
  const next = end + dir
  const isInLine = $head.start() <= next && next <= $head.end()
  return isInLine ? placeInRow(view, doc.resolve(next), dir, column) : null
}

function isLeavingLine(view: EditorView, key: ArrowKey): boolean {
  const { selection } = view.state
  const { $head } = selection
  if (!(selection instanceof TextSelection)) return false
  const edge = edgeOf($head, directionOf(key))
  if (isVertical(key)) return inRowOf(view, $head.pos)(edge)
  // Some languages are written to the left.
  return $head.pos === edge && view.endOfTextblock(key)
}

// The near end of the next line. Tables, columns and what is folded are passed over: from outside they are
// selected as a whole, unless the selection begins in them. At the ends of the page it is the end of the
// line itself.
function lineBeyond({ $anchor, $head }: Selection, dir: -1 | 1): ResolvedPos {
  let from = dir < 0 ? $head.before() : $head.after()
  for (;;) {
    const next = Selection.findFrom($head.doc.resolve(from), dir, true)?.$head
    if (!next) return $head.doc.resolve(edgeOf($head, dir))
    const shared = $head.sharedDepth(next.pos)
    const depth = closedDepth(next, Math.max(shared, $anchor.sharedDepth(next.pos)))
    if (!depth || closedDepth($head, shared)) return next
    from = dir < 0 ? next.before(depth) : next.after(depth)
  }
}

// From a cell of a layout to what is seen above or below it, not to the next cell of its row.
function lineBesideCell(view: EditorView, key: ArrowKey): ResolvedPos | null {
  const { doc, selection } = view.state
  const { $head } = selection
  const cell = isVertical(key) && cellAtPos(doc, $head.pos)
  if (!cell || isStacked(view.nodeDOM(cell.layoutPos))) return null
  const dir = directionOf(key)
  const inCell = Selection.findFrom(doc.resolve(dir < 0 ? $head.before() : $head.after()), dir)
  if (inCell && isSameCell(cell, cellAtPos(doc, inCell.head))) return null
  const next = Selection.findFrom(doc.resolve(besideCell(doc, cell, dir)), dir, true)?.$head
  if (!next) return doc.resolve(edgeOf($head, dir))
  const depth = closedDepth(next, $head.sharedDepth(next.pos))
  return depth && next.node(depth).attrs.collapsed ? null : next
}

// In a narrow window the cells stand below one another.
function isStacked(layout: unknown): boolean {
  const grid = layout instanceof Element && layout.querySelector('.note-layout')
  return !grid || !getComputedStyle(grid).gridTemplateColumns.includes(' ')
}

function closedDepth($pos: ResolvedPos, below: number): number | null {
  for (let depth = below + 1; depth <= $pos.depth; depth++) {
    const { type, attrs } = $pos.node(depth)
    if (type.spec.isolating || attrs.collapsed) return depth
  }
  return null
}

function hasFixedPart({ type }: Node): boolean {
  return type.spec.traits?.hasFixedPart === true
}

function edgeOf($pos: ResolvedPos, dir: -1 | 1): number {
  return dir < 0 ? $pos.start() : $pos.end()
}

function directionOf(key: ArrowKey): -1 | 1 {
  return key === 'up' || key === 'left' ? -1 : 1
}

function isVertical(key: ArrowKey): boolean {
  return key === 'up' || key === 'down'
}
