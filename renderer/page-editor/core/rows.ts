import type { ResolvedPos } from 'prosemirror-model'
import type { EditorView } from 'prosemirror-view'

// The rows that a line of text is drawn in. The place between two of them counts for the lower one.

// Letters of several sizes stand in one row, and large ones reach into the next.
export function inRowOf(view: EditorView, pos: number): (place: number) => boolean {
  const own = view.coordsAtPos(pos)
  return place => {
    const { top, bottom } = view.coordsAtPos(place)
    return top + bottom <= 2 * own.bottom && own.top + own.bottom <= 2 * bottom
  }
}

// The last place of the row in that direction.
export function endOfRow(view: EditorView, $pos: ResolvedPos, dir: -1 | 1): number {
  return lastPlace($pos.pos, dir < 0 ? $pos.start() : $pos.end(), inRowOf(view, $pos.pos))
}

// Nearest to the column, in the row that goes on from `$pos` in that direction. NaN: where the row begins.
export function placeInRow(view: EditorView, $pos: ResolvedPos, dir: -1 | 1, column: number) {
  const far = endOfRow(view, $pos, dir)
  const [start, end] = dir < 0 ? [far, $pos.pos] : [$pos.pos, far]
  const isFromRight = view.coordsAtPos(end).left < view.coordsAtPos(start).left
  return lastPlace(start, end, place => {
    const middle = (view.coordsAtPos(place - 1).left + view.coordsAtPos(place, -1).left) / 2
    return isFromRight ? middle >= column : middle <= column
  })
}

// NaN: where a row begins, and so do the others then, wherever that stands.
export function columnOf(view: EditorView): number {
  const { $head, empty } = view.state.selection
  if ($head.parentOffset === 0) return Number.NaN
  if (inRowOf(view, $head.pos)($head.pos - 1)) return view.coordsAtPos($head.pos).left
  return empty && isBehindRow() ? view.coordsAtPos($head.pos, -1).left : Number.NaN
}

// Behind a row the caret has the place where the next begins. Only the browser knows where it shows it.
function isBehindRow(): boolean {
  const selection = getSelection()
  const { focusNode = null, focusOffset } = selection ?? {}
  selection?.modify?.('extend', 'backward', 'lineboundary')
  const isBehind = selection?.isCollapsed === false
  selection?.collapse(focusNode, focusOffset)
  return isBehind
}

// Up to which it holds, by halves: a line can have thousands of rows, but none of them a thousand letters.
function lastPlace(from: number, to: number, holds: (place: number) => boolean): number {
  const dir = to < from ? -1 : 1
  let place = from
  for (let step = 512; step >= 1; step /= 2) {
    const next = place + step * dir
    if ((to - next) * dir >= 0 && holds(next)) place = next
  }
  return place
}
