import type { NodeViewConstructor } from 'prosemirror-view'
import { ImageFigureView } from '../images/figure-view'
import { createRowView } from '../tables/row-reuse'
import { CardView } from './card-view'
import { CodeBlockView } from './code/code-block-view'

// The blocks that are more than their text. Every other block is drawn from the schema.
export function buildNodeViews(itemId: string | null): Record<string, NodeViewConstructor> {
  const card: NodeViewConstructor = node => new CardView(node)
  return {
    code_block: (node, view, getPos) => new CodeBlockView(node, view, getPos, itemId),
    image_figure: (node, view, getPos) => new ImageFigureView(node, view, getPos),
    page_embed: card,
    diagram_embed: card,
    file_attachment_chip: card,
    table_row: createRowView,
  }
}
