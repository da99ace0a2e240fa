import { type NodeSpec, Schema } from 'prosemirror-model'
import { ANCHOR_CAPABLE_NODES, withAnchorAttr } from '../anchors'
import { atomNodes } from './atom-nodes'
import { containerNodes } from './container-nodes'
import { htmlBlock } from './html-block'
import { listNodes } from './list-nodes'
import { zelkoraMarks } from './marks'
import { tableNodes } from './table-nodes'
import { textNodes } from './text-nodes'

// The order counts: `paragraph` is what fills an empty place, and of two rules for one
// element the earlier one decides.
const baseZelkoraNodes = {
  doc: { content: 'block+' },
  ...textNodes,
  ...listNodes,
  ...atomNodes,
  ...containerNodes,
  html_block: htmlBlock,
  ...tableNodes,
} satisfies Record<string, NodeSpec>

export type ZelkoraNodeName = keyof typeof baseZelkoraNodes

const zelkoraNodes = Object.fromEntries(
  Object.entries<NodeSpec>(baseZelkoraNodes).map(([name, spec]) => [
    name,
    ANCHOR_CAPABLE_NODES.has(name) ? withAnchorAttr(spec) : spec,
  ]),
) as Record<ZelkoraNodeName, NodeSpec>

export const zelkoraSchema = new Schema<ZelkoraNodeName, keyof typeof zelkoraMarks>({
  nodes: zelkoraNodes,
  marks: zelkoraMarks,
})
