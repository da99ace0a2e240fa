import {
  chainCommands,
  joinBackward,
  joinForward,
  lift,
  selectNodeBackward,
  selectNodeForward,
  splitBlock,
} from 'prosemirror-commands'
import type { Node, ResolvedPos } from 'prosemirror-model'
import { liftListItem } from 'prosemirror-schema-list'
import {
  type Command,
  NodeSelection,
  Selection,
  TextSelection,
  type Transaction,
} from 'prosemirror-state'
import type { EditorView } from 'prosemirror-view'
import { zelkoraSchema } from '../../../shared/editor/schema/schema'
import { goToEndOf } from '../core/own-carets'
import { countingOn, liftFirstChecklistItem } from './list-commands'

// Backspace and Delete between two blocks. Where the library finds nothing to join, it selects
// the whole block beside the caret, and the next key would replace all that is written there.

const { list_item: listItem } = zelkoraSchema.nodes

function isAtLineStart({ $from, empty }: Selection): boolean {
  return empty && $from.parent.isTextblock && $from.parentOffset === 0
}

function isAtLineEnd({ $from, empty }: Selection): boolean {
  return empty && $from.parent.isTextblock && $from.parentOffset === $from.parent.content.size
}

// Of whatever is around the line.
function isAtBlockStart(selection: Selection): boolean {
  const { $from } = selection
  return isAtLineStart(selection) && $from.depth > 1 && $from.index(-1) === 0
}

// An item with items of its own can't become a line of what is around its list.
const liftItemFromStart: Command = (state, dispatch) => {
  const { selection } = state
  const isInItem = isAtBlockStart(selection) && selection.$from.node(-1).type === listItem
  return isInItem && countingOn(liftListItem(listItem))(state, dispatch)
}

// Joining would take a section's frame away, and its title with it: the caret goes on into that.
const goToSectionTitle: Command = ({ selection }, dispatch, view) => {
  const { $from } = selection
  const section = isAtBlockStart(selection) ? $from.node(-1) : null
  if (section?.type.name !== 'section' || !section.attrs.title) return false
  if (dispatch) writeInTitle(view, $from.before(-1))
  return true
}

// The line would vanish into what is folded above it.
const goToFoldedTitle: Command = ({ selection, tr }, dispatch, view) => {
  const { $from } = selection
  const above = isAtLineStart(selection) ? tr.doc.resolve($from.before()).nodeBefore : null
  if (above?.type.name !== 'section' || !above.attrs.collapsed) return false
  if (!dispatch) return true
  const start = $from.before()
  if ($from.parent.content.size === 0) dispatch(tr.delete(start, $from.after()))
  writeInTitle(view, start - above.nodeSize)
  return true
}

// Joining would take the frame away, or put its lines into what is folded above it.
const leaveFrame: Command = (state, dispatch) => {
  const { $from } = state.selection
  const frame = isAtBlockStart(state.selection) ? $from.node(-1) : null
  if (!frame || frame.type === listItem) return false
  const isBelowFold = blockBeside($from, -1)?.attrs.collapsed === true
  return (isFrame(frame) || isBelowFold) && lift(state, dispatch)
}

// A line beside a frame goes into it. The library would join what is above and below the line too,
// and a section would lose its title.
const joinFrameAbove: Command = ({ selection, tr }, dispatch) => {
  const { $from } = selection
  const above = isAtLineStart(selection) ? tr.doc.resolve($from.before()).nodeBefore : null
  if (!above || !isFrame(above)) return false
  moveLineUp(tr, $from.before())
  const caret = Selection.near(tr.doc.resolve($from.before()), $from.parent.content.size ? 1 : -1)
  dispatch?.(tr.setSelection(caret).scrollIntoView())
  return true
}

const joinLineIntoFrame: Command = ({ selection, tr }, dispatch) => {
  const { $from } = selection
  const frame = isAtLineEnd(selection) && $from.depth > 1 ? $from.node(-1) : null
  if (!frame || !isFrame(frame) || $from.indexAfter(-1) < frame.childCount) return false
  if (!tr.doc.resolve($from.after(-1)).nodeAfter?.isTextblock) return false
  moveLineUp(tr, $from.after(-1))
  dispatch?.(tr.scrollIntoView())
  return true
}

// Into the frame that ends at the position.
function moveLineUp(tr: Transaction, pos: number): void {
  const line = tr.doc.nodeAt(pos)
  if (!line) return
  tr.delete(pos, pos + line.nodeSize)
  if (line.content.size > 0) tr.insert(pos - 1, zelkoraSchema.node('paragraph', null, line.content))
}

function writeInTitle(view: EditorView | undefined, sectionPos: number): void {
  const frame = view?.nodeDOM(sectionPos)
  const title = frame instanceof Element && frame.querySelector('.note-section-title')
  if (title instanceof HTMLElement) goToEndOf(title)
}

// Joining would take the first line out of the frame below, and the frame with the last one. Where the
// line is empty, it would take it out of a list or quote, and the empty one would stay.
const keepFrameBelow: Command = ({ selection, tr }, dispatch, view) => {
  const { $from } = selection
  const isEmptyLine = $from.parent.content.size === 0
  const below = isAtLineEnd(selection) ? blockBeside($from, 1) : null
  if (!below || !(beginsWithFrame(below) || (isEmptyLine && holdsLines(below)))) return false
  if (!dispatch || !isEmptyLine) return true
  // All that holds nothing but this empty line goes with it.
  const holdsMore = ({ childCount, attrs }: Node) => childCount > 1 || attrs.title
  let { depth } = $from
  while (depth > 1 && !holdsMore($from.node(depth - 1))) depth -= 1
  const start = $from.before(depth)
  const $start = tr.delete(start, $from.after(depth)).doc.resolve(start)
  const { nodeBefore: above, nodeAfter: next } = $start
  if (next?.attrs.collapsed) {
    dispatch(tr)
    writeInTitle(view, start)
    return true
  }
  tr.setSelection(Selection.near($start, 1)).scrollIntoView()
  if (above && next && isGoingOn(above, next)) tr.join(start)
  dispatch(tr)
  return true
}

