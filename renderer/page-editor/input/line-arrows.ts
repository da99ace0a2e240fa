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

const DIRECTION = { up: -1, down: 1, left: -1, right: 1 } as const
const OPPOSITE = { up: 'down', down: 'up', left: 'right', right: 'left' } as const

type ArrowKey = keyof typeof DIRECTION

// A picture, code or a table on the way is for the keys that select it or lead into it.
export function moveCaret(key: ArrowKey): Command {
  return ({ selection, doc, tr }, dispatch, view) => {
    if (!selection.empty || !view || !isLeavingLine(view, key)) return false
    const { $head } = selection
    const dir = DIRECTION[key]
    const beside = lineBesideCell(view, key)
    const next = beside ?? lineBeyond(selection, dir)
    const isOnlyLines = !isCrossing($head, next, isOneThing)
    const isFixed = ({ type }: Node) => type.spec.traits?.hasFixedPart === true
    if (!beside && !(isOnlyLines && isCrossing($head, next, isFixed))) return false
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

// By the selection that each press has made. The opposite key leads back to the one before it, and one up or
// down stays in the column where the first began.
const presses = new WeakMap<Selection, { key: ArrowKey; former: Selection; column?: number }>()

// With Shift. What is one thing comes by a press of its own, and takes no words beside it along.
export function extendSelection(key: ArrowKey): Command {
  return ({ selection, tr }, dispatch, view) => {
    if (!view) return false
    const last = presses.get(selection)
    const isBack = last?.key === OPPOSITE[key]
    const column = isVertical(key) ? (last?.column ?? columnOf(view)) : undefined
    const next = isBack ? last.former : extended(view, key, column, last !== undefined)
    if (!next) return false
    dispatch?.(tr.setSelection(next).scrollIntoView())
    const isNew = !isBack && next !== selection
    if (isNew) presses.set(view.state.selection, { key, former: selection, column })
    return true
  }
}

// Null: the browser does it.
function extended(view: EditorView, key: ArrowKey, column?: number, isPressed?: boolean) {
  const { doc, selection } = view.state
  const { $anchor, $head } = selection
  const dir = DIRECTION[key]
  const cells = isVertical(key) ? cellsBeyond(view.state, 'vert', dir) : null
  if (!(selection instanceof TextSelection)) return cells
  const extendTo = (place: number) => TextSelection.create(doc, $anchor.pos, place)
  const inLine = column === undefined ? null : placeInLine(view, dir, column)
  if (inLine !== null) return extendTo(inLine)
  // To the sides the browser does well within a line.
  if (!isLeavingLine(view, key)) return null
  const edge = edgeOf($head, dir)
  if (cells) return $head.pos === edge || $anchor.pos === edge ? cells : extendTo(edge)
  const next = lineBesideCell(view, key) ?? lineBeyond(selection, dir)
  // The page has no more lines there.
  if (next.pos === $head.pos) return selection
  if (isWholeBlockBetween($head, next)) {
    // Nothing of an empty line can be selected, but it takes a press as others do.
    const isTaken = $head.parent.content.size > 0 || isPressed
    return extendTo($head.pos === edge && isTaken ? next.pos : edge)
  }
  return extendTo(column === undefined ? next.pos : placeInRow(view, next, dir, column))
}

// Null: the line has no more rows there.
function placeInLine(view: EditorView, dir: -1 | 1, column: number): number | null {
  const { doc, selection } = view.state
  const { $head } = selection
  const isBehindRow = selection.empty && column > view.coordsAtPos($head.pos).left
  const $row = isBehindRow ? doc.resolve($head.pos - 1) : $head
  // Over a block one comes to the end of a row: its own beginning is the next one above, then.
  const isToStart = dir < 0 && Number.isNaN(column)
  const next = (isToStart ? $head.pos : endOfRow(view, $row, dir)) + dir
  const isInLine = $head.start() <= next && next <= $head.end()
  return isInLine ? placeInRow(view, doc.resolve(next), dir, column) : null
}

function isLeavingLine(view: EditorView, key: ArrowKey): boolean {
  const { selection } = view.state
  const { $head } = selection
  if (!(selection instanceof TextSelection)) return false
  const edge = edgeOf($head, DIRECTION[key])
  return isVertical(key) ? inRowOf(view, $head.pos)(edge) : $head.pos === edge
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
  const dir = DIRECTION[key]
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

function edgeOf($pos: ResolvedPos, dir: -1 | 1): number {
  return dir < 0 ? $pos.start() : $pos.end()
}

function isVertical(key: ArrowKey): boolean {
  return key === 'up' || key === 'down'
}
