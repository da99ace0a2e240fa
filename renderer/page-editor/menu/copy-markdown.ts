/*
 * Turns the selection of a page into Markdown and puts it on the clipboard. The selected piece is
 * wrapped in a document of its own, then rebuilt so that embeds and unsaved pictures become lines
 * of text, and only then written as Markdown. One set of losses is passed down this path and
 * filled on the way, and the closing toast reads it. Addresses of items are looked up in the
 * stores at the moment of copying.
 */
import { Fragment, type Node } from 'prosemirror-model'
import type { EditorState } from 'prosemirror-state'
import { CellSelection } from 'prosemirror-tables'
import { docToMarkdown } from '../../../shared/editor/markdown/write-markdown'
import { zelkoraSchema } from '../../../shared/editor/schema/schema'
import { uriOfItem } from '../../../shared/items/uri'
import { itemById, useItemsStore } from '../../items'
import { findProject } from '../../projects'
import { translateCached as t, useToastStore } from '../../ui'
import { embedName } from '../core/embed-name'
import { forLines } from '../core/whole-lines'
import { copiedPiece } from '../input/across-cells'

// In the order in which they are told.
const LOSSES = [
  'richEditor.mdNoteMergedCells',
  'richEditor.mdNoteLayoutColumns',
  'richEditor.mdNoteUnsavedImage',
] as const
type Losses = Set<(typeof LOSSES)[number]>

export async function copySelectionAsMarkdown(state: EditorState): Promise<boolean> {
  const toast = useToastStore.getState().push
  const losses: Losses = new Set()
  const markdown = selectionAsMarkdown(state, losses)
  // Not only an empty selection ends here: content that writes nothing but white space at its end
  // is trimmed to nothing, too.
  if (markdown === '') {
    toast(t('richEditor.selectTextToCopyMarkdown'), 'warn')
    return false
  }
  try {
    await navigator.clipboard.writeText(markdown)
  } catch {
    toast(t('richEditor.selectionCopyMarkdownFailed'), 'error')
    return false
  }
  // Filtering the list and not the set keeps the notes in the listed order, whichever loss the
  // walk met first.
  const notes = LOSSES.filter(loss => losses.has(loss)).map(loss => t(loss))
  const text = [t('richEditor.selectionCopiedMarkdown'), ...notes].join(' ')
  toast(text, notes.length > 0 ? 'warn' : 'info')
  return true
}

export function selectionAsMarkdown(state: EditorState, losses: Losses): string {
  // The selection and the copied piece must both come from this adjusted state, or they could
  // differ.
  const lines = forLines(state)
  const { selection } = lines
  if (selection.empty) return ''
  let { content } = copiedPiece(lines)
  // Selected cells come as rows without their table.
  if (selection instanceof CellSelection && content.firstChild?.type.name === 'table_row') {
    // The anchor resolves inside a row, so one level up is the table; the copy keeps its
    // attributes and takes only the selected rows.
    content = Fragment.from(selection.$anchorCell.node(-1).copy(content))
  }
  const doc = zelkoraSchema.topNodeType.create(null, content)
  return docToMarkdown(readableElsewhere(doc, losses), {
    // For a link with an item id, null means that no address can be made, and its text stays
    // without a link.
    resolveItemLink: (itemId, href) => (itemId ? uriOf(itemId) : href),
    resolveAttachment: (_id, src) => src,
  }).markdown.trimEnd()
}

// Only this program can show embeds and pictures that aren't stored yet: their names stand
// for them.
function readableElsewhere(node: Node, losses: Losses): Node {
  // Nodes are never changed in place: a replaced child leads to new copies of its parents, and the
  // open page stays as it is.
  const { attrs, type } = node
  if (type.name === 'diagram_embed') return line(embedName(node), attrs.diagramId)
  if (type.name === 'page_embed') return line(embedName(node), attrs.pageId)
  if (type.name === 'image_figure' && (!attrs.src || /^data:/i.test(attrs.src))) {
    losses.add('richEditor.mdNoteUnsavedImage')
    // With alt "кот" and no caption this gives "кот". With neither, the placeholder steps in, as
    // ProseMirror refuses an empty text node.
    const names = [attrs.alt.trim(), attrs.caption.trim()].filter(Boolean)
    return line(names.join(' ') || t('richEditor.mdImagePlaceholder'))
  }
  if (type.name === 'layout') losses.add('richEditor.mdNoteLayoutColumns')
  // Matches the roles "cell" and "header_cell". The cell itself is kept; only the loss is noted.
  if (type.spec.tableRole?.includes('cell') && (attrs.colspan > 1 || attrs.rowspan > 1)) {
    losses.add('richEditor.mdNoteMergedCells')
  }
  return node.isTextblock || node.isLeaf
    ? node
    : node.copy(Fragment.from(node.children.map(child => readableElsewhere(child, losses))))
}

function line(text: string, zelkoraItemId?: string): Node {
  const href = zelkoraItemId ? uriOf(zelkoraItemId) : null
  const marks = href ? [zelkoraSchema.mark('link', { href, zelkoraItemId })] : []
  return zelkoraSchema.node('paragraph', null, zelkoraSchema.text(text, marks))
}

// An address that is made anew: the one stored in the page may be out of date.
function uriOf(itemId: string): string | null {
  const item = itemById(useItemsStore.getState().items, itemId)
  // An item whose project isn't found has no address either.
  return item && findProject(item.project_id) ? uriOfItem(item) : null
}
