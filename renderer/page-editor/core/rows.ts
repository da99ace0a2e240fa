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
export function placeInRow(
  view: EditorView,
  $pos: ResolvedPos,
  dir: -1 | 1,
  column: number,
): number {
  const far = endOfRow(view, $pos, dir)
  const [start, end] = dir < 0 ? [far, $pos.pos] : [$pos.pos, far]
  const isFromRight = view.coordsAtPos(end).left < view.coordsAtPos(start).left
  return lastPlace(start, end, place => {
    const middle = (view.coordsAtPos(place - 1).left + view.coordsAtPos(place, -1).left) / 2
    return isFromRight ? middle >= column : middle <= column
  })
}

// Up to which it holds, by long steps and then by halves: a line can have thousands of rows.
function lastPlace(from: number, to: number, holds: (place: number) => boolean): number {
  const dir = to < from ? -1 : 1
  let place = from
  const go = (step: number) => {
    const next = place + step * dir
    const isOn = (to - next) * dir >= 0 && holds(next)
    if (isOn) place = next
    return isOn
  }
  let step = 64
  while (go(step)) step *= 2
  for (; step >= 1; step /= 2) go(step)
  return place
}
