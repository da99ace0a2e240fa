import { type NodeSpec, Schema } from 'prosemirror-model'
import { mergeTraits } from '../../merging/merge-traits'
import { withAnchorAttr } from '../anchors'
import { atomNodes } from './atom-nodes'
import { containerNodes } from './container-nodes'
import { htmlBlock } from './html-block'
import { listNodes } from './list-nodes'
import { zelkoraMarks } from './marks'
import { tableNodes } from './table-nodes'
import { textNodes } from './text-nodes'

// What the keys, menus and tables of the editor ask of a node, besides what the library does.
interface NodeTraits {
  // Holds only lines: whatever else comes into it would tear it in two, and goes behind it.
  isFrame?: true
  // Draws something beside its text that can't be written in.
  hasFixedPart?: true
  // Blocks are moved within its cells, never from one to another.
  isGrid?: true
  // Its headings belong to the outline of the page.
  isOutlined?: true
  // As wide as it is allowed to be: a column can't be fitted to it.
  fillsWidth?: true
  // Markdown can't hold it: so a language model is told of it in a word, and by the first of these
  // attributes that says something.
  toldAs?: string
  namedBy?: readonly string[]
}

declare module 'prosemirror-model' {
  interface NodeSpec {
    traits?: NodeTraits
  }
}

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

// How two texts become one is said there for each kind of block.
mergeTraits satisfies Record<Exclude<ZelkoraNodeName, 'doc' | 'text' | 'hard_break'>, object>

const zelkoraNodes = Object.fromEntries(
  Object.entries<NodeSpec>(baseZelkoraNodes).map(([name, spec]) => [
    name,
    spec.group === 'block' ? withAnchorAttr(spec) : spec,
  ]),
) as Record<ZelkoraNodeName, NodeSpec>

export const zelkoraSchema = new Schema<ZelkoraNodeName, keyof typeof zelkoraMarks>({
  nodes: zelkoraNodes,
  marks: zelkoraMarks,
})
