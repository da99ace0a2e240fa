import type { Node, NodeType } from 'prosemirror-model'
import type { EditorView } from 'prosemirror-view'

// Where a drawn block stands now. Null once it is gone: what is done to it then has no place.
export function findBlock(
  { state }: EditorView,
  getPos: () => number | undefined,
  type: NodeType,
): { pos: number; node: Node } | null {
  const pos = getPos()
  const node = pos === undefined ? null : state.doc.nodeAt(pos)
  return pos !== undefined && node?.type === type ? { pos, node } : null
}
