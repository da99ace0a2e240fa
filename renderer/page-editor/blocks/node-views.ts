import type { NodeViewConstructor } from 'prosemirror-view'
import { fileChipHooks } from '../files/chip-hooks'
import { FileChipView } from '../files/file-chip-view'
import { ImageFigureView } from '../images/figure-view'
import { CardView } from './card-view'
import { CodeBlockView } from './code/code-block-view'
import { CompareView } from './code/compare-view'
import { DiagramEmbedView } from './diagram-embed/diagram-embed-view'

// The blocks that are more than their text. Every other block is drawn from the schema.
export function buildNodeViews(itemId: string | null): Record<string, NodeViewConstructor> {
  const card: NodeViewConstructor = node => new CardView(node)
  return {
    code_block: (node, view, getPos) => new CodeBlockView(node, view, getPos, itemId),
    html_block: (node, view, getPos) => new CompareView(node, view, getPos),
    image_figure: (node, view, getPos) => new ImageFigureView(node, view, getPos),
    page_embed: card,
    diagram_embed: (node, view, getPos) => new DiagramEmbedView(node, view, getPos),
    file_attachment_chip: (node, view, getPos) =>
      new FileChipView(node, view, getPos, itemId ? fileChipHooks(itemId) : {}),
  }
}
