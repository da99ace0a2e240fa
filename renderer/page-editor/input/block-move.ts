import { Fragment, type Node, Slice } from 'prosemirror-model'
import {
  type Command,
  type EditorState,
  NodeSelection,
  Selection,
  TextSelection,
  type Transaction,
} from 'prosemirror-state'
import { beginsWithText, setCaretBehind } from '../core/document-rules'
import { BLOCK_MOVE_TR } from '../core/transaction-metas'
import { forLines } from '../core/whole-lines'

// Neighbours that move as one: the children `indexFrom` to `indexTo` of the node at `depth`.
interface BlockUnit {
  depth: number
  indexFrom: number
  indexTo: number
}

function resolveBlockUnit(state: EditorState): BlockUnit | null {
  const { selection } = forLines(state)
  const { $from, $to } = selection
  const isGrid = (depth: number) => $from.node(depth).type.spec.traits?.isGrid === true
  if (selection instanceof NodeSelection) {
    const index = $from.index()
    return isGrid($from.depth) ? null : { depth: $from.depth, indexFrom: index, indexTo: index }
  }
  if (!(selection instanceof TextSelection)) return null

  let depth = $from.sharedDepth($to.pos)
  if ($from.node(depth).isTextblock) depth -= 1
  if (depth < 0 || isGrid(depth)) return null
  let unit = { depth, indexFrom: $from.index(depth), indexTo: $to.indexAfter(depth) - 1 }
  while (
    unit.depth > 0 &&
    unit.indexFrom === 0 &&
    isWhole($from.node(unit.depth), unit.indexTo) &&
    !isGrid(unit.depth - 1)
  ) {
    const index = $from.index(unit.depth - 1)
    unit = { depth: unit.depth - 1, indexFrom: index, indexTo: index }
  }
  return unit
}

// Below a picture the page would get another empty line with each press.
function isAtEndOfPage({ depth, indexTo }: BlockUnit, page: Node): boolean {
  const isEnd = depth === 0 && indexTo === page.childCount - 2 && page.child(indexTo).isAtom
  return isEnd && page.lastChild?.isTextblock === true && page.lastChild.content.size === 0
}

// No point can begin with the points or the picture below its line: they go along.
function isWhole(container: Node, last: number): boolean {
  const rest = container.maybeChild(last + 1)
  return !rest || (container.type.name === 'list_item' && !rest.isTextblock)
}

export const moveBlockUp: Command = moveBlock(-1)
export const moveBlockDown: Command = moveBlock(1)

function moveBlock(dir: -1 | 1): Command {
  return (state, dispatch) => {
    const unit = resolveBlockUnit(state)
    if (!unit) return false
    const { container, nodes } = unitNodes(state, unit)
    const neighbour = container.maybeChild(dir < 0 ? unit.indexFrom - 1 : unit.indexTo + 1)
    // The library would take hold of the photo or divider beside the list, and the next press move that.
    if (!neighbour || (dir > 0 && isAtEndOfPage(unit, container))) return true
    const first = dir < 0 ? unit.indexFrom - 1 : unit.indexFrom
    const moved = Fragment.from(dir < 0 ? [...nodes, neighbour] : [neighbour, ...nodes])
    if (!container.canReplace(first, first + moved.childCount, moved)) return false
    if (dispatch) {
      const { selection } = state
      const from = selection.$from.posAtIndex(first, unit.depth)
      const tr = state.tr.replace(from, from + moved.size, new Slice(moved, 0, 0))
      const by = dir * neighbour.nodeSize
      const end = selection.$from.posAtIndex(unit.indexTo + 1, unit.depth)
      // Up to the next line again, which is another one there.
      const next = selection.to <= end ? 0 : nextLine(tr, end + by)
      dispatch(withShiftedSelection(tr, selection, pos => (pos < end ? pos + by : next)))
    }
    return true
  }
}

export const duplicateBlockBelow: Command = (state, dispatch) => {
  const unit = resolveBlockUnit(state)
  if (!unit) return false
  const { container, nodes } = unitNodes(state, unit)
  const copy = Fragment.from(nodes)
  const after = unit.indexTo + 1
  if (!container.canReplace(after, after, copy)) return false
  if (dispatch) {
    const at = state.selection.$from.posAtIndex(after, unit.depth)
    const tr = state.tr.replace(at, at, new Slice(copy, 0, 0))
    dispatch(withShiftedSelection(tr, state.selection, pos => pos + copy.size))
  }
  return true
}

function unitNodes(state: EditorState, { depth, indexFrom, indexTo }: BlockUnit) {
  const container = state.selection.$from.node(depth)
  const nodes: Node[] = []
  for (let index = indexFrom; index <= indexTo; index++) nodes.push(container.child(index))
  return { container, nodes }
}

// Where none follows, it is the end of the last one that was moved, or an empty line below a picture.
function nextLine(tr: Transaction, behind: number): number {
  const $behind = tr.doc.resolve(behind)
  if (beginsWithText($behind.nodeAfter, 1)) return Selection.near($behind, 1).from
  const last = Selection.near($behind, -1)
  return (last instanceof NodeSelection ? setCaretBehind(tr, behind).selection : last).from
}

function withShiftedSelection(
  tr: Transaction,
  selection: Selection,
  shift: (pos: number) => number,
): Transaction {
  const shifted =
    selection instanceof NodeSelection
      ? NodeSelection.create(tr.doc, shift(selection.from))
      : TextSelection.create(tr.doc, shift(selection.anchor), shift(selection.head))
  return tr.setSelection(shifted).setMeta(BLOCK_MOVE_TR, true).scrollIntoView()
}
