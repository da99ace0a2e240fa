import type { Node } from 'prosemirror-model'
import { isWrittenEmpty, writeBlock } from './write-html'

// After these an empty line at the end stays: it is the only place for the caret there.
const ATOM_BLOCK_TYPES: ReadonlySet<string> = new Set([
  'horizontal_rule',
  'code_block',
  'diagram_embed',
  'page_embed',
  'image_figure',
  'file_attachment_chip',
  'zelkora_table',
])

export function isAtomBlockType(name: string): boolean {
  return ATOM_BLOCK_TYPES.has(name)
}

export function isTextBlockType(name: string): boolean {
  return ['paragraph', 'heading', 'blockquote', 'list_item'].includes(name)
}

export function docToHtml(doc: Node): string {
  let html = ''
  doc.forEach(block => {
    html += writeBlock(block)
  })
  return html
}

// The stored body of a page: loading and saving it without an edit gives the same text.
// Empty lines at the end are not kept, and an empty page is the empty text.
export function canonicalizeNoteDocForPersist(doc: Node): string {
  const end = keptCount(doc)
  if (end === 1 && doc.firstChild && isWrittenEmpty(doc.firstChild)) return ''
  let html = ''
  for (let index = 0; index < end; index++) html += writeBlock(doc.child(index))
  return html
}

// How many of its blocks are stored.
export function keptCount(doc: Node): number {
  let end = doc.childCount
  while (end > 1 && isGhost(doc, end - 1)) end -= 1
  return end
}

function isGhost(doc: Node, index: number): boolean {
  return isWrittenEmpty(doc.child(index)) && !isAtomBlockType(doc.child(index - 1).type.name)
}
