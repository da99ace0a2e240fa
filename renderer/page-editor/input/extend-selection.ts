import type { ResolvedPos } from 'prosemirror-model'
import { type Command, Selection, TextSelection } from 'prosemirror-state'
import type { EditorView } from 'prosemirror-view'

// Shift and an arrow that leads out of a line. At whatever can't be written in (a block of
// code, the icon of a callout, the box of a task) the browser's selection sticks, or jumps over
// half the page.
export function extendSelection(key: 'up' | 'down' | 'left' | 'right'): Command {
  const dir = key === 'up' || key === 'left' ? -1 : 1
  const isVertical = key === 'up' || key === 'down'
  return ({ selection, doc, tr }, dispatch, view) => {
    const { $anchor, $head } = selection
    if (!view || !(selection instanceof TextSelection)) return false
    const edge = dir < 0 ? $head.start() : $head.end()
    const isLeaving = isVertical ? isSameLine(view, $head.pos, edge) : $head.pos === edge
    const next = isLeaving ? lineBeyond($head, dir) : null
    // Between plain lines the browser keeps the column as well.
    if (!next || !isObstructed($head, next)) return false
    const head = isVertical ? placeBelow(view, $head.pos, next) : next.pos
    dispatch?.(tr.setSelection(TextSelection.create(doc, $anchor.pos, head)).scrollIntoView())
    return true
  }
}

// Its nearest end. Tables and columns are passed over: they are selected as a whole.
function lineBeyond($head: ResolvedPos, dir: -1 | 1): ResolvedPos | null {
  const { doc } = $head
  let from = dir < 0 ? $head.before() : $head.after()
  for (;;) {
    const next = Selection.findFrom(doc.resolve(from), dir, true)?.$head
    if (!next) return null
    const shared = $head.sharedDepth(next.pos)
    if (isolationDepth($head, shared)) return null
    const depth = isolationDepth(next, shared)
    if (!depth) return next
    from = dir < 0 ? next.before(depth) : next.after(depth)
  }
}

function isolationDepth($pos: ResolvedPos, below: number): number | null {
  for (let depth = below + 1; depth <= $pos.depth; depth++) {
    if ($pos.node(depth).type.spec.isolating) return depth
  }
  return null
}

const WITH_FIXED_PARTS: ReadonlySet<string> = new Set(['checklist_item', 'callout', 'section'])

function isObstructed($one: ResolvedPos, $other: ResolvedPos): boolean {
  const [$first, $last] = $one.pos < $other.pos ? [$one, $other] : [$other, $one]
  let isFound = false
  $first.doc.nodesBetween($first.pos, $last.pos, ({ type, isAtom, isBlock }) => {
    isFound ||= WITH_FIXED_PARTS.has(type.name) || (isBlock && isAtom) || !!type.spec.isolating
  })
  return isFound
}

function isSameLine(view: EditorView, one: number, other: number): boolean {
  const [a, b] = [view.coordsAtPos(one), view.coordsAtPos(other)]
  return a.top < b.bottom && b.top < a.bottom
}

// In the line that `line` is in, as far right as the caret is.
function placeBelow(view: EditorView, caret: number, line: ResolvedPos): number {
  const { top, bottom } = view.coordsAtPos(line.pos)
  const left = view.coordsAtPos(caret).left
  const found = view.posAtCoords({ left, top: (top + bottom) / 2 })?.pos ?? line.pos
  return Math.min(Math.max(found, line.start()), line.end())
}
