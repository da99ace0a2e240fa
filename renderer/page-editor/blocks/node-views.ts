import type { NodeViewConstructor } from 'prosemirror-view'
import { fileChipHooks } from '../files/chip-hooks'
import { FileChipView } from '../files/file-chip-view'
import { ImageFigureView } from '../images/figure-view'
import { createRowView } from '../tables/chrome/row-reuse'
import { createChecklistItemView } from './checklist-item-view'
import { CodeBlockView } from './code/code-block-view'
import { CompareView } from './code/compare-view'
import { CalloutView } from './containers/callout-view'
import { SectionView } from './containers/section-view'
import { EmbedView } from './embeds/embed-view'
import { LayoutView } from './layout/layout-view'

// The blocks that are more than their text. Every other block is drawn from the schema.
export function buildNodeViews(itemId: string | null): Record<string, NodeViewConstructor> {
  return {
    code_block: (node, view, getPos) => new CodeBlockView(node, view, getPos, itemId),
    html_block: (node, view, getPos) => new CompareView(node, view, getPos),
    image_figure: (node, view, getPos) => new ImageFigureView(node, view, getPos),
    callout: (node, view, getPos) => new CalloutView(node, view, getPos),
    section: (node, view, getPos) => new SectionView(node, view, getPos),
    layout: (node, view, getPos) => new LayoutView(node, view, getPos),
    page_embed: (node, view, getPos) => new EmbedView(node, view, getPos),
    diagram_embed: (node, view, getPos) => new EmbedView(node, view, getPos),
    file_attachment_chip: (node, view, getPos) =>
      new FileChipView(node, view, getPos, itemId ? fileChipHooks(itemId) : {}),
    table_row: createRowView,
    checklist_item: createChecklistItemView,
  }
}
