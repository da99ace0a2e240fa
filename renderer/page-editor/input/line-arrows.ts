import type { Node, ResolvedPos } from 'prosemirror-model'
import { type Command, Selection, TextSelection } from 'prosemirror-state'
import type { EditorView } from 'prosemirror-view'
import { besideCell, cellAtPos, isSameCell } from '../blocks/layout/layout-cells'
import { beforePage } from '../core/own-carets'
import { isCrossing, isOneThing, isWholeBlockBetween } from '../core/whole-blocks'

// Arrows that lead from one line to the next. At whatever can't be written in (a block of code,
// the icon of a callout, the box of a task) the browser's caret leaves the text, and its
// selection sticks or jumps over half the page. Between plain lines it does well, and keeps the
// column.

type ArrowKey = 'up' | 'down' | 'left' | 'right'

// A picture, code or a table on the way is for the keys that select it or lead into it.
export function moveCaret(key: ArrowKey): Command {
  return ({ selection, doc, tr }, dispatch, view) => {
    if (!selection.empty || !view) return false
    const beside = lineBesideCell(view, key)
    const next = beside ?? nextLine(view, key)
    const isOurs = next && isCrossing(selection.$head, next, hasFixedPart)
    const isOnlyLines = isOurs && !isCrossing(selection.$head, next, isOneThing)
    if (!next || !(beside || isOnlyLines)) return false
    const caret = TextSelection.create(doc, placeInLine(view, key, next))
    dispatch?.(tr.setSelection(caret).scrollIntoView())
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
    if (key === 'left' ? $head.parentOffset > 0 : !isSameLine(view, $head.pos, $head.start())) {
      return false
    }
    dispatch?.(tr.setSelection(beforePage(doc)).scrollIntoView())
    return true
  }
}

const OPPOSITE = { up: 'down', down: 'up', left: 'right', right: 'left' } as const

// Each selection that a press has made, with the one before it. The opposite key leads back there.
const pressed = new WeakMap<Selection, { key: ArrowKey; former: Selection }>()

// With Shift. What is one thing comes by a press of its own, and takes no words beside it along.
export function extendSelection(key: ArrowKey): Command {
  return ({ selection, doc, tr }, dispatch, view) => {
    const last = pressed.get(selection)
    if (last?.key === OPPOSITE[key]) {
      dispatch?.(tr.setSelection(last.former).scrollIntoView())
      return true
    }
    if (!view) return false
    const { $anchor, $head, anchor } = selection
    const extendTo = (head: number) => {
      const extended = TextSelection.create(doc, anchor, head)
      pressed.set(extended, { key, former: selection })
      dispatch?.(tr.setSelection(extended).scrollIntoView())
      return true
    }
    // Who has pressed Home takes one row after the other. Over a block the head comes to the end of the row
    // above it, and from the beginning of one Chromium skips the next.
    const isAtEnd = key === 'up' && last && $head.pos === $head.end()
    const isOverBlock = isAtEnd && isWholeBlockBetween($head, last.former.$head)
    const hasRowAbove = view.coordsAtPos($head.start()).top < view.coordsAtPos($head.pos).top
    const isInRows = key === 'up' && hasRowAbove && isAtStart(view, $head)
    if ((isOverBlock || isInRows) && isAtStart(view, $anchor)) {
      return extendTo(startOfRow(view, $head, isOverBlock ? 0.5 : -0.5))
    }
    const dir = directionOf(key)
    const edge = dir < 0 ? $head.start() : $head.end()
    const beside = lineBesideCell(view, key)
    const next = beside ?? nextLine(view, key)
    if (!next) return false
    const isBlock = beside !== null || isBesideBlock($head, next, dir)
    const isToStart = isVertical(key) && isFromStart(view, next)
    if (!isBlock && !isToStart && !isCrossing($head, next, hasFixedPart)) return false
    // The page has no more lines there.
    if (next.pos === $head.pos) return true
    // Nothing of an empty line can be selected, but it takes a press as others do.
    const isPast = $head.pos === edge && ($head.start() < $head.end() || last?.former.eq(selection))
    const column = isToStart ? next.start() : $head.pos
    const place = isPast ? next.pos : edge
    return extendTo(isBlock ? place : placeInLine(view, key, next, column))
  }
}

// It can also begin or end the page.
function isBesideBlock($head: ResolvedPos, next: ResolvedPos, dir: -1 | 1): boolean {
  const { doc } = $head
  const $beyond = next.sameParent($head) ? doc.resolve(dir < 0 ? 0 : doc.content.size) : next
  return isWholeBlockBetween($head, $beyond)
}

