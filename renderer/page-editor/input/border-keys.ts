import {
  chainCommands,
  joinBackward,
  joinForward,
  selectNodeBackward,
  selectNodeForward,
  splitBlock,
} from 'prosemirror-commands'
import type { ResolvedPos } from 'prosemirror-model'
import { liftListItem } from 'prosemirror-schema-list'
import { type Command, NodeSelection, Selection, TextSelection } from 'prosemirror-state'
import type { EditorView } from 'prosemirror-view'
import { zelkoraSchema } from '../../../shared/editor/schema/schema'
import { liftFirstChecklistItem } from './list-commands'

// Backspace and Delete between two blocks. Where the library finds nothing to join, it selects
// the whole block beside the caret, and the next key would replace all that is written there.

const { list_item: listItem } = zelkoraSchema.nodes

// An item with items of its own can't become a line of what is around its list.
const liftItemFromStart: Command = (state, dispatch) => {
  const { $from, empty } = state.selection
  const isAtStart = empty && $from.parentOffset === 0 && $from.depth > 1 && $from.index(-1) === 0
  return isAtStart && $from.node(-1).type === listItem && liftListItem(listItem)(state, dispatch)
}

// Joining would take a section's frame away, and its title with it: the caret goes on into that.
const goToSectionTitle: Command = ({ selection: { $from, empty } }, dispatch, view) => {
  const isAtStart = empty && $from.parentOffset === 0 && $from.depth > 1 && $from.index(-1) === 0
  const section = isAtStart ? $from.node(-1) : null
  if (section?.type.name !== 'section' || !section.attrs.title) return false
  if (dispatch) writeInTitle(view, $from.before(-1))
  return true
}

// The line would vanish into what is folded above it.
const goToFoldedTitle: Command = ({ selection: { $from, empty }, tr }, dispatch, view) => {
  const isAtStart = empty && $from.depth > 0 && $from.parentOffset === 0
  const above = isAtStart ? tr.doc.resolve($from.before()).nodeBefore : null
  if (above?.type.name !== 'section' || !above.attrs.collapsed) return false
  if (!dispatch) return true
  const start = $from.before()
  if ($from.parent.content.size === 0) dispatch(tr.delete(start, $from.after()))
  writeInTitle(view, start - above.nodeSize)
  return true
}

function writeInTitle(view: EditorView | undefined, sectionPos: number): void {
  const frame = view?.nodeDOM(sectionPos)
  const title = frame instanceof Element && frame.querySelector('.note-section-title')
  if (!(title instanceof HTMLElement)) return
  title.focus()
  getSelection()?.collapse(title, title.childNodes.length)
}

// Joining would take the first line out of the frame below, and the frame with the last one.
const keepFrameBelow: Command = ({ selection: { $from, empty }, tr }, dispatch) => {
  const isAtEnd =
    empty && $from.parent.isTextblock && $from.parentOffset === $from.parent.content.size
  const below = isAtEnd ? tr.doc.resolve($from.after()).nodeAfter : null
  if (!below?.type.spec.traits?.isFrame) return false
  if ($from.parent.content.size === 0) {
    tr.delete($from.before(), $from.after())
    dispatch?.(tr.setSelection(Selection.near(tr.selection.$from, 1)).scrollIntoView())
  }
  return true
}

// Does what Backspace would do at the beginning of the next line. The caret stays.
const liftLineBelow: Command = (state, dispatch) => {
  const { $from, empty } = state.selection
  const isAtEnd =
    empty && $from.parent.isTextblock && $from.parentOffset === $from.parent.content.size
  const below = isAtEnd && Selection.findFrom(state.doc.resolve($from.after()), 1, true)
  if (!below || isApart($from, below.$from)) return false
  const lift = chainCommands(liftFirstChecklistItem, liftItemFromStart)
  return lift(state.apply(state.tr.setSelection(below)), ({ steps }) => {
    const { tr } = state
    for (const step of steps) tr.step(step)
    dispatch?.(tr.setSelection(TextSelection.create(tr.doc, $from.pos)).scrollIntoView())
  })
}

// Its title isn't selected with its first lines.
export const deleteOutOfSection: Command = ({ selection, tr }, dispatch) => {
  const { $from, $to, from, to } = selection
  const depth = $from.sharedDepth(to) + 1
  const isLeaving =
    $to.depth > 0 && depth < $from.depth && $from.node(depth).type.name === 'section'
  if (!isLeaving || !(selection instanceof TextSelection)) return false
  dispatch?.(tr.delete(from, to).scrollIntoView())
  return true
}

// An empty line leads out of a frame only at its end: elsewhere the frame would be torn in two, and
// with its only line a section would lose its title.
export const enterInFrame: Command = (state, dispatch) => {
  const { $from, empty } = state.selection
  const frame = empty && $from.depth > 1 && $from.parent.content.size === 0 ? $from.node(-1) : null
  if (!frame?.type.spec.traits?.isFrame) return false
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
  joinBackward,
  liftItemFromStart,
  selectIsolated(selectNodeBackward),
)

export const joinLineForward = chainCommands(
  keepFrameBelow,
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
