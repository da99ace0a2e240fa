import { Fragment, type Node, Slice } from 'prosemirror-model'
import {
  type Command,
  type EditorState,
  NodeSelection,
  type Selection,
  TextSelection,
  type Transaction,
} from 'prosemirror-state'
import { BLOCK_MOVE_TR } from '../core/transaction-metas'

// Neighbours that move as one: the children `indexFrom` to `indexTo` of the node at `depth`.
interface BlockUnit {
  depth: number
  indexFrom: number
  indexTo: number
}

function resolveBlockUnit({ selection }: EditorState): BlockUnit | null {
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
  let unit = { depth, indexFrom: $from.index(depth), indexTo: $to.index(depth) }
  while (
    unit.depth > 0 &&
    unit.indexFrom === 0 &&
    unit.indexTo === $from.node(unit.depth).childCount - 1 &&
    !isGrid(unit.depth - 1)
  ) {
    const index = $from.index(unit.depth - 1)
    unit = { depth: unit.depth - 1, indexFrom: index, indexTo: index }
  }
  return unit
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
    if (!neighbour) return true
    const first = dir < 0 ? unit.indexFrom - 1 : unit.indexFrom
    const moved = Fragment.from(dir < 0 ? [...nodes, neighbour] : [neighbour, ...nodes])
    if (!container.canReplace(first, first + moved.childCount, moved)) return false
    if (dispatch) {
      const from = state.selection.$from.posAtIndex(first, unit.depth)
      const tr = state.tr.replace(from, from + moved.size, new Slice(moved, 0, 0))
      dispatch(withShiftedSelection(tr, state.selection, dir * neighbour.nodeSize))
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
    dispatch(withShiftedSelection(tr, state.selection, copy.size))
  }
  return true
}

function unitNodes(state: EditorState, { depth, indexFrom, indexTo }: BlockUnit) {
  const container = state.selection.$from.node(depth)
  const nodes: Node[] = []
  for (let index = indexFrom; index <= indexTo; index++) nodes.push(container.child(index))
  return { container, nodes }
}

function withShiftedSelection(tr: Transaction, selection: Selection, by: number): Transaction {
  const shifted =
    selection instanceof NodeSelection
      ? NodeSelection.create(tr.doc, selection.from + by)
      : TextSelection.create(tr.doc, selection.anchor + by, selection.head + by)
  return tr.setSelection(shifted).setMeta(BLOCK_MOVE_TR, true).scrollIntoView()
}