// Whoever has pressed Home means the beginning of the next line, too. Where that stands further out, its
// first letters would come along, and from a row in the middle of one Chromium finds no way back.
function isFromStart(view: EditorView, next: ResolvedPos): boolean {
  const { $anchor, $head } = view.state.selection
  const isFurther = view.coordsAtPos($head.pos).left !== view.coordsAtPos(next.start()).left
  const isInRows = !isSameLine(view, next.pos, next.start())
  return isAtStart(view, $anchor) && isAtStart(view, $head) && (isFurther || isInRows)
}

function isAtStart(view: EditorView, $pos: ResolvedPos): boolean {
  return view.coordsAtPos($pos.pos).left === view.coordsAtPos($pos.start()).left
}

// The near end of the line that the key leads to. Null: it stays in the same block.
function nextLine(view: EditorView, key: ArrowKey): ResolvedPos | null {
  const { selection } = view.state
  const { $head } = selection
  if (!(selection instanceof TextSelection)) return null
  const dir = directionOf(key)
  const edge = dir < 0 ? $head.start() : $head.end()
  const isLeaving = isVertical(key) ? isSameLine(view, $head.pos, edge) : $head.pos === edge
  return isLeaving ? lineBeyond(selection, dir) : null
}

// Tables, columns and what is folded are passed over: from outside they are selected as a whole, unless
// the selection begins in them. At the ends of the page it is the end of the line itself.
function lineBeyond({ $anchor, $head }: Selection, dir: -1 | 1): ResolvedPos | null {
  let from = dir < 0 ? $head.before() : $head.after()
  for (;;) {
    const next = Selection.findFrom($head.doc.resolve(from), dir, true)?.$head
    if (!next) return $head.doc.resolve(dir < 0 ? $head.start() : $head.end())
    const shared = $head.sharedDepth(next.pos)
    if (closedDepth($head, shared)) return null
    const depth = closedDepth(next, Math.max(shared, $anchor.sharedDepth(next.pos)))
    if (!depth) return next
    from = dir < 0 ? next.before(depth) : next.after(depth)
  }
}

// From a cell of a layout to what is seen above or below it, not to the next cell of its row.
function lineBesideCell(view: EditorView, key: ArrowKey): ResolvedPos | null {
  const { doc, selection } = view.state
  const { $head } = selection
  const cell = selection instanceof TextSelection && isVertical(key) && cellAtPos(doc, $head.pos)
  if (!cell || isStacked(view.nodeDOM(cell.layoutPos))) return null
  const dir = key === 'up' ? -1 : 1
  const edge = dir < 0 ? $head.start() : $head.end()
  const inCell = Selection.findFrom(doc.resolve(dir < 0 ? $head.before() : $head.after()), dir)
  const isLeaving = !inCell || !isSameCell(cell, cellAtPos(doc, inCell.head))
  if (!isLeaving || !isSameLine(view, $head.pos, edge)) return null
  const next = Selection.findFrom(doc.resolve(besideCell(doc, cell, dir)), dir, true)?.$head
  if (!next) return doc.resolve(edge)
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

function directionOf(key: ArrowKey): -1 | 1 {
  return key === 'up' || key === 'left' ? -1 : 1
}

function isVertical(key: ArrowKey): boolean {
  return key === 'up' || key === 'down'
}

function isSameLine(view: EditorView, one: number, other: number): boolean {
  const [a, b] = [view.coordsAtPos(one), view.coordsAtPos(other)]
  return a.top < b.bottom && b.top < a.bottom
}

// Up and down, as far to the right as the caret is now.
function placeInLine(
  view: EditorView,
  key: ArrowKey,
  line: ResolvedPos,
  column = view.state.selection.head,
): number {
  if (!isVertical(key) || line.sameParent(view.state.selection.$head)) return line.pos
  const { top, bottom } = view.coordsAtPos(line.pos)
  const { left } = view.coordsAtPos(column)
  const found = view.posAtCoords({ left, top: (top + bottom) / 2 })?.pos ?? line.pos
  return Math.min(Math.max(found, line.start()), line.end())
}

// `down`: so many heights of a letter below the top of the row where the place is.
function startOfRow(view: EditorView, $pos: ResolvedPos, down: number): number {
  const { top, bottom } = view.coordsAtPos($pos.pos)
  const { left } = view.coordsAtPos($pos.start())
  const found = view.posAtCoords({ left, top: top + (bottom - top) * down })?.pos ?? 0
  return Math.max(found, $pos.start())
}