// What comes before or behind the line, also where that is the first or last one in blocks around
// it. Nothing beyond a cell.
function blockBeside($pos: ResolvedPos, dir: -1 | 1): Node | null {
  for (let depth = $pos.depth; depth > 0; depth--) {
    const $edge = $pos.doc.resolve(dir < 0 ? $pos.before(depth) : $pos.after(depth))
    const beside = dir < 0 ? $edge.nodeBefore : $edge.nodeAfter
    if (beside || $edge.parent.type.spec.isolating) return beside
  }
  return null
}

// Also cells, though not those of the block itself: that is selected as a whole.
function beginsWithFrame(block: Node): boolean {
  let node: Node | null = block
  while (node && !isFrame(node) && !node.type.spec.isolating) node = node.firstChild
  return node !== null && (isFrame(node) || node !== block)
}

function holdsLines({ firstChild, isTextblock, type }: Node): boolean {
  return firstChild !== null && !isTextblock && !type.spec.isolating
}

// They were one list, and its numbers would go on apart.
function isGoingOn({ attrs, childCount, type }: Node, next: Node): boolean {
  const isNumbered = attrs.order !== undefined
  const goneOn = isNumbered ? { ...attrs, order: attrs.order + childCount } : attrs
  return next.firstChild?.type === listItem && next.hasMarkup(type, goneOn)
}

function isFrame({ type }: Node): boolean {
  return type.spec.traits?.isFrame === true
}

// The library would make the next item a second line of this one, or of the one around it.
const joinItemBelow: Command = (state, dispatch) => {
  const { doc, tr, selection } = state
  const { $from } = selection
  if (!isAtLineEnd(selection) || $from.node(-1)?.type !== listItem) return false
  const next = blockBeside($from, 1)
  const isItem = next?.type === listItem || next?.firstChild?.type === listItem
  const below = isItem && Selection.findFrom(doc.resolve($from.after()), 1, true)
  if (!below) return false
  dispatch?.(tr.delete($from.pos, below.from).scrollIntoView())
  return true
}

// Does what Backspace would do at the beginning of the next line. The caret stays.
const liftLineBelow: Command = (state, dispatch) => {
  const { $from } = state.selection
  const isAtEnd = isAtLineEnd(state.selection)
  const below = isAtEnd && Selection.findFrom(state.doc.resolve($from.after()), 1, true)
  if (!below || isApart($from, below.$from)) return false
  const liftItem = chainCommands(liftFirstChecklistItem, liftItemFromStart)
  return liftItem(state.apply(state.tr.setSelection(below)), ({ steps }) => {
    const { tr } = state
    for (const step of steps) tr.step(step)
    dispatch?.(tr.setSelection(TextSelection.create(tr.doc, $from.pos)).scrollIntoView())
  })
}

// An empty line leads out of a frame only at its end: elsewhere the frame would be torn in two, and
// with its only line a section would lose its title.
export const enterInFrame: Command = (state, dispatch) => {
  const { $from, empty } = state.selection
  const frame = empty && $from.depth > 1 && $from.parent.content.size === 0 ? $from.node(-1) : null
  if (!frame || !isFrame(frame)) return false
  if ($from.indexAfter(-1) < frame.childCount) return splitBlock(state, dispatch)
  if (frame.childCount > 1 || !frame.attrs.title) return false
  const behind = $from.after(-1)
  const tr = state.tr.insert(behind, zelkoraSchema.node('paragraph'))
  dispatch?.(tr.setSelection(TextSelection.create(tr.doc, behind + 1)).scrollIntoView())
  return true
}

export const joinLineBackward = chainCommands(
  goToSectionTitle,
  goToFoldedTitle,
  liftFirstChecklistItem,
  leaveFrame,
  joinFrameAbove,
  joinBackward,
  liftItemFromStart,
  selectIsolated(selectNodeBackward),
)

export const joinLineForward = chainCommands(
  keepFrameBelow,
  joinLineIntoFrame,
  joinItemBelow,
  joinForward,
  liftLineBelow,
  selectIsolated(selectNodeForward),
)

function selectIsolated(select: Command): Command {
  return (state, dispatch) => {
    let canDo = false
    select(state, tr => {
      const { selection } = tr
      canDo = selection instanceof NodeSelection && isIsolated(selection.node)
      if (canDo) dispatch?.(tr)
    })
    return canDo
  }
}

function isIsolated({ isAtom, type }: NodeSelection['node']): boolean {
  return isAtom || type.spec.isolating === true
}

// One of them stands in a cell that the other isn't in.
function isApart($one: ResolvedPos, $other: ResolvedPos): boolean {
  const shared = $one.sharedDepth($other.pos)
  return [$one, $other].some($pos => {
    for (let depth = shared + 1; depth <= $pos.depth; depth++) {
      if ($pos.node(depth).type.spec.isolating) return true
    }
    return false
  })
}
