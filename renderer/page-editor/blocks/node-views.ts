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
  const views: Record<string, NodeViewConstructor> = {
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
  return Object.fromEntries(Object.entries(views).map(([name, create]) => [name, letDrags(create)]))
}

// What is selected across a block can be taken hold of in the block's own parts. The library has to
// know: else the text would stay where it was, and be dropped as a copy of what is drawn.
function letDrags(create: NodeViewConstructor): NodeViewConstructor {
  return (...place) => {
    const view = create(...place)
    const stop = view.stopEvent?.bind(view)
    if (stop) view.stopEvent = event => !isDragOfPage(view.dom, event) && stop(event)
    return view
  }
}

function isDragOfPage(block: Node, { type, target }: Event): boolean {
  if (type === 'dragend') return true
  // A file or a picture is dragged by itself.
  const isOwn = target instanceof Element && target.closest('[draggable="true"]')
  if (type !== 'dragstart' || isOwn) return false
  const selection = getSelection()
  return !!selection?.rangeCount && !block.contains(selection.getRangeAt(0).commonAncestorContainer)
}
