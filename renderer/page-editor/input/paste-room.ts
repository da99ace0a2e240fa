import { type Fragment, type Node, type ResolvedPos, Slice } from 'prosemirror-model'
import type { Transaction } from 'prosemirror-state'
import type { EditorView } from 'prosemirror-view'
import { zelkoraSchema } from '../../../shared/editor/schema/schema'
import { deleteUpToLine, emptyParagraph } from '../core/document-rules'
import { PASTE_ROOM_TR } from '../core/transaction-metas'
import { endsAtNextLine } from '../core/whole-lines'
import { changeListKind, isLine, isList } from '../list-kinds'

// What is pasted or dropped finds an empty line whose place it can take. It is made in a change of its
// own, which is taken back with the paste.

// The words of the first line go into the empty one at the caret: a title would no longer stand in
// the middle.
export function alignEmptyLine(
  { state, dispatch }: EditorView,
  { content, openStart }: Slice,
): void {
  const { $from } = state.selection
  const align = openStart > 0 && content.firstChild?.attrs.align
  const isEmptyLine = $from.parent.type.name === 'paragraph' && $from.parent.content.size === 0
  if (!align || !isEmptyLine) return
  dispatch(state.tr.setNodeAttribute($from.before(), 'align', align).setMeta(PASTE_ROOM_TR, true))
}

// Tasks take the place of an empty point, as one that is typed there does. The first would else lose
// its box, and the others stand below it.
export function makeTaskOfEmptyPoint(view: EditorView, { content }: Slice): void {
  const { checklist, list_item } = zelkoraSchema.nodes
  if (content.firstChild?.type !== checklist || isOneLine(content)) return
  emptyWholeLines(view)
  const { state, dispatch } = view
  const { $from } = state.selection
  const point = $from.node(-1)
  // Other lines of it would become tasks, too.
  const isEmptyPoint =
    point?.type === list_item &&
    $from.parent.content.size === 0 &&
    point.children.filter(isLine).length === 1
  if (!isEmptyPoint) return
  const range = $from.blockRange()
  const { tr } = state
  if (range && changeListKind(tr, range, checklist)) dispatch(tr.setMeta(PASTE_ROOM_TR, true))
}

// Lines can be selected up to the next one. That stays as it is, below what takes their place.
export function leaveNextLine({ state, dispatch }: EditorView): void {
  const { tr, selection } = state
  if (!endsAtNextLine(selection)) return
  dispatch(deleteUpToLine(tr, selection).setMeta(PASTE_ROOM_TR, true))
}

// Whole lines that are selected leave an empty one.
function emptyWholeLines({ state, dispatch }: EditorView): void {
  const { $from, $to, from, to } = state.selection
  const isWhole = $from.parentOffset === 0 && $to.parentOffset === $to.parent.content.size
  if (from < to && isWhole) dispatch(state.tr.delete(from, to).setMeta(PASTE_ROOM_TR, true))
}

// One line that comes among other words would change the form of those. Nor does a task that gets other
// words get another tick.
export function comesAsWords($from: ResolvedPos, $to: ResolvedPos, { content }: Slice): boolean {
  const { parent, parentOffset } = $from
  if (!parent.isTextblock || !isOneLine(content)) return false
  const isTask = parent.type.name === 'checklist_item' && parent.content.size > 0
  return isTask || parentOffset > 0 || $to.parentOffset < $to.parent.content.size
}

export function isOneLine(content: Fragment): boolean {
  return !content.textBetween(0, content.size, '\n').includes('\n')
}

export function isInFrontOfWords({ parent, parentOffset }: ResolvedPos): boolean {
  return parent.isTextblock && parentOffset === 0 && parent.content.size > 0
}

// Several lines come above the one that they are placed in front of, unless all are plain text. Its form,
// as a heading, a point or a ticked task, would else go to the first of them, and its words to the last.
export function areLinesAbove($place: ResolvedPos, { content }: Slice): boolean {
  if (!isInFrontOfWords($place) || isOneLine(content)) return false
  const isPlain = [$place.parent, ...content.content].every(
    ({ type, attrs }) => type.name === 'paragraph' && !attrs.align,
  )
  return !isPlain || beginsPoint($place)
}

function beginsPoint($place: ResolvedPos): boolean {
  return $place.node(-1).type.name === 'list_item' && $place.index(-1) === 0
}

// Those out of a cell or column come with the table or columns around them, which would come along.
export function outOfCell(slice: Slice): Slice {
  const { openStart, openEnd } = slice
  let [lines, { content }] = [slice, slice]
  for (let depth = 1; depth < Math.min(openStart, openEnd) && content.childCount === 1; depth++) {
    const around = content.child(0)
    const { isolating, traits } = around.type.spec
    content = around.content
    if (isolating && !traits?.isGrid) lines = new Slice(content, openStart - depth, openEnd - depth)
  }
  return lines
}

// Those of a whole page come closed: beside them the empty line would stay, in a list of tasks two.
export function withOpenLines({ content, openStart, openEnd }: Slice): Slice {
  const depthOf = (line: Node | null, open: number) => (line?.isTextblock ? 1 : open)
  return new Slice(
    content,
    depthOf(content.firstChild, openStart),
    depthOf(content.lastChild, openEnd),
  )
}

// Those that were selected up to the next one bring an empty line along.
export function withoutLineEnd(slice: Slice): Slice {
  const content = withoutLastBlank(slice.content, slice.openEnd)
  if (content === slice.content || content.size === 0) return slice
  return new Slice(content, slice.openStart, Slice.maxOpen(content, false).openEnd)
}

function withoutLastBlank(content: Fragment, open: number): Fragment {
  const last = open > 0 ? content.lastChild : null
  if (!last) return content
  const inner = withoutLastBlank(last.content, open - 1)
  return inner.size > 0
    ? content.replaceChild(content.childCount - 1, last.copy(inner))
    : content.cut(0, content.size - last.nodeSize)
}

// Whole lines are selected up to the next one, whose form isn't copied: whoever pastes them and writes on
// would write a heading, or a task that is done.
export function withPlainEnd(slice: Slice): Slice {
  const plain = withPlainLast(slice.content, slice.openEnd)
  if (plain === slice.content) return slice
  return new Slice(plain, slice.openStart, Slice.maxOpen(plain).openEnd)
}

function withPlainLast(content: Fragment, open: number, around?: Node): Fragment {
  const last = open > 0 ? content.lastChild : null
  if (!last) return content
  const replaceLast = (node: Node) => content.replaceChild(content.childCount - 1, node)
  if (withoutLastBlank(last.content, open - 1).size > 0) {
    return replaceLast(last.copy(withPlainLast(last.content, open - 1, last)))
  }
  // In a list it is a point or a task, and beside a column another one.
  const isPart =
    around &&
    (isList(around) || around.type.name === 'list_item' || around.type.spec.traits?.isGrid)
  return replaceLast((isPart && last.type.createAndFill()) || emptyParagraph(last.type.schema))
}

// It begins where the other one began.
export function makeLineAbove({ state }: EditorView, $place: ResolvedPos): Transaction {
  const depth = beginsPoint($place) ? $place.depth - 1 : $place.depth
  const around = $place.node(depth)
  const line = isLine(around) ? emptyParagraph(state.schema) : around.type.createAndFill()
  return state.tr.insert($place.before(depth), line ?? []).setMeta(PASTE_ROOM_TR, true)
}
